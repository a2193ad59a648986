import { Worker } from 'node:worker_threads';
import type { Jobs } from './jobs';

/** What a thread has to say at its end. */
export type Outcome = { answer: unknown } | { failure: Pick<Error, 'name' | 'message' | 'stack'> & { code?: unknown } };

const running = new Set<Worker>();

/** Runs a job on a thread of its own, so that no till waits for it. It fails as the job does. */
export function runAside<Name extends keyof Jobs>(
  name: Name,
  input: Parameters<Jobs[Name]>[0],
): Promise<Awaited<ReturnType<Jobs[Name]>>> {
  return new Promise((done, fail) => {
    const worker = startWorker({ name, input });
    running.add(worker);
    worker.once('message', (outcome: Outcome) => {
      if ('failure' in outcome) fail(Object.assign(new Error(), outcome.failure));
      // The job's name tells the type of its answer.
      else done(outcome.answer as Awaited<ReturnType<Jobs[Name]>>);
    });
    worker.once('error', fail);
    worker.once('exit', () => {
      running.delete(worker);
      fail(new Error('TAVO was closed before this was done. Try again.'));
    });
  });
}

/** For a program that is about to end. What was under way fails. */
export async function endJobs(): Promise<void> {
  await Promise.all([...running].map((worker) => worker.terminate()));
}

/** Built, the thread has a file of its own beside this one. */
function startWorker(workerData: object): Worker {
  if (!import.meta.url.endsWith('.ts')) return new Worker(new URL('backupWorker.js', import.meta.url), { workerData });
  const source = JSON.stringify(new URL('worker.ts', import.meta.url).href);
  // A thread doesn't take over what lets the host run from its sources.
  const script = `import('tsx/esm/api').then(({ register }) => { register(); return import(${source}); });`;
  return new Worker(script, { workerData, eval: true });
}
