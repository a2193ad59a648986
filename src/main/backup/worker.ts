// Runs one job in a thread of its own, while the host serves the tills.
import { parentPort, workerData } from 'node:worker_threads';
import type { Outcome } from './workerThread';
import { runJob } from './jobs';

const outcome: Outcome = await runJob(workerData).then(
  (answer) => ({ answer }),
  (error: unknown) => {
    if (!(error instanceof Error)) throw error;
    // An error that is sent between threads loses its name and code, so they are sent as plain fields.
    const { name, message, stack } = error;
    return { failure: { name, message, stack, ...('code' in error && { code: error.code }) } };
  },
);
parentPort?.postMessage(outcome);
