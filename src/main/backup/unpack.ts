import { createHash } from 'node:crypto';
import { closeSync, createWriteStream, fstatSync, openSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import type { Database } from 'better-sqlite3';
import { z } from 'zod';
import { fromFdPromise, getFileNameLowLevel, type Entry, type ZipFile } from 'yauzl';
import { codeOf, findByCode } from '#basics/errors';
import { isDeep } from '#basics/isDeep';
import { lastSegment } from '#basics/lastSegment';
import { WITHOUT_WAITING, isMissing, readJsonFile, syncFolder } from '#platform/files';
import { FIND_APPLIED } from '#shared/db/migrations/migrate';
import { str } from '#shared/records/values';
import { isPlainObject } from '#shared/settings/merge';
import { openConnection } from '../db/connection';
import { bringUpToDate } from '../db/database';
import { OTHER_VERSION, assertOwnSchema } from '../db/ownSchema';
import { assertRoomFor } from '../files/receivedFiles';
import { imagesDir } from '../files/storedImages';
import { isSound } from './checkedCopy';
import { BACKUP_FORMAT_VERSION, CONFIG_FILES, DATABASE_ENTRY, IMAGES_ENTRY, MANIFEST_ENTRY } from './format';
import { sealOf } from './pack';

export const NOT_FOUND = 'Backup file not found.';
export const FROM_ELSEWHERE =
  'You can restore the backups on the list that TAVO has made on this computer. Ask the owner to restore this one.';
const UNREADABLE = 'This backup file is corrupted and cannot be read.';
const NO_BACKUP = 'This file is not a valid TAVO backup.';
const OTHER_CHECKSUM = 'This backup file appears to be corrupted (checksum mismatch).';

interface UnpackOrder {
  archive: string;
  into: string;
  /** With it, only books are unpacked that TAVO has put into the archive on this computer. */
  sealKey?: string | undefined;
}

/** Unpacks an archive into a data folder, checks and migrates its database, and answers what it says of itself. */
export const unpackShop = ({ archive, into, sealKey }: UnpackOrder): Promise<Described> =>
  readArchive(archive, async (file, entries, database, described) => {
    const { dbChecksum, seal } = described;
    if (sealKey && (dbChecksum === '' || seal !== sealOf(dbChecksum, sealKey))) throw new Error(FROM_ELSEWHERE);
    await mkdir(into, { recursive: true });
    const size = [...entries.values()].reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0);
    await assertRoomFor(size, into, into);
    const path = join(into, DATABASE_ENTRY);
    await extract(file, database, path, dbChecksum);
    for (const name of CONFIG_FILES) {
      const entry = entries.get(name);
      if (entry) await extract(file, entry, join(into, name));
      if (entry) await leaveOutUnreadable(join(into, name), CONFIG_FORMS[name]);
    }
    await extractImages(file, entries, imagesDir(into));
    prepareDatabase(path);
    return described;
  });

/** What an archive says of itself, and the name of the shop in it. The books aren't checked. */
export const describeArchive = (archive: string): Promise<Described & { shopName: string }> =>
  readArchive(archive, async (file, entries, _database, described) => {
    const entry = entries.get('settings.json');
    const settings =
      entry &&
      (await readText(file, entry)
        .then(parse)
        .catch(() => undefined));
    const vals = isPlainObject(settings) && isPlainObject(settings.vals) ? settings.vals : {};
    return { ...described, shopName: str(vals.companyName) };
  });

async function readArchive<T>(
  archive: string,
  read: (file: ZipFile, entries: Map<string, Entry>, database: Entry, described: Described) => Promise<T>,
): Promise<T> {
  const file = await openArchive(archive).catch((error: unknown) => {
    throw isMissing(error) ? new Error(NOT_FOUND) : unreadable(error);
  });
  try {
    const entries = await listEntries(file);
    const manifest = entries.get(MANIFEST_ENTRY);
    const database = entries.get(DATABASE_ENTRY);
    if (!manifest || !database) throw new Error(NO_BACKUP);
    if (TEXTS.some((name) => (entries.get(name)?.uncompressedSize ?? 0) > LARGEST_TEXT)) throw new Error(UNREADABLE);
    return await read(file, entries, database, await readManifest(file, manifest));
  } finally {
    file.close();
  }
}

async function openArchive(path: string): Promise<ZipFile> {
  // Another user may put a pipe into a shared folder at any moment, and opening that would never end.
  const file = openSync(path, WITHOUT_WAITING.flag);
  try {
    if (!fstatSync(file).isFile()) throw new Error(NO_BACKUP);
    return await fromFdPromise(file, { autoClose: false, decodeStrings: false });
  } catch (error) {
    closeSync(file);
    throw error;
  }
}

const CONFIG_FORMS: Record<(typeof CONFIG_FILES)[number], (content: unknown) => boolean> = {
  'settings.json': isPlainObject,
  'reminders.json': Array.isArray,
  'printers.json': Array.isArray,
  'shortcuts.json': isPlainObject,
};

/** Removes a file that the program couldn't work with. The shop then keeps the one that it has. */
async function leaveOutUnreadable(path: string, isReadable: (content: unknown) => boolean): Promise<void> {
  const content = await readJsonFile(path).catch(() => undefined);
  if (!isReadable(content) || isDeep(content)) await rm(path);
}

/** Files that are read into memory, and so have a largest size. A shop's settings can't reach it. */
const TEXTS = [MANIFEST_ENTRY, ...CONFIG_FILES];
const LARGEST_TEXT = 10 * 1024 * 1024;

const MOST_EXTRA_FIELDS = 100;
/** One for each picture, and some more. */
const MOST_ENTRIES = 200_000;

async function listEntries(file: ZipFile): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>();
  try {
    for await (const entry of file.eachEntry()) {
      const { generalPurposeBitFlag, fileNameRaw, extraFields } = entry;
      // No backup has so many, which would fill the memory.
      if (extraFields.length > MOST_EXTRA_FIELDS || entries.size > MOST_ENTRIES) throw new Error(UNREADABLE);
      entries.set(getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, false), entry);
    }
    return entries;
  } catch (error) {
    throw unreadable(error);
  }
}

const text = z.string().optional().catch(undefined);
const mark = z.literal(true).optional().catch(undefined);

/** Archives of earlier versions say less, and the checksum is empty when there is none. */
const DESCRIBED = z.object({
  dbChecksum: z.string().catch(''),
  seal: text,
  createdAt: z.iso.datetime().optional().catch(undefined),
  kind: text,
  shop: text,
  sales: z.number().optional().catch(undefined),
  isEmpty: mark,
  isDamaged: mark,
});
type Described = z.infer<typeof DESCRIBED>;

async function readManifest(file: ZipFile, entry: Entry): Promise<Described> {
  const manifest = parse(await readText(file, entry));
  if (!isPlainObject(manifest) || manifest.version !== BACKUP_FORMAT_VERSION) throw new Error(OTHER_VERSION);
  return DESCRIBED.parse(manifest);
}

async function readText(file: ZipFile, entry: Entry): Promise<string> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of contentOf(file, entry)) chunks.push(chunk);
  return Buffer.concat(chunks).toString('utf8');
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw unreadable(error);
  }
}

async function extract(file: ZipFile, entry: Entry, to: string, sha256 = ''): Promise<void> {
  const hash = createHash('sha256');
  const content = async function* () {
    for await (const chunk of contentOf(file, entry)) {
      hash.update(chunk);
      yield chunk;
    }
    if (sha256 && hash.digest('hex') !== sha256) throw new Error(OTHER_CHECKSUM);
  };
  // Flushed, so that the file is on the disk even if the power fails right after the restore.
  await pipeline(content, createWriteStream(to, { flush: true }));
}

/** The content of an entry. Fails at the end if its checksum is wrong. */
async function* contentOf(file: ZipFile, entry: Entry): AsyncGenerator<Buffer> {
  let sum = 0;
  try {
    const stream = await file.openReadStreamPromise(entry);
    for await (const chunk of stream as AsyncIterable<Buffer>) {
      sum = crc32(chunk, sum);
      yield chunk;
    }
  } catch (error) {
    throw unreadable(error);
  }
  if (sum !== entry.crc32) throw new Error(UNREADABLE);
}

/** Unpacks all pictures into one folder, whatever folders their names contain, also with backslashes. */
async function extractImages(file: ZipFile, entries: Map<string, Entry>, folder: string): Promise<void> {
  const images = [...entries].filter(([name]) => name.startsWith(IMAGES_ENTRY));
  if (images.length === 0) return;
  await mkdir(folder, { recursive: true });
  for (const [path, entry] of images) {
    const name = lastSegment(path);
    if (name !== '' && name !== '.' && name !== '..') await extract(file, entry, join(folder, name));
  }
  await syncFolder(folder);
}

/** Checks and migrates the database before it replaces the shop's. */
function prepareDatabase(path: string): void {
  let db: Database | undefined;
  try {
    db = openConnection(path);
    if (!db.prepare(FIND_APPLIED).get()) throw new Error(NO_BACKUP);
    // First of all, as reading or checking its rows runs what a stranger has written into it, without an end.
    assertOwnSchema(db);
    if (!isSound(db)) throw new Error(UNREADABLE);
    bringUpToDate(db, { info: () => undefined, warn: () => undefined });
  } catch (error) {
    throw findByCode(DAMAGED, codeOf(error)) ? unreadable(error) : error;
  } finally {
    db?.close();
  }
}

const DAMAGED = { SQLITE_NOTADB: true, SQLITE_CORRUPT: true };

/** Says that the archive is damaged, unless the system itself reported an error, such as a full disk. */
function unreadable(error: unknown): unknown {
  const isOfSystem = /^E[A-Z]+$/.test(codeOf(error));
  return isOfSystem ? error : new Error(UNREADABLE, { cause: error });
}
