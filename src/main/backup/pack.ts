import { createHash, createHmac, randomUUID, type Hash } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream, createWriteStream, existsSync, type WriteStream } from 'node:fs';
import { chmod, mkdir, readFile, readdir, rm, stat } from 'node:fs/promises';
import { hostname } from 'node:os';
import { basename, dirname, join, relative, sep } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import Database from 'better-sqlite3';
import { ZipFile } from 'yazl';
import { codeOf } from '#basics/errors';
import { parseJson } from '#basics/parseJson';
import { OWN_DISKS, flush, isThere, moveIntoPlace, whyNotOwn } from '#platform/files';
import type { BackedUpBooks, BackupKind } from '#shared/backup/backups';
import { SALE_STATUS } from '#shared/erp/codes';
import { readShop } from '../shopHere';
import { assertRoomFor } from '../files/receivedFiles';
import { imagesDir, lastPart, picturesIn } from '../files/storedImages';
import { copyDatabase, isSound } from './checkedCopy';
import {
  BACKUP_FORMAT_VERSION,
  CONFIG_FILES,
  DATABASE_ENTRY,
  IMAGES_ENTRY,
  MANIFEST_ENTRY,
  type BackupManifest,
} from './format';

interface PackOrder {
  database: string;
  dataFolder: string;
  /** Holds the copy of the database until it is in the archive. */
  workFolder: string;
  backupFolder: string;
  kind: BackupKind;
  appVersion: string;
  sealKey: string | undefined;
}

interface PackedShop extends BackedUpBooks {
  fileName: string;
  sizeBytes: number;
  dbChecksum: string;
}

/** Completes an error about the backup folder, whose disk may only be unplugged. */
export const CHOOSE_FOLDER = 'Connect its disk, or choose another folder in Backup To Computer, and try again.';

const FULL = ['ENOSPC', 'EDQUOT', 'SQLITE_FULL'];

/** A backup writes to two disks, and neither has to be the one with the shop's data. So the user reads which one is full. */
const namingFullDisk =
  (folder: string, wayOut: string) =>
  (error: unknown): never => {
    if (!FULL.includes(codeOf(error))) throw error;
    throw new Error(`No backup was made, as the disk with ${folder} is full. ${wayOut}`, { cause: error });
  };

/** Others could put a backup of theirs in the place of the shop's, or a file that holds nothing. */
async function assertClosedToOthers(folder: string): Promise<void> {
  const why = await whyNotOwn(folder);
  if (why)
    throw new Error(
      `${why}, so no backups are kept there. Choose a folder that only you can change, or a USB stick, in Backup To Computer.`,
    );
}

/** Fails with the sentence of a backup that couldn't be made there, so that nobody chooses such a folder. */
export async function tryFolder(folder: string): Promise<void> {
  await assertClosedToOthers(folder);
  if (!(await isThere(folder))) return;
  const path = join(folder, `tavo-backup-${markOf(randomUUID())}.partial`);
  await openForOwner(path)
    .then((file) => file.destroy())
    .finally(() => rm(path, { force: true }));
}

/** Writes an archive of the shop as it is now. It has a temporary name until it is complete and on the disk. */
export async function packShop(order: PackOrder): Promise<PackedShop> {
  const { dataFolder, backupFolder, kind, appVersion } = order;
  await mkdir(backupFolder, { recursive: true }).catch((cause: unknown) => {
    throw new Error(`The backup folder ${backupFolder} can't be used. ${CHOOSE_FOLDER}`, { cause });
  });
  await assertClosedToOthers(backupFolder);
  // Pages can ask for one after the other. The rest are few, and the latest sales need a copy more than room for more.
  if (kind === 'manual') {
    const size = await sizeOf([order.database, ...(await filesIn(imagesDir(dataFolder)))]);
    await assertRoomFor(size, backupFolder, dataFolder);
  }
  // Before the books: the settings say how far the sync has read, which must never be more than the books hold.
  const config = await readConfig(dataFolder);
  const copy = join(order.workFolder, DATABASE_ENTRY);
  // A restore may replace a damaged shop, and a damaged backup of that is better than none.
  const checked = kind !== 'pre-restore';
  await copyDatabase({ from: order.database, to: copy, checked }).catch(
    namingFullDisk(dirname(order.workFolder), 'Free some space there and try again.'),
  );
  const books = !checked && isDamagedShop(copy) ? { isDamaged: true as const } : booksIn(copy);

  const shop = await readShop(dataFolder).catch(() => undefined);
  const { fileName, createdAt } = freeName(backupFolder);
  const hash = createHash('sha256');
  let dbChecksum = '';
  const describe = (): BackupManifest => ({
    version: BACKUP_FORMAT_VERSION,
    appVersion,
    createdAt,
    kind,
    dbChecksum: (dbChecksum = hash.digest('hex')),
    seal: order.sealKey && sealOf(dbChecksum, order.sealKey),
    shop: shop?.id,
    ...books,
  });
  // Other tills may use the folder. The name is always the same, so that a new archive replaces what a killed run has left.
  const partial = join(backupFolder, `tavo-backup-${markOf(dataFolder)}.partial`);
  try {
    const archive = new ZipFile();
    const written = writeOut(archive, await openForOwner(partial));
    const { size } = await stat(copy);
    archive.addReadStreamLazy(DATABASE_ENTRY, { size, compressionLevel: FAST }, (answer) =>
      answer(null, Readable.from(hashed(copy, hash), { objectMode: false })),
    );
    for (const { name, content } of config) archive.addBuffer(content, name);
    const images = imagesDir(dataFolder);
    const settings = parseJson(config.find(({ name }) => name === 'settings.json')?.content.toString());
    const isNamed = 'isDamaged' in books ? () => true : picturesNamedIn(copy, settings);
    for (const path of (await filesIn(images)).filter(isNamed))
      archive.addFile(path, IMAGES_ENTRY + relative(images, path).replaceAll(sep, '/'), { compress: false });
    // Entries are written one after the other, so the checksum of the database is complete by then.
    archive.addReadStreamLazy(MANIFEST_ENTRY, (answer) =>
      answer(null, Readable.from([JSON.stringify(describe(), null, 2)], { objectMode: false })),
    );
    archive.end();
    await written;
    await flush(partial);
    const { size: sizeBytes } = await stat(partial);
    await moveIntoPlace(partial, join(backupFolder, fileName));
    return { fileName, createdAt, sizeBytes, dbChecksum, ...books };
  } catch (error) {
    await rm(partial, { force: true });
    return namingFullDisk(
      backupFolder,
      'Free some space there, or choose another folder in Backup To Computer.',
    )(error);
  }
}

/** By it, what somebody has changed in an archive, or made themselves, isn't taken for the shop's own. */
export const sealOf = (dbChecksum: string, key: string): string =>
  createHmac('sha256', key).update(dbChecksum).digest('hex');

/** The compression level. It takes half the time of the default, and the archive is hardly larger. */
const FAST = 2;

/** Tells apart in a shared folder what belongs to which computer. */
export const markOf = (owner: string): string =>
  createHash('sha256').update(`${hostname()} ${owner}`).digest('hex').slice(0, 16);

async function readConfig(dataFolder: string): Promise<{ name: string; content: Buffer }[]> {
  const there = CONFIG_FILES.filter((name) => existsSync(join(dataFolder, name)));
  return Promise.all(there.map(async (name) => ({ name, content: await readFile(join(dataFolder, name)) })));
}

/** Tells which pictures an item or a setting names. Others can be of any number, and no screen shows or removes them. */
function picturesNamedIn(database: string, settings: unknown): (path: string) => boolean {
  const items = readFrom(database, (db) => db.prepare('SELECT DISTINCT image FROM products').pluck().all());
  const named = new Set([...items.map((reference) => lastPart(String(reference))), ...picturesIn(settings)]);
  return (path) => named.has(basename(path));
}

/** Makes a file that nobody else can read. Many disks that Windows uses too, and network folders, give all files the same rights. */
async function openForOwner(path: string): Promise<WriteStream> {
  await rm(path, { force: true });
  const file = createWriteStream(path, { flags: 'wx', mode: 0o600 });
  await once(file, 'open');
  // On the computer that takes this one's place, the same person may have another number.
  const isToGoAlong =
    OWN_DISKS.some((disk) => path.startsWith(disk + sep)) && !(await whyNotOwn(dirname(path), 'read'));
  if (isToGoAlong) await chmod(path, 0o644);
  if (!(await whyNotOwn(path, 'read'))) return file;
  file.destroy();
  throw new Error(
    `Other people who use this computer can read every file in ${dirname(path)}, so no backup was made there. Choose a folder on another disk, or a USB stick, in Backup To Computer.`,
  );
}

/** Writes the archive to a file. Errors of the archive don't reach its output stream, so both are watched. */
function writeOut(archive: ZipFile, file: WriteStream): Promise<void> {
  return new Promise((done, fail) => {
    archive.once('error', fail);
    pipeline(archive.outputStream, file).then(done, fail);
  });
}

async function* hashed(path: string, hash: Hash): AsyncGenerator<Buffer> {
  for await (const chunk of createReadStream(path, { highWaterMark: 256 * 1024 }) as AsyncIterable<Buffer>) {
    hash.update(chunk);
    yield chunk;
  }
}

/** A file name from the present time. If it is taken, the time is moved on by a millisecond. */
function freeName(folder: string): { fileName: string; createdAt: string } {
  for (let time = Date.now(); ; time++) {
    const createdAt = new Date(time).toISOString();
    const fileName = `tavo-backup-${createdAt.replace(/[:.]/g, '-')}.tavobackup`;
    if (!existsSync(join(folder, fileName))) return { fileName, createdAt };
  }
}

async function filesIn(folder: string): Promise<string[]> {
  if (!existsSync(folder)) return [];
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
}

async function sizeOf(paths: string[]): Promise<number> {
  const sizes = paths.map((path) => stat(path).then(({ size }) => size));
  // A picture may have been removed meanwhile.
  return (await Promise.allSettled(sizes)).reduce((sum, one) => sum + (one.status === 'fulfilled' ? one.value : 0), 0);
}

function readFrom<T>(path: string, read: (db: Database.Database) => T): T {
  const db = new Database(path, { readonly: true });
  try {
    return read(db);
  } finally {
    db.close();
  }
}

function isDamagedShop(path: string): boolean {
  try {
    return !readFrom(path, isSound);
  } catch {
    return true;
  }
}

const TRADE = ['products', 'companies', 'sales', 'purchases', 'quotes', 'payments', 'expenses', 'bank_go'];

export const isEmptyShop = (path: string): boolean => readFrom(path, hasNoTrade);

export const hasNoTrade = (db: Database.Database): boolean =>
  TRADE.every((table) => db.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() === undefined);

/** A condition for the rows of `sales` that the shop calls sales. */
export const IS_SALE = `coalesce(lower(sale_status), '') NOT IN ('${SALE_STATUS.return}', '${SALE_STATUS.proforma}')`;

const booksIn = (path: string): Omit<BackedUpBooks, 'createdAt'> =>
  readFrom(path, (db) => {
    const sales = db.prepare<[], number>(`SELECT count(*) FROM sales WHERE ${IS_SALE}`).pluck().get() ?? 0;
    return { sales, ...(hasNoTrade(db) && { isEmpty: true }) };
  });
