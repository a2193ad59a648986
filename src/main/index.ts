import { dataFolderOf } from './dataFolder';
import { startHost, type RunningHost } from './host';

const STOP_TIME_MS = 10_000;

let stopping = false;
let starting: Promise<RunningHost | undefined> | undefined;

async function quit(): Promise<void> {
  if (stopping) return;
  stopping = true;
  // Whatever hangs, the process ends; the database needs no farewell.
  setTimeout(() => process.exit(1), STOP_TIME_MS).unref();
  await (await starting)?.stop();
  process.exit();
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void quit());

starting = startHost(dataFolderOf(), () => void quit());
const host = await starting;
if (!host) process.exit();
for (const fault of ['uncaughtException', 'unhandledRejection'] as const) {
  process.on(fault, (error: unknown) => host.log.error({ err: error }, 'Something went wrong inside the program'));
}
