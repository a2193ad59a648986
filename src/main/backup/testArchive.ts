/*
 * Copies an open database into the folder, puts the copy into a zip beside a manifest with its
 * checksum, and answers the path of the archive.
 */
import { createHash } from 'node:crypto';
import { createWriteStream, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Database } from 'better-sqlite3';
import { ZipFile } from 'yazl';

/** For tests: an archive of a shop's database with some of its entries changed, or left out. */
export async function packArchive(
  db: Database,
  folder: string,
  changes: Record<string, string | Buffer | undefined>,
): Promise<string> {
  const database = join(folder, 'copy.db');
  await db.backup(database);
  const bytes = readFileSync(database);
  const manifest = JSON.stringify({ version: 1, dbChecksum: createHash('sha256').update(bytes).digest('hex') });
  const archive = new ZipFile();
  // The later entry wins, so a change replaces the default of the same name, and undefined drops
  // it. A changed database no longer matches the checksum, which is that of the copy.
  for (const [name, content] of Object.entries({ 'tavo.db': bytes, 'manifest.json': manifest, ...changes }))
    if (content !== undefined) archive.addBuffer(Buffer.from(content), name);
  archive.end();
  const path = join(folder, 'packed.tavobackup');
  await pipeline(archive.outputStream, createWriteStream(path));
  return path;
}
