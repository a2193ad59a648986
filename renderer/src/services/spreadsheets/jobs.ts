/*
 * Runs a piece of spreadsheet work by its name. A job carries the name of a function in the table
 * and that function's arguments, and the answer holds either the result or the error's text, so a
 * failing job doesn't throw.
 */
import type { WorkerAnswer } from '#device/askWorker';
import { readWorkbook } from './readFiles';
import { writeCsv, writeCsvSections, writeXlsx } from './writeFiles';

const JOBS = { readWorkbook, writeXlsx, writeCsv, writeCsvSections };

export type JobName = keyof typeof JOBS;
export type JobInput<Name extends JobName> = Parameters<(typeof JOBS)[Name]>;
export type JobResult<Name extends JobName> = ReturnType<(typeof JOBS)[Name]>;

export interface Job<Name extends JobName = JobName> {
  name: Name;
  input: JobInput<Name>;
}

/** Runs a job. The worker calls this for each message. */
export function runJob<Name extends JobName>({ name, input }: Job<Name>): WorkerAnswer<JobResult<Name>> {
  // The mapped type ties each name to its own input and result; without it TypeScript can't check
  // a call by a generic name.
  const jobs: { [Each in JobName]: (...input: JobInput<Each>) => JobResult<Each> } = JOBS;
  try {
    return { kind: 'done', result: jobs[name](...input) };
  } catch (error) {
    return { kind: 'failed', reason: error instanceof Error ? error.message : String(error) };
  }
}
