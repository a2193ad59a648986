import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, it } from 'vitest';
import { startCloud } from '#cloud/server';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { bringUpToDate } from '../db/database';
import { shownOf } from './testShown';
import { TestTill, untilQuiet } from './testTills';

const FOLDER = '/work/w/earlier/';
const updated = (name: string): Buffer => {
  const db = new Database(readFileSync(FOLDER + name));
  bringUpToDate(db, { info: () => undefined, warn: () => undefined });
  const image = db.serialize();
  db.close();
  return image;
};

it.each([
  ['in step', 'first.db', 'shown.json'],
  ['with unsent work', 'firstUnsent.db', 'unsent.json'],
])('goes on with books of the version before, %s', { timeout: 60000 }, async (_case, first, wanted) => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-earlier-'));
  writeFileSync(join(folder, 'cloud.db'), readFileSync(`${FOLDER}cloud.db`));
  const cloud = await startCloud({ path: join(folder, 'cloud.db'), tellOwner: () => undefined });
  const session = { ...JSON.parse(readFileSync(`${FOLDER}session.json`, 'utf8')), baseUrl: cloud.origin };
  const settings = structuredClone(HOST_DEFAULTS);
  const tills = [
    new TestTill(session, undefined, { database: updated(first), settings }),
    new TestTill(session, undefined, { database: updated('second.db'), settings }),
  ];
  const fresh = new TestTill(session);
  const shown = JSON.parse(readFileSync(FOLDER + wanted, 'utf8'));
  expect(shownOf(await tills[0]!.books())).toEqual(shown);
  if (first === 'first.db') {
    await fresh.sync();
    expect(shownOf(await fresh.books()), 'from the service alone').toEqual(shown);
  }
  await untilQuiet(...tills, fresh);
  for (const till of [...tills, fresh]) expect(shownOf(await till.books())).toEqual(shown);
  await cloud.close();
  rmSync(folder, { recursive: true });
});
