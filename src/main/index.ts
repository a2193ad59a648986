/*
 * Starts the host and turns its outcome into the program's end. Faults go to the console until the
 * start hands back a log, and from then on to that log. A start that fails is explained on the
 * console and in a dialog and exits with 1, while an outcome other than 'running' or 'refused'
 * exits with 0.
 */
import { dialogs } from '#platform/dialogs';
import { beginLife } from '#platform/lifecycle';
import { dataFolderOf } from './dataFolder';
import { explain } from './failures';
import { startHost } from './host';
import type { Log } from './log';

let log: Log | undefined;
const life = beginLife({
  onFault: (error) =>
    log ? log.error({ err: error }, 'Something went wrong inside the program') : console.error(error),
});

const outcome = await startHost(dataFolderOf(), life, (opened) => (log = opened)).catch(async (error: unknown) => {
  log?.error({ err: error }, 'The program could not start');
  // An error whose message is already the sentence adds no details, or the dialog would say it
  // twice.
  const sentence = explain(error);
  // The system's own message names the file.
  const details = error instanceof Error && error.message !== sentence ? `\n\n${error.message}` : '';
  console.error(`TAVO can't start. ${sentence}${details}`);
  // Most shops have no terminal in which to read the log.
  await dialogs.showError("TAVO can't start", sentence + details);
  return 'refused';
});
if (outcome !== 'running') await life.quit(outcome === 'refused' ? 1 : 0);
