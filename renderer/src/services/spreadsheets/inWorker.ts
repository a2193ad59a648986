import { askWorker } from '#device/askWorker';
import type { Job, JobInput, JobName, JobResult } from './jobs';

/** Reads or writes a file in a worker of its own. */
export function inWorker<Name extends JobName>(name: Name, ...input: JobInput<Name>): Promise<JobResult<Name>> {
  const begin = () => new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' });
  const job: Job<Name> = { name, input };
  return askWorker(
    begin,
    job,
    "Spreadsheets can't be opened or saved right now. Start TAVO again, then try once more.",
  );
}
