// `npm run cloud`: TAVO's own service by itself, for the tills of this computer that name it in `API_BASE_URL`.
import { resolve } from 'node:path';
import { startCloud } from '#cloud/server';
import { codeOf } from '#shared/errors';
import { accountsPath, dataFolderOf, prepareDataFolder } from '../dataFolder';
import { explain } from '../failures';

const USUAL_PORT = '8640';

const { TAVO_CLOUD_DIR, TAVO_CLOUD_PORT } = process.env;
// Never inside a till's folder: what a till does to its own data must not touch the books of all.
const folder = TAVO_CLOUD_DIR
  ? resolve(TAVO_CLOUD_DIR)
  : `${dataFolderOf({ ...process.env, TAVO_DATA_DIR: '' })}-cloud`;
const port = TAVO_CLOUD_PORT?.trim() || USUAL_PORT;

try {
  await serve();
} catch (error) {
  const isTaken = codeOf(error) === 'EADDRINUSE';
  const reason = `Port ${port} is in use: it may be running already. If not, name another port in TAVO_CLOUD_PORT.`;
  console.error(`The service could not start. ${isTaken ? reason : explain(error)}`);
  process.exitCode = 1;
}

async function serve(): Promise<void> {
  if (!/^\d+$/.test(port) || Number(port) > 65_535) throw new Error('TAVO_CLOUD_PORT must be a number up to 65535.');
  await prepareDataFolder(folder);
  const cloud = await startCloud({
    path: accountsPath(folder),
    port: Number(port),
    tellOwner: (title, text) => console.log(`\n  ${title}: ${text}\n`),
  });
  let closing: Promise<void> | undefined;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => void (closing ??= cloud.close()));
  console.log(`The service keeps its accounts and books in ${folder}.`);
  console.log(`Start each till with API_BASE_URL=${cloud.origin} and a TAVO_DATA_DIR of its own.`);
}
