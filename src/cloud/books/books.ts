import type { Statement } from 'better-sqlite3';
import { randomUUID } from 'node:crypto';
import { str } from '#shared/records/values';
import type { ProtocolExtensions } from '#shared/sync/protocolExtensions';
import { Refusal, record, type CloudCall } from '../endpoint';
import type { CloudStore } from '../store';

export type Fields = Record<string, unknown>;

export type KindName =
  | 'companies'
  | 'categories'
  | 'brands'
  | 'units'
  | 'products'
  | 'adjustments'
  | 'accounts'
  | 'entries'
  | 'expense_categories'
  | 'expenses'
  | 'deposits'
  | 'payments'
  | 'sales'
  | 'purchases'
  | 'quotes'
  | 'users'
  | 'roles';

/** The lists that tills pull. A record stands in one at most: a deleted one in that of the deletions. */
export type ListName = KindName | 'payments-out' | 'deletions';

/** One record of a shop. */
export interface Row {
  id: number;
  kind: KindName;
  list: ListName | null;
  stamp: string;
  /** A deleted record keeps its row, so that its id and its `client_uid` are still known. */
  gone: 0 | 1;
  client_uid: string | null;
  /** Of the create as it was sent, to tell a repetition from a change. */
  digest: string | null;
  /** The id of the first record in a chain of replacements. */
  lineage: number | null;
  /** The value that must be unique among records of one kind: a code, a name or a number. */
  name: string | null;
  /** The record with which this one is deleted: a payment's document, a leg's loan entry. */
  parent: number | null;
  /** The money that it moves, and in which account. */
  account: number | null;
  price: number;
  /** The sum of what other records say about this one: an item's stock, an account's entries, a bill's own payments. */
  tally: number;
  fields: Fields;
}

type StoredRow = Omit<Row, 'fields'> & { fields: string };
type Value = string | number | Buffer | null;

/** One shop's books. All reading and writing goes through this class, so no call reaches another shop's records. */
export class Books {
  constructor(
    private readonly store: CloudStore,
    readonly shop: number,
    private readonly now: number,
  ) {}

  /** Runs the work in one transaction. */
  atOnce<T>(work: () => T): T {
    return this.store.transaction(work)();
  }

  /** Also a deleted one. */
  find(kind: KindName, id: unknown): Row | undefined {
    return this.where('id = ? AND +kind = ?', Number(id) || 0, kind)[0];
  }

  live(kind: KindName, id: unknown): Row | undefined {
    const row = id ? this.find(kind, id) : undefined;
    return row?.gone ? undefined : row;
  }

  has(kind: KindName, id: unknown): boolean {
    const sql = 'SELECT 1 FROM records WHERE id = ? AND +shop = ? AND +kind = ? AND NOT gone';
    return this.query(sql, Number(id) || 0, this.shop, kind).length > 0;
  }

  /** Refuses an id that this shop was never given. */
  issued(kind: KindName, id: unknown): Row {
    const row = this.find(kind, id);
    if (!row) throw new Refusal(422, `These books have no record ${Number(id) || 0} among their ${kind}.`);
    return row;
  }

  /** Also a deleted one. */
  createdAs(kind: KindName, clientUid: unknown): Row | undefined {
    return clientUid ? this.where('kind = ? AND client_uid = ?', kind, str(clientUid))[0] : undefined;
  }

  childrenOf({ id }: Pick<Row, 'id'>): Row[] {
    return this.where('parent = ? ORDER BY id', id);
  }

  /** The rows of a list that were stamped after `since`, oldest first. */
  listed(list: ListName, since = '', limit = -1, skipped = 0): Row[] {
    return this.where('list = ? AND stamp > ? ORDER BY stamp LIMIT ? OFFSET ?', list, since, limit, skipped);
  }

  where(condition: string, ...values: Value[]): Row[] {
    const rows = this.query<StoredRow>(`SELECT * FROM records WHERE shop = ? AND ${condition}`, this.shop, ...values);
    return rows.map((row) => ({ ...row, fields: record(JSON.parse(row.fields)) }));
  }

  /** An empty record under a new id, or under the one that it had before it was lost. */
  add(kind: KindName, formerId: number | null = null): Row {
    const id = formerId !== null && this.isFree(formerId) ? formerId : null;
    const sql = "INSERT INTO records (id, shop, kind, stamp) VALUES (?, ?, ?, '') RETURNING id";
    return this.issued(kind, this.query<{ id: number }>(sql, id, this.shop, kind)[0]?.id);
  }

  /** Whether the ids have come that far, and no record has this one. */
  private isFree(id: number): boolean {
    const sql = `SELECT 1 FROM sqlite_sequence WHERE name = 'records' AND seq >= ?
      AND NOT EXISTS (SELECT 1 FROM records WHERE id = ?)`;
    return this.query(sql, id, id).length > 0;
  }

  /**
   * Stores a row with a new time stamp, so that every till fetches it. `count` alone changes its tally. The stamp of an
   * edit stays in `edited`. A version that was lost and comes back keeps the stamp that it had.
   */
  write(row: Row, { isEdit = false, version }: { isEdit?: boolean; version?: string | undefined } = {}): Row {
    const { id, list, gone, client_uid, digest, lineage, name, parent, account, price } = row;
    const stamp = this.nextStamp();
    const fields = isEdit ? { ...row.fields, edited: version ?? stamp } : row.fields;
    this.run(
      `UPDATE records SET list = ?, stamp = ?, gone = ?, client_uid = ?, digest = ?, lineage = ?, name = ?, parent = ?,
        account = ?, price = ?, fields = ? WHERE id = ? AND shop = ?`,
      ...[list, stamp, gone, client_uid, digest, lineage, name, parent, account, price],
      ...[JSON.stringify(fields), id, this.shop],
    );
    return { ...row, fields, stamp };
  }

  /** Adds to a record's tally, and stamps it so that every till fetches it again. One that is gone is passed over. */
  count(id: number, amount: number): void {
    const sql = 'UPDATE records SET tally = tally + ?, stamp = ? WHERE id = ? AND shop = ? AND NOT gone';
    this.run(sql, amount, this.nextStamp(), id, this.shop);
  }

  restamp(id: number): void {
    this.count(id, 0);
  }

  query<Found>(sql: string, ...values: Value[]): Found[] {
    return prepared<Found>(this.store, sql).all(...values);
  }

  run(sql: string, ...values: Value[]): void {
    prepared(this.store, sql).run(...values);
  }

  /** Always later than the stamp before, also within one millisecond and when the computer's clock is put back. */
  nextStamp(): string {
    const sql = 'UPDATE shops SET clock = max(clock + 1, ?) WHERE account_id = ? RETURNING clock';
    const [shop] = this.query<{ clock: number }>(sql, Math.floor(this.now) * 1000, this.shop);
    return stampOf(shop?.clock ?? 0);
  }
}

/** The record, or the one that was sent in its place; none if that is deleted. */
export const latestOf = (books: Books, row: Row): Row | undefined =>
  row.gone ? books.where('lineage = ? AND NOT gone', row.lineage ?? row.id)[0] : row;

/** The protocol extensions that the answer to a sign-in announces. The first call creates the shop's books. */
export function extensionsFor(store: CloudStore, shop: number): ProtocolExtensions {
  const known = prepared<ProtocolExtensions>(store, 'SELECT books_id FROM shops WHERE account_id = ?').get(shop);
  if (known) return known;
  const books_id = randomUUID();
  prepared(store, 'INSERT INTO shops (account_id, books_id) VALUES (?, ?)').run(shop, books_id);
  return { books_id };
}

/** The books of the shop whose token came with the call. */
export function booksOf({ store, account, now }: CloudCall): Books {
  if (!account) throw new Refusal(401, 'Please sign in again.');
  extensionsFor(store, account.id);
  return new Books(store, account.id, now);
}

export function stampOf(microseconds: number): string {
  const second = new Date(Math.floor(microseconds / 1000)).toISOString().slice(0, 19).replace('T', ' ');
  return `${second}.${String(microseconds % 1_000_000).padStart(6, '0')}`;
}

const statements = new WeakMap<CloudStore, Map<string, Statement<Value[]>>>();

/**
 * A cache of prepared statements. Preparing one takes longer than running it, and the till on this computer waits
 * meanwhile.
 */
function prepared<Found>(store: CloudStore, sql: string): Statement<Value[], Found> {
  const known = statements.get(store) ?? new Map<string, Statement<Value[]>>();
  const statement = known.get(sql) ?? store.prepare<Value[]>(sql);
  statements.set(store, known.set(sql, statement));
  return statement as Statement<Value[], Found>;
}
