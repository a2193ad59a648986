import { copyDatabase } from './checkedCopy';
import { packShop } from './pack';
import { unpackShop } from './unpack';

/** What takes too long for the host's own thread. */
export interface Jobs {
  copyDatabase: typeof copyDatabase;
  packShop: typeof packShop;
  unpackShop: typeof unpackShop;
}

/** A job as it travels to its thread. */
type Job = { [Name in keyof Jobs]: { name: Name; input: Parameters<Jobs[Name]>[0] } }[keyof Jobs];

export function runJob(job: Job): Promise<unknown> {
  switch (job.name) {
    case 'copyDatabase':
      return copyDatabase(job.input);
    case 'packShop':
      return packShop(job.input);
    case 'unpackShop':
      return unpackShop(job.input);
  }
}
