/*
 * Starts the service and the tills from databases that an earlier version stored, and checks that
 * they still show what that version showed. The stored images are unpacked, altered with SQL where
 * a case needs it, and brought up to date in memory. What the tills show is then compared with
 * stored JSON, after both sides are put into a common shape. Later tests make a till or its backup
 * forget what was sent, to see that nothing is lost or doubled.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';
import Database from 'better-sqlite3';
import { expect, it } from 'vitest';
import { startCloud } from '#cloud/server';
import type { StoredPaymentMethod } from '#shared/records/money';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { bringUpToDate } from '../db/database';
import { shownOf, sorted } from './testShown';
import { TestTill, untilQuiet } from './testTills';

/** What version 0055 has stored of one shop: its service, two tills, and the first one again with work that isn't sent. */
const stored = (name: string): Buffer => readFileSync(new URL(`earlier/${name}`, import.meta.url));
const database = (name: string): Buffer => brotliDecompressSync(stored(`${name}.db.br`));
const read = (name: string) => JSON.parse(stored(`${name}.json`).toString());

/**
 * Runs the extra SQL before the update, so it works on the old tables as if the earlier version
 * had written it. The result is an image in memory, so the stored files stay as they are and each
 * call starts afresh.
 */
const updated = (name: string, since = ''): Buffer => {
  const db = new Database(database(name));
  db.exec(since);
  bringUpToDate(db, { info: () => undefined, warn: () => undefined });
  const image = db.serialize();
  db.close();
  return image;
};

/**
 * The service works on a copy in a folder of its own, which close removes even if stopping the
 * service fails. The stored session keeps its other fields but gets the address at which this
 * service was started.
 */
async function startEarlierCloud() {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-earlier-'));
  writeFileSync(join(folder, 'cloud.db'), database('cloud'));
  const cloud = await startCloud({ path: join(folder, 'cloud.db'), tellOwner: () => undefined });
  return {
    session: { ...read('session'), baseUrl: cloud.origin },
    close: () => cloud.close().finally(() => rmSync(folder, { recursive: true })),
  };
}

type Ledger = ReturnType<typeof shownOf>['ledger'];

type EarlierDocument = Ledger[number] & {
  balance: number;
  allocated?: number;
  refunded?: number;
  paidBy?: StoredPaymentMethod;
};

/**
 * That version said of a bill what was open when it was read, and what later payments had paid of it; of a return, what was paid
 * back. Of a purchase it said in a field of its own how it was paid.
 */
function withPaid({ ledger, ...others }: { ledger: EarlierDocument[] }) {
  // What was paid with the bill is the total less what is still open and less what later payments
  // covered: 500 with 200 open and 100 allocated gives 200. The old fields are dropped, since the
  // books of today don't show them.
  const now = ledger.map(({ balance, allocated = 0, refunded = 0, paidBy, ...one }) => ({
    ...one,
    paymentMethod: paidBy ?? one.paymentMethod,
    paid: one.docKey.endsWith('return') ? refunded : one.total - balance - allocated,
  }));
  return { ...others, ledger: sorted(now) };
}
/**
 * Leaves out the two fields that the stored pictures lack, and sorts the ledger as withPaid does,
 * so that neither counts as a difference.
 */
async function shownBy(till: TestTill) {
  const { items, ledger, ...others } = shownOf(await till.books());
  return {
    ...others,
    items: items.map(({ isPriceOfBill: _, ...one }) => one),
    ledger: sorted(ledger.map(({ open: _, ...one }) => one)),
  };
}

it.each([
  ['in step', 'first', 'shown'],
  ['with unsent work', 'firstUnsent', 'unsent'],
])('goes on with books of the version before, %s', { timeout: 60000 }, async (_case, first, wanted) => {
  const { session, close } = await startEarlierCloud();
  const settings = structuredClone(HOST_DEFAULTS);
  const tills = [
    new TestTill(session, undefined, { database: updated(first), settings }),
    new TestTill(session, undefined, { database: updated('second'), settings }),
  ];
  const fresh = new TestTill(session);
  const shown = withPaid(read(wanted));
  // Compared before the first sync, so the update alone has to keep what was shown.
  expect(await shownBy(tills[0]!)).toEqual(shown);
  if (first === 'first') {
    // With everything sent, a new till must get the same picture from the service. With unsent
    // work it can't yet, so that case is compared after the tills have synced.
    await fresh.sync();
    expect(await shownBy(fresh), 'from the service alone').toEqual(shown);
  }
  await untilQuiet(...tills, fresh);
  for (const till of [...tills, fresh]) expect(await shownBy(till)).toEqual(shown);
  await close();
});

/** The numbers that the service gave to what the first till made last. */
const SENT_LAST = [656, 672, 702, 704, 712, 713, 714].map((last) => 1_798_451_138_000 + last);

const LOST =
  "('units', 21, 'a'), ('accounts', 10, 'b'), ('adjustments', 5, 'c'), ('expenses', 6, 'd'), ('sales', 6, 'e'), ('bank_go', 21, 'f')";
/**
 * Takes the service's numbers from these records and marks them unsent, although the service has
 * them. Sent again without being recognised, they would be there twice.
 */
const UNSENT = ['units', 'accounts', 'adjustments', 'expenses', 'sales', 'payments', 'bank_go']
  .map((table) => `UPDATE ${table} SET remote_id = NULL, sync = 0 WHERE remote_id IN (${SENT_LAST.join(', ')});`)
  .join('');

it.each(['keep', 'undo', 'lost', 'filled'] as const)(
  'has once what the service of the version before had, but the till or its backup did not know: %s',
  async (answer) => {
    const { session, close } = await startEarlierCloud();
    const settings = structuredClone(HOST_DEFAULTS);
    // Notes creates that were sent without an answer. In the lost case the till goes on with its
    // own database and these notes, while the other cases restore the same books on another
    // computer, which for filled has synced before.
    const unanswered = `INSERT INTO unanswered_creates (record_table, local_id, client_uid) VALUES ${LOST};`;
    const isLost = answer === 'lost';
    const books = { database: updated('first', UNSENT + (isLost ? unanswered : '')), settings };
    const computer = new TestTill(session, undefined, isLost ? books : undefined);
    if (answer === 'filled') await computer.sync();
    if (!isLost) await computer.restore(books, { answer: answer === 'undo' ? 'undo' : 'keep' });
    const fresh = new TestTill(session);
    await untilQuiet(computer, fresh);
    for (const till of [computer, fresh]) expect(await shownBy(till)).toEqual(withPaid(read('shown')));
    await close();
  },
);

it.each(['keep', 'undo'] as const)(
  'has once what a backup of the version before had not sent yet: %s',
  async (answer) => {
    const settings = structuredClone(HOST_DEFAULTS);
    // Both databases get the same name, which marks them as the same books.
    const named = "INSERT INTO app_kv (key, value) VALUES ('books.name', 'abc');";
    const backup = { database: updated('firstUnsent', named), settings };
    // Since the backup, the till has got numbers for its sales and a unit has a new name, so the
    // two can be told apart after the restore.
    const sent = 'UPDATE sales SET remote_id = 900 + id, sync = 1 WHERE remote_id IS NULL;';
    const edited = "UPDATE units SET name = 'Edited since' WHERE id = (SELECT min(id) FROM units);";
    const till = new TestTill({ token: '' }, undefined, {
      // It was brought up to date before the backup was.
      database: updated('firstUnsent', named + sent + edited),
      settings,
    });
    till.db.exec("UPDATE _migrations SET applied_at = '2026-01-01'");
    // Both pictures are taken before the restore changes the till; the second comes from a
    // separate till that opens the backup. Answered with keep, the restore must leave what the
    // till showed, and with undo, what the backup shows.
    const [before, then] = [
      shownOf(await till.books()),
      shownOf(await new TestTill({ token: '' }, undefined, backup).books()),
    ];
    await till.restore(backup, { answer });
    expect(shownOf(await till.books())).toEqual(answer === 'keep' ? before : then);
  },
);
