// Brings the records of earlier versions of the service into the log, a few thousand at each request.
import { decodePurchaseAllocations } from '#shared/erp/notes';
import { LEG_TYPE } from '#shared/erp/write/moneyBook';
import { num, str } from '#shared/records/values';
import { FORM, RECORD_TABLES, sharedColumns, type RecordTable } from '#shared/sync/books/forms';
import type { Body } from '#shared/sync/books/pack';
import { SIGNED } from '#shared/sync/pull/pullDocsWithItems';
import type { TableName } from '#shared/db/rows';
import { isPlainObject } from '#shared/settings/merge';
import type { CloudStore } from '../store';
import { tally } from './masterData';

/**
 * A row of the old `records` table. `fields` is JSON text that is parsed wherever it is needed.
 * Payments and the legs of bank entries are rows of their own that point to their owner by
 * `parent`.
 */
interface Earlier {
  id: number;
  kind: string;
  stamp: string;
  gone: 0 | 1;
  parent: number | null;
  account: number | null;
  price: number;
  tally: number;
  fields: string;
}

type Fields = Record<string, unknown>;

/**
 * Counts only the rows picked by the query. Their children are read and deleted with them, so one
 * batch can touch more rows than this.
 */
const AT_ONCE = 1000;

/** What a table's records were called. */
const KINDS: Partial<Record<RecordTable, string>> = { bank_go: 'entries' };
const kindOf = (table: RecordTable): string => KINDS[table] ?? table;

/** Brings in the next ones of a shop, and answers whether there were any. */
export function takeInEarlier(store: CloudStore, shop: number): boolean {
  // Without the old table there is nothing to bring in, and the queries below would fail on it.
  if (!store.prepare("SELECT 1 FROM sqlite_master WHERE name = 'records'").get()) return false;
  // AND binds tighter than OR here: a deleted row is picked whatever its parent, a live one only
  // if it is listed and has no parent. Live children travel inside the body of their parent.
  const next = store.prepare<[number, string], Earlier>(
    `SELECT * FROM records WHERE shop = ? AND kind = ? AND (gone OR list IS NOT NULL AND parent IS NULL) ORDER BY id LIMIT ${AT_ONCE}`,
  );
  // One call handles one table only, the first that still has rows. As converted rows are deleted,
  // repeated calls move on through the tables until none has any left and the answer is false.
  for (const table of RECORD_TABLES) {
    const rows = next.all(shop, kindOf(table));
    if (rows.length > 0) return new Conversion(store, shop).add(table, rows);
  }
  return false;
}

class Conversion {
  private readonly prefix: string;

  constructor(
    private readonly store: CloudStore,
    private readonly shop: number,
  ) {
    // The first eight characters of the shop's `books_id` start every uid made here: with
    // "abcd1234" the old id 57 becomes "abcd1234-57".
    const books = store.prepare<[number], string>('SELECT books_id FROM shops WHERE account_id = ?').pluck().get(shop);
    this.prefix = str(books).slice(0, 8);
  }

  add(table: RecordTable, rows: readonly Earlier[]): true {
    const put = this.store.prepare(
      'INSERT OR IGNORE INTO entries (shop, uid, kind, version, body) VALUES (?, ?, ?, ?, ?)',
    );
    const name = this.store.prepare('INSERT OR IGNORE INTO earlier_names (shop, uid, earlier) VALUES (?, ?, ?)');
    // `?1` stands twice but is bound once, by the key 1 in `run`. Children go together with their
    // parent, or they would stay behind without an owner.
    const remove = this.store.prepare('DELETE FROM records WHERE id = ?1 OR parent = ?1');
    // New entries and the deletion of the old rows are committed together, so a failure halfway
    // leaves the old rows in place for the next call.
    this.store.transaction(() => {
      for (const row of rows) {
        // Must come before the deletion below, because the body is put together from child rows
        // too. A deleted record has a null body.
        const body = row.gone ? null : this.bodyOf(table, row);
        // "books 12": the books in which it was made, and its key there.
        const [, books, key] = /^(.*) #?(\d+)$/.exec(str((JSON.parse(row.fields) as Fields).made_as)) ?? [];
        // For the table `sales`, both "books 12" and "books #12" give "books/sales.12". A record
        // without `made_as` matches nothing and gets no earlier name.
        if (key) name.run(this.shop, this.uidOf(row.id), `${books}/${table}.${key}`);
        // The version is in microseconds: the stamp's whole seconds, read as UTC, times a million,
        // plus its six decimals.
        put.run(this.shop, this.uidOf(row.id), table, versionOf(row.stamp), body && JSON.stringify(body));
        tally(this.store, this.shop, table, null, body);
        if (table === 'units' && !row.gone) this.addRates(row, put);
        if (table === 'products' && body?.image) this.movePicture(row.id, str(body.image));
        remove.run({ 1: row.id });
      }
    })();
    return true;
  }

  /** The name that a till gives the record, too, by the id that it knows. */
  private readonly uidOf = (id: unknown): string => `${this.prefix}-${num(id)}`;

  /**
   * Conversions stood inside the big unit and become entries of their own. If unit 5 lists base
   * unit 9, the uid is that of unit 5 followed by "/9", so a unit can have one for each base unit.
   */
  private addRates({ id, stamp, fields }: Earlier, put: { run(...values: unknown[]): unknown }): void {
    const { conversions } = JSON.parse(fields) as Fields;
    for (const one of listOf(conversions)) {
      const body = {
        big_unit_id: this.uidOf(id),
        small_unit_id: this.uidOf(one.base_unit),
        factor: num(one.operation_value),
      };
      put.run(
        this.shop,
        `${this.uidOf(id)}/${num(one.base_unit)}`,
        'unit_conversions',
        versionOf(stamp),
        JSON.stringify(body),
      );
    }
  }

  /**
   * The old table finds a picture by the item's id, the new one by shop and name. The name is the
   * one that the body has in `image`, so the two must stay alike. The bytes are rewritten as a
   * data URL.
   */
  private movePicture(item: number, name: string): void {
    const picture = this.store
      .prepare<[number], { type: string; bytes: Buffer }>('SELECT type, bytes FROM pictures WHERE item = ?')
      .get(item);
    if (!picture) return;
    const data = `data:${picture.type};base64,${picture.bytes.toString('base64')}`;
    this.store.prepare('INSERT OR IGNORE INTO item_pictures VALUES (?, ?, ?)').run(this.shop, name, data);
  }

  private bodyOf(table: RecordTable, row: Earlier): Body {
    const fields = JSON.parse(row.fields) as Fields;
    const body = this.columnsOf(table, fields, FORM[table].names);
    if (table === 'products') {
      // The old quantity goes in as the beginning stock.
      body.beginning = num(fields.quantity);
      // Barcodes were one text with a line for each; empty lines are dropped, so an item without
      // any gets no `product_barcodes` at all.
      const codes = str(fields.barcodes).split('\n').filter(Boolean);
      if (codes.length > 0) body.product_barcodes = codes.map((product_code) => ({ product_code }));
      body.image = str(fields.image_path) || null;
    }
    if (table === 'accounts') body.beginning = num(fields.opening);
    if (table === 'bank_go') {
      body.type = fields.type === undefined ? null : (fields.type as Body[string]);
      // The children of a bank entry are its legs. Only their account is a reference, so it alone
      // is turned into a uid.
      const legs = this.childrenOf(row).map((leg) => ({
        ...this.columnsOf('bank_go', JSON.parse(leg.fields) as Fields, { a_id: 'accounts' }),
        source: null,
      }));
      if (legs.length > 0) body.bank_go = legs;
    }
    const lines = LINES[table];
    if (lines) {
      const names = FORM[table].parts?.[lines]?.names;
      // Lines were kept inside the document as `items`, not as child rows. Where the form names no
      // references for them, no column is turned into a uid.
      body[lines] = listOf(fields.items).map((line) => this.columnsOf(lines, line, names));
    }
    if (table === 'sales' || table === 'purchases') {
      const payments = this.childrenOf(row);
      if (payments.length > 0) body.payments = payments.map((payment) => this.paymentOf(payment));
      if (table === 'purchases') body.beginning = row.tally;
    }
    const isPaid = table === 'expenses' || table === 'deposits' || table === 'payments';
    const leg = isPaid && this.legOf(table, row);
    if (leg) body.bank_go = [leg];
    // The shares of a deposit were written into its note. Once they are decoded, the note is
    // emptied, so that the same shares don't stand in the body twice.
    const shares = table === 'deposits' ? decodePurchaseAllocations(fields.note) : [];
    if (shares.length > 0) {
      body.note = null;
      body.shares = shares.map(({ id, amt }) => ({ bill: this.uidOf(id), amt }));
    }
    return body;
  }

  private paymentOf(payment: Earlier): Body {
    const fields = JSON.parse(payment.fields) as Fields;
    // A payment stands inside the body of its document, so the columns that pointed to the
    // document are left out.
    const { sale_id: _, purchase_id: __, ...body } = this.columnsOf('payments', fields, FORM.payments.names);
    const leg = this.legOf('payments', payment);
    return leg ? { ...body, bank_go: [leg] } : body;
  }

  private legOf(table: keyof typeof LEG_TYPE, { account, price, fields }: Earlier): Body | undefined {
    const { leg, created_by } = JSON.parse(fields) as Fields;
    // Without an account or a noted leg no money movement was recorded, and the body gets no
    // `bank_go`.
    if (account === null || !isPlainObject(leg)) return undefined;
    return {
      ...{ a_id: this.uidOf(account), price, type: LEG_TYPE[table], created_by: num(created_by) || null },
      ...{ timestamp: str(leg.timestamp) || null, notes: str(leg.notes) || null },
    };
  }

  private childrenOf({ id }: Earlier): Earlier[] {
    return this.store
      .prepare<[number], Earlier>('SELECT * FROM records WHERE parent = ? AND NOT gone ORDER BY id')
      .all(id);
  }

  private columnsOf(table: TableName, fields: Fields, names: Readonly<Record<string, RecordTable>> = {}): Body {
    const body: Body = {};
    // Copies only the columns that the table shares. One with its usual value is left out, so a
    // missing column means that value; lists and objects are left to the callers.
    for (const [column, usual] of sharedColumns(table)) {
      const value = fields[column];
      if (value === undefined || value === usual || (value !== null && typeof value === 'object')) continue;
      // Amounts of returns were kept below zero.
      const isSigned = SIGNED.has(column) && table !== 'adjustment_items' && typeof value === 'number';
      // A reference of 0 or null stays as it is, since a uid made from it would point to a record
      // 0. Other signed amounts lose their minus, -500 becoming 500, but adjustment lines keep
      // theirs.
      if (names[column]) body[column] = num(value) ? this.uidOf(value) : (value as Body[string]);
      else body[column] = isSigned ? Math.abs(value) : (value as Body[string]);
    }
    return body;
  }
}

const LINES: Partial<Record<RecordTable, 'sale_items' | 'purchase_items' | 'quote_items' | 'adjustment_items'>> = {
  sales: 'sale_items',
  purchases: 'purchase_items',
  quotes: 'quote_items',
  adjustments: 'adjustment_items',
};

/**
 * Anything but a list counts as an empty one, and members that aren't plain objects are skipped.
 */
const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isPlainObject) : []);

/** As a till reads the stamps that it was given: "2026-12-28 09:00:00.123456". */
const versionOf = (stamp: string): number =>
  Date.parse(`${stamp.slice(0, 19).replace(' ', 'T')}Z`) * 1000 + Number(stamp.slice(20, 26));
