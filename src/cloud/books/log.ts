// The books that a shop's tills share: the latest version of each record, in the order in which they came. The service knows
// nothing of what a record says. Whoever comes second settles what two tills have done beside each other.
import { randomUUID } from 'node:crypto';
import { num, str } from '#shared/records/values';
import { RECORDS_PATH, isRecord, type Later } from '#shared/sync/books/exchange';
import { SERIES_PATH, isSeries, newSeries } from '#shared/sync/books/series';
import type { SharedRecord } from '#shared/sync/books/pack';
import { Refusal, type CloudCall, type Endpoint } from '../endpoint';
import type { CloudStore } from '../store';
import { takeInEarlier } from './earlier';
import { tally } from './masterData';

export const LOG_SCHEMA = `
  CREATE TABLE IF NOT EXISTS shops (
    account_id INTEGER PRIMARY KEY REFERENCES accounts(id) ON DELETE CASCADE,
    books_id TEXT NOT NULL,
    clock INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS entries (
    place INTEGER PRIMARY KEY AUTOINCREMENT,
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    uid TEXT NOT NULL,
    kind TEXT NOT NULL,
    version INTEGER NOT NULL,
    -- None of a deleted record.
    body TEXT,
    -- When the service heard of it, by its own clock, in microseconds like a version.
    came INTEGER NOT NULL DEFAULT 0,
    -- Of a corrected or deleted bill, so that another till tells what was done before it counted the stock.
    former TEXT,
    -- When it was sent, by the clock of its till.
    sent INTEGER NOT NULL DEFAULT 0,
    UNIQUE (shop, uid)
  );
  CREATE INDEX IF NOT EXISTS entries_place ON entries (shop, place);
  DROP INDEX IF EXISTS entries_kind;
  CREATE INDEX IF NOT EXISTS entries_list ON entries (shop, kind, uid) WHERE body IS NOT NULL;
  -- What backups of the time before the names call a record that they hadn't sent yet.
  CREATE TABLE IF NOT EXISTS earlier_names (
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    uid TEXT NOT NULL,
    earlier TEXT NOT NULL,
    PRIMARY KEY (shop, uid)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS tills (
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    till TEXT NOT NULL,
    series TEXT NOT NULL,
    PRIMARY KEY (shop, till)
  );
  -- Each start of the service, and the last place before it. By that it tells whether it has ever given a mark.
  CREATE TABLE IF NOT EXISTS lives (
    life TEXT PRIMARY KEY,
    began INTEGER NOT NULL
  );
`;

/** The name of a shop's books at this service, which a sign-in tells. The first call makes it. */
export function booksOf(store: CloudStore, shop: number): { books_id: string } {
  const known = store
    .prepare<[number], { books_id: string }>('SELECT books_id FROM shops WHERE account_id = ?')
    .get(shop);
  if (known) return known;
  const books_id = randomUUID();
  store.prepare('INSERT INTO shops (account_id, books_id) VALUES (?, ?)').run(shop, books_id);
  return { books_id };
}

export const shopOfBooks = (store: CloudStore, books: string): number | undefined =>
  store.prepare<[string], number>('SELECT account_id FROM shops WHERE books_id = ?').pluck().get(books);

/** The series in which a till numbers its documents. It keeps the one that it has, at whichever service. */
function seriesFor({ store, shop, query }: CloudCall): { success: true; series: string } {
  const till = str(query.get('till'));
  const tills = store
    .prepare<[number], { till: string; series: string }>('SELECT till, series FROM tills WHERE shop = ?')
    .all(shop);
  const isFree = (series: string): boolean => tills.every((one) => one.till === till || one.series !== series);
  const known = tills.find((one) => one.till === till)?.series;
  let series = [query.get('had'), known].find((one) => one != null && isSeries(one) && isFree(one)) ?? newSeries();
  while (!isFree(series)) series += newSeries();
  // It asks in each cycle, and one in which nothing happens writes no file.
  if (series !== known)
    store.prepare('INSERT OR REPLACE INTO tills (shop, till, series) VALUES (?, ?, ?)').run(shop, till, series);
  return { success: true, series };
}

/** Whether a till has sent anything to these books. */
export const isBegun = (store: CloudStore, shop: number): boolean =>
  takeInEarlier(store, shop) || store.prepare('SELECT 1 FROM entries WHERE shop = ? LIMIT 1').get(shop) !== undefined;

const LONGEST_PAGE = 200;
const LONGEST_ANSWER = 4_000_000;

/** Runs at every start. An older copy of the file, put back, doesn't know the lives that came after it. */
export function beginLife(store: CloudStore): void {
  store.prepare('INSERT INTO lives SELECT ?, coalesce(max(place), 0) FROM entries').run(randomUUID().slice(0, 8));
}

const lifeOf = (store: CloudStore): string =>
  store.prepare<[], string>('SELECT life FROM lives ORDER BY rowid DESC LIMIT 1').pluck().get() ?? '';

const markAt = (store: CloudStore, shop: number, place: number): string => `${place}.${lifeOf(store)}.${shop}`;

/** The place that a mark stands for; none if this service has never given it to this shop. */
function placeOf(store: CloudStore, shop: number, mark: string): number | undefined {
  const [place = '', life = '', owner] = mark.split('.');
  if (num(owner) !== shop) return undefined;
  const [given, next] = store
    .prepare<[string], number>(
      'SELECT began FROM lives WHERE rowid >= (SELECT rowid FROM lives WHERE life = ?) ORDER BY rowid LIMIT 2',
    )
    .pluck()
    .all(life);
  const isGiven = given !== undefined && num(place) >= 0 && num(place) <= (next ?? Infinity);
  return isGiven ? num(place) : undefined;
}

type Entry = Omit<SharedRecord, 'body'> & { place: number; body: string | null; came: number };
const ENTRY =
  'place, uid, kind AS "table", version, body, came, former, sent, earlier FROM entries LEFT JOIN earlier_names USING (shop, uid)';

const read = (entry: Omit<SharedRecord, 'body'>, body: string | null): SharedRecord => ({
  ...entry,
  body: body === null ? null : JSON.parse(body),
});

const unitsOf = (store: CloudStore, shop: number): SharedRecord[] =>
  store
    .prepare<[number], Entry>(`SELECT ${ENTRY} WHERE shop = ? AND kind = 'units' AND body IS NOT NULL`)
    .all(shop)
    .map(({ place: _, came: __, body, ...entry }) => read(entry, body));

function laterThan({ store, shop, query, now }: CloudCall): Later {
  const after = str(query.get('after'));
  // Until all of an earlier version is here, the till just asks again.
  if (takeInEarlier(store, shop)) return { records: [], mark: after, more: true, anew: false };
  const known = placeOf(store, shop, after);
  const entries = store
    .prepare<[number, number, number], Entry>(`SELECT ${ENTRY} WHERE shop = ? AND place > ? ORDER BY place LIMIT ?`)
    .iterate(shop, known ?? 0, LONGEST_PAGE + 1);
  // In these the items are counted, and a till may sell before all has come.
  const records: SharedRecord[] = known === undefined ? unitsOf(store, shop) : [];
  let [last, length, count, more] = [known ?? 0, 0, 0, false];
  for (const { place, came, body, ...entry } of entries) {
    more = count++ === LONGEST_PAGE || length > LONGEST_ANSWER;
    if (more) break;
    records.push({ ...read(entry, body), age: now * 1000 - came });
    length += body?.length ?? 0;
    last = place;
  }
  return { records, more, anew: after !== '' && known === undefined, mark: markAt(store, shop, last) };
}

/** Stores what a till sends, unless it hasn't seen all that others have sent before. A version that is known changes nothing. */
function add({ store, shop, body, now }: CloudCall): { success: true; mark?: string } {
  const records = Array.isArray(body.records) ? body.records : [];
  if (!records.every(isRecord)) throw new Refusal(422, 'The request holds something that is no record.');
  return store.transaction((): { success: true; mark?: string } => {
    const place = placeOf(store, shop, str(body.after));
    const isBehind = store.prepare('SELECT 1 FROM entries WHERE shop = ? AND place > ? LIMIT 1').get(shop, place ?? 0);
    if (place === undefined || isBehind) return { success: true };
    const known = store.prepare<[number, string], Pick<Entry, 'version' | 'body'>>(
      'SELECT version, body FROM entries WHERE shop = ? AND uid = ?',
    );
    const put = store.prepare(
      'INSERT OR REPLACE INTO entries (shop, uid, kind, version, body, came, former, sent) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    );
    const [came, sent] = [Math.floor(now) * 1000, num(body.sent)];
    let last: number | bigint = place;
    for (const { uid, table, version, body: said, former = null } of records) {
      const before = known.get(shop, uid);
      if (before && before.version >= version) continue;
      last = put.run(shop, uid, table, version, said && JSON.stringify(said), came, former, sent).lastInsertRowid;
      tally(store, shop, table, before?.body ? JSON.parse(before.body) : null, said);
    }
    return { success: true, mark: markAt(store, shop, Number(last)) };
  })();
}

export const LOG_ENDPOINTS: Endpoint[] = [
  { method: 'GET', path: RECORDS_PATH, needs: 'till', run: laterThan },
  { method: 'POST', path: RECORDS_PATH, needs: 'till', run: add },
  { method: 'GET', path: SERIES_PATH, needs: 'till', run: seriesFor },
];
