import { askAboutLaterChanges, settleLaterChanges } from './laterChanges';
import { packShop } from './pack';
import { unpackShop } from './unpack';

/** The jobs that would block the host for too long, and therefore run in a worker thread. */
const JOBS = { packShop, unpackShop, askAboutLaterChanges, settleLaterChanges };
export type Jobs = typeof JOBS;

const byName: { [Name in keyof Jobs]: (input: Parameters<Jobs[Name]>[0]) => Promise<unknown> } = JOBS;

/** Runs a job as it is sent to its thread. */
export const runJob = <Name extends keyof Jobs>(job: {
  name: Name;
  input: Parameters<Jobs[Name]>[0];
}): Promise<unknown> => byName[job.name](job.input);
