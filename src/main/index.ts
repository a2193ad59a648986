import { beginLife } from '../platform/lifecycle';
import { dataFolderOf } from './dataFolder';
import { explain } from './failures';
import { startHost } from './host';
import type { Log } from './log';

let log: Log | undefined;
const life = beginLife({
  onFault: (error) => (log ? log.error({ err: error }, 'Something went wrong inside the program') : console.error(error)),
});

const outcome = await startHost(dataFolderOf(), life, (opened) => (log = opened)).catch((error: unknown) => {
  log?.error({ err: error }, 'The program could not start');
  console.error(`TAVO can't start. ${explain(error)}`);
  return 'refused';
});
if (outcome !== 'running') await life.quit(outcome === 'refused' ? 1 : 0);
