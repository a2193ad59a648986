import { askAboutLaterChanges, settleLaterChanges } from './laterChanges';
import { packShop } from './pack';
import { unpackShop } from './unpack';

/** The jobs that would block the host for too long, and therefore run in a worker thread. */
export interface Jobs {
  packShop: typeof packShop;
  unpackShop: typeof unpackShop;
  askAboutLaterChanges: typeof askAboutLaterChanges;
  settleLaterChanges: typeof settleLaterChanges;
}

/** A job as it is sent to its thread. */
type Job = { [Name in keyof Jobs]: { name: Name; input: Parameters<Jobs[Name]>[0] } }[keyof Jobs];

export function runJob(job: Job): Promise<unknown> {
  switch (job.name) {
    case 'packShop':
      return packShop(job.input);
    case 'unpackShop':
      return unpackShop(job.input);
    case 'askAboutLaterChanges':
      return askAboutLaterChanges(job.input);
    case 'settleLaterChanges':
      return settleLaterChanges(job.input);
  }
}
