// The file of this service may be an older copy of itself, put back after a computer broke. What tills sent since then is
// lost here, but not on the tills. A till asks with the latest stamp that it has heard. If this file has never given that
// one, the till is told from where on it has to send its records again.
import { num, str } from '#shared/records/values';
import { STAMP, lostNames, type CloudLoss, type HeldRecord } from '#shared/sync/lostRecords';
import type { CloudStore } from '../store';
import { stampOf, type Books } from './books';

/**
 * The times in which the service was off, as far as its file tells: no stamp after `began` and up to `ended` was ever
 * given. After a copy was put back, the lost ones lie there.
 */
export const PAUSES_SCHEMA = `
  CREATE TABLE IF NOT EXISTS pauses (
    shop INTEGER NOT NULL,
    began INTEGER NOT NULL,
    ended INTEGER NOT NULL,
    since INTEGER NOT NULL,
    last_id INTEGER NOT NULL,
    PRIMARY KEY (shop, ended)
  ) WITHOUT ROWID;
`;

/** Runs at every start, before anything gets a stamp. */
export function notePause(store: CloudStore, now: number): void {
  store.transaction(() => {
    store
      .prepare(
        `INSERT OR IGNORE INTO pauses (shop, began, ended, since, last_id)
          SELECT account_id, clock, max(clock, ?), clock, (SELECT seq FROM sqlite_sequence WHERE name = 'records')
          FROM shops`,
      )
      .run(Math.floor(now) * 1000);
    store.prepare('UPDATE shops SET clock = max(clock, ?)').run(Math.floor(now) * 1000);
    // A copy may be put back twice. If both lives gave one id, the tills would take two lost sales for the same one.
    store.prepare("UPDATE sqlite_sequence SET seq = max(seq, ?) WHERE name = 'records'").run(Math.floor(now));
  })();
}

/** What was lost of this shop since it had told a till of this stamp; nothing, as a rule. */
export function lossAfter(books: Books, heard: string): CloudLoss | undefined {
  if (!STAMP.test(heard)) return undefined;
  const time = microsecondsOf(heard);
  return books.atOnce(() => {
    leapTo(books, time);
    const [pause] = books.query<{ since: number; ended: number; last_id: number }>(
      'SELECT since, ended, last_id FROM pauses WHERE shop = ? AND ended >= ? AND began < ? ORDER BY ended LIMIT 1',
      ...[books.shop, time, time],
    );
    return pause && { since: stampOf(pause.since), until: stampOf(pause.ended), last_id: pause.last_id };
  });
}

/**
 * The clock of this computer may be behind that of the one before. New stamps must be later than those that the tills
 * have heard, or no till would ask for them.
 */
function leapTo(books: Books, time: number): void {
  books.run(
    `INSERT OR IGNORE INTO pauses (shop, began, ended, since, last_id)
      SELECT shop, clock, ?, since, last_id FROM pauses JOIN shops ON account_id = shop
      WHERE shop = ? AND clock < ? ORDER BY ended DESC LIMIT 1`,
    ...[time, books.shop, time],
  );
  books.run('UPDATE shops SET clock = ? WHERE account_id = ? AND clock < ?', time, books.shop, time);
}

const PAGE = 2000;

/**
 * The records of a kind from before a loss, what was sent in their place since, and what tills have brought back, a page
 * at a time.
 */
export function heldRecords(books: Books, kind: string, query: URLSearchParams): HeldRecord[] {
  const names = lostNames({ since: str(query.get('since')) });
  const rows = books.query<HeldRecord & { client_uid: string | null }>(
    `SELECT row.id, row.gone, row.client_uid, row.lineage AS replaces, coalesce(row.list, document.list, '') AS list,
        max(row.stamp, coalesce(document.stamp, '')) AS stamp, coalesce(row.fields ->> 'edited', row.stamp) AS version
      FROM records AS row LEFT JOIN records AS document ON document.id = row.parent
      WHERE +row.shop = ? AND +row.kind = ? AND row.id > ?
        AND (NOT row.gone AND min(row.id, coalesce(row.lineage, row.id)) <= ? OR substr(row.client_uid, 1, ?) = ?)
      ORDER BY row.id LIMIT ${PAGE}`,
    ...[books.shop, kind, num(query.get('after')), num(query.get('last_id')), names.length, names],
  );
  return rows.map(({ client_uid, ...row }) => ({
    ...row,
    was: client_uid?.startsWith(names) ? Number(client_uid.slice(names.length)) : null,
  }));
}

const microsecondsOf = (stamp: string): number =>
  Date.parse(`${stamp.slice(0, 19).replace(' ', 'T')}Z`) * 1000 + Number(stamp.slice(20));
