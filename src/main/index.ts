import { beginLife } from '../platform/lifecycle';
import { dataFolderOf } from './dataFolder';
import { startHost } from './host';
import type { Log } from './log';

let log: Log | undefined;
const life = beginLife({
  onFault: (error) => (log ? log.error({ err: error }, 'Something went wrong inside the program') : console.error(error)),
});

const outcome = await startHost(dataFolderOf(), life, (opened) => (log = opened));
if (outcome !== 'running') await life.quit(outcome === 'refused' ? 1 : 0);
