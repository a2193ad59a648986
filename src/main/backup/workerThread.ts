import { setTimeout as sleep } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { isAnswerOpen, whileAnswering } from '#platform/files';
import type { Jobs } from './jobs';

/** How a job in a worker thread ended. */
export type Outcome = { answer: unknown } | { failure: Pick<Error, 'name' | 'message' | 'stack'> & { code?: unknown } };

/** What makes the job of each thread fail. */
const running = new Map<Worker, () => void>();

/**
 * Runs a job in a worker thread, so that no till has to wait for it. Fails with the job's own error, or when a folder that it needs doesn't
 * answer any more.
 */
export function runInWorker<Name extends keyof Jobs>(
  name: Name,
  input: Parameters<Jobs[Name]>[0],
  folder?: string,
): Promise<Awaited<ReturnType<Jobs[Name]>>> {
  const worker = startWorker({ name, input });
  const ended = new Promise<Awaited<ReturnType<Jobs[Name]>>>((done, fail) => {
    const giveUp = (): void => fail(new Error('TAVO was closed before this was done. Try again.'));
    running.set(worker, giveUp);
    worker.once('message', (outcome: Outcome) => {
      if ('failure' in outcome) fail(Object.assign(new Error(), outcome.failure));
      // The type of the answer follows from the job's name, which the compiler can't see.
      else done(outcome.answer as Awaited<ReturnType<Jobs[Name]>>);
    });
    worker.once('error', fail);
    worker.once('exit', () => {
      running.delete(worker);
      giveUp();
    });
  });
  if (folder === undefined) return ended;
  return whileAnswering(folder, ended).catch((error: unknown) => {
    // Else it would go on in the folder whenever that answers again.
    void worker.terminate();
    throw error;
  });
}

/** A thread doesn't end before SQLite has answered it, which can take hours on a slow disk. */
const UNTIL_GIVEN_UP_MS = 2000;

/** Ends all worker threads when the program closes. Their jobs fail. */
export async function endJobs(): Promise<void> {
  const ended = Promise.all([...running.keys()].map((worker) => worker.terminate()));
  await Promise.race([ended, sleep(UNTIL_GIVEN_UP_MS, undefined, { ref: false })]);
  for (const giveUp of running.values()) giveUp();
}

// Node would wait for such a thread, and for a disk that doesn't answer. The system doesn't, once nobody listens to this signal.
process.on('exit', () => {
  if (running.size === 0 && !isAnswerOpen()) return;
  process.removeAllListeners('SIGTERM');
  process.kill(process.pid, 'SIGTERM');
});

/** Starts `worker.ts`, which is a file of its own in the built program. */
function startWorker(workerData: object): Worker {
  if (!import.meta.url.endsWith('.ts')) return new Worker(new URL('backupWorker.js', import.meta.url), { workerData });
  const source = JSON.stringify(new URL('worker.ts', import.meta.url).href);
  // Run from its sources, the host compiles TypeScript as it loads. A worker thread has to switch that on for itself.
  const script = `import('tsx/esm/api').then(({ register }) => { register(); return import(${source}); });`;
  return new Worker(script, { workerData, eval: true });
}
