import { loadCode } from './connection';

/** What a worker answers to its job. */
export type WorkerAnswer<Result> = { kind: 'done'; result: Result } | { kind: 'failed'; reason: string };

/**
 * Gives a new worker its one job, so that the page keeps responding while it takes seconds. Ending the worker frees its
 * memory. Fails with the worker's own reason, or with `otherwise` when it couldn't even start.
 */
export async function askWorker<Result>(begin: () => Worker, job: unknown, otherwise: string): Promise<Result> {
  const worker = await loadCode(async () => begin());
  return new Promise<Result>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<WorkerAnswer<Result>>) =>
      data.kind === 'done' ? resolve(data.result) : reject(new Error(data.reason));
    worker.onerror = worker.onmessageerror = () => reject(new Error(otherwise));
    worker.postMessage(job);
  }).finally(() => worker.terminate());
}
