import type { Job, JobInput, JobName, JobResult, Outcome } from './jobs';

/**
 * Reads or writes a file in a worker, so that the page keeps responding while a large workbook takes seconds. Each job
 * has a worker of its own, and ending it frees the memory.
 */
export function inWorker<Name extends JobName>(name: Name, ...input: JobInput<Name>): Promise<JobResult<Name>> {
  const worker = new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  return new Promise<JobResult<Name>>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<Outcome<Name>>) =>
      data.kind === 'done' ? resolve(data.result) : reject(new Error(data.reason));
    worker.onerror = worker.onmessageerror = () =>
      reject(new Error("Spreadsheets can't be opened or saved right now. Start TAVO again, then try once more."));
    worker.postMessage({ name, input } satisfies Job<Name>);
  }).finally(() => worker.terminate());
}
