// In place of `workerThread` it runs the jobs in the test's own thread, which saves the time to start workers.
import { runJob } from './jobs';

export const runInWorker = (name: never, input: never) => runJob({ name, input });
export const endJobs = async () => undefined;
