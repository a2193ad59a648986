// Runs one job beside the host, which serves the tills meanwhile.
import { parentPort, workerData } from 'node:worker_threads';
import type { Outcome } from './aside';
import { runJob } from './jobs';

const outcome: Outcome = await runJob(workerData).then(
  (answer) => ({ answer }),
  (error: unknown) => {
    if (!(error instanceof Error)) throw error;
    // An error loses its kind and its code on the way between threads.
    const { name, message, stack } = error;
    return { failure: { name, message, stack, ...('code' in error && { code: error.code }) } };
  },
);
parentPort?.postMessage(outcome);
