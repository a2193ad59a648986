// The plain calls of builds without a host: lists of rows under ids, with the stock and balances that follow.
import { randomUUID } from 'node:crypto';
import { A_TYPE_LOAN } from '#shared/erp/codes';
import { BOOK_COLUMNS } from '#shared/erp/read/columns';
import { PURCHASE_PRICES } from '#shared/erp/read/reading';
import { closedTo } from '#shared/erp/readNeeds';
import { needToEdit } from '#shared/erp/writeNeeds';
import { EnteredByHand, IMPORTS, TOO_MUCH } from '#shared/permissions/enteredByHand';
import { isMet, type Need } from '#shared/permissions/needs';
import { num, str } from '#shared/records/values';
import { LARGEST_NUMBER, tooLarge } from '#shared/rules/amounts';
import { asScanned, codeIsTaken, codeKey, codesOfItem } from '#shared/rules/itemCodes';
import { isSameName } from '#shared/rules/sameName';
import { codesInBody } from '#shared/sync/books/codes';
import { FORM, columnsOf, sharedColumns, type RecordTable } from '#shared/sync/books/forms';
import { rowsIn, type Body } from '#shared/sync/books/pack';
import { keyOf } from '#shared/sync/sharing';
import { Refusal, pageAnswer, type CloudCall, type Endpoint } from '../endpoint';
import type { CloudStore } from '../store';
import { rightsOfCaller } from '../staff/logins';
import { movesOf } from './moves';

export const MASTER_DATA_SCHEMA = `
  CREATE TABLE IF NOT EXISTS ids (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    shop INTEGER NOT NULL,
    uid TEXT NOT NULL,
    UNIQUE (shop, uid)
  );
  -- What all other records add to an item's stock or an account's money.
  CREATE TABLE IF NOT EXISTS tallies (
    shop INTEGER NOT NULL,
    uid TEXT NOT NULL,
    sum REAL NOT NULL,
    PRIMARY KEY (shop, uid)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS entries_item_code ON entries (shop, json_extract(body, '$.code')) WHERE kind = 'products';
`;

interface List {
  /** Under which an answer has the rows. */
  rows: string;
  /** Under which it has the id of a new one. */
  newId: string;
  /** Who may add one. */
  add: Need;
  /** Who may also change it, where tills tell the two apart. */
  edit?: Need | undefined;
}

const ADD_ITEMS: Need = ['items.add', 'utilities.edit'];

const LISTS: Partial<Record<RecordTable, List>> = {
  companies: {
    rows: 'data',
    newId: 'company_id',
    add: ['parties.add', 'utilities.edit'],
    edit: needToEdit('createParty'),
  },
  categories: { rows: 'categories', newId: 'category_id', add: ADD_ITEMS },
  brands: { rows: 'brands', newId: 'id', add: ADD_ITEMS },
  accounts: { rows: 'accounts', newId: 'account_id', add: ['cashbank.add'], edit: needToEdit('createBankAccount') },
  units: { rows: 'units', newId: 'id', add: ADD_ITEMS },
  products: { rows: 'products', newId: 'product_id', add: ADD_ITEMS, edit: needToEdit('createItem') },
};

/** What those get of an item who may not know its cost. Other columns tell that too, such as the latest bill's. */
const SOLD_BY: readonly string[] = BOOK_COLUMNS.products.filter((column) => !['cost', 'pack_cost'].includes(column));

const PAGE = 100;

/** In letters. Every window of every till gets it. */
const LONGEST_ROW = 100_000;

export const MASTER_DATA_ENDPOINTS = (Object.keys(LISTS) as RecordTable[]).flatMap((table): Endpoint[] => [
  // A sync asks for all lists, whoever is signed in, and one that is refused would end it. So a closed one is empty.
  { method: 'GET', path: `/api/${table}`, needs: 'signedIn', run: (call) => list(call, table) },
  { method: 'POST', path: `/api/${table}`, needs: LISTS[table]?.add ?? 'owner', run: (call) => create(call, table) },
]);

/** Moves what follows from a record when another version takes its place. */
export function tally(
  store: CloudStore,
  shop: number,
  table: RecordTable,
  before: Body | null,
  after: Body | null,
): void {
  const add = store.prepare(
    'INSERT INTO tallies VALUES (?, ?, ?) ON CONFLICT (shop, uid) DO UPDATE SET sum = sum + excluded.sum',
  );
  for (const [body, sign] of [
    [before, -1],
    [after, 1],
  ] as const)
    for (const [uid, amount] of body ? movesOf(table, body) : []) add.run(shop, uid, sign * amount);
}

function list(call: CloudCall, table: RecordTable): unknown {
  const { store, shop, query } = call;
  const closed = closedTo(rightsOfCaller(call));
  const hidesMoney = table === 'accounts' && closed.has('bank_go');
  const open = `FROM entries WHERE shop = ? AND kind = ? AND body IS NOT NULL ${
    hidesMoney ? `AND json_extract(body, '$.a_type') IS NOT '${A_TYPE_LOAN}'` : ''
  }`;
  const count = closed.has(table)
    ? 0
    : num(store.prepare<[number, string]>(`SELECT count(*) ${open}`).pluck().get(shop, table));
  const asked = (name: string, usual: number): number => Math.max(1, Math.trunc(num(query.get(name)) || usual));
  const size = query.has('page') || query.has('limit') ? Math.min(500, asked('limit', PAGE)) : count;
  const rows = store
    .prepare<[number, string, number, number], { uid: string; body: string }>(
      `SELECT uid, body ${open} ORDER BY uid LIMIT ? OFFSET ?`,
    )
    .all(shop, table, Math.min(size, count), Math.min(count, (asked('page', 1) - 1) * size))
    .map(({ uid, body }) => shown(store, shop, table, uid, JSON.parse(body) as Body));
  // A bill names its bank and no more. What lies there follows from the entries, and a row that doesn't say it changes no
  // till's balance.
  if (hidesMoney) for (const row of rows) delete row.a_balance;
  if (table === 'accounts' && closed.has('payments')) for (const row of rows) delete row.a_account;
  if (table === 'companies' && closed.has('deposits')) for (const row of rows) delete row.opening_balance;
  if (table === 'products' && closed.has(PURCHASE_PRICES))
    for (const row of rows)
      for (const [column] of sharedColumns(table)) if (!SOLD_BY.includes(column)) delete row[column];
  return pageAnswer(LISTS[table]?.rows ?? table, rows, Math.max(1, Math.ceil(count / (size || 1))));
}

function shown(store: CloudStore, shop: number, table: RecordTable, uid: string, body: Body): Record<string, unknown> {
  const { names = {} } = FORM[table];
  const row: Record<string, unknown> = { [keyOf(table)]: idOf(store, shop, uid) };
  for (const [column, usual] of sharedColumns(table)) {
    const value = body[column] === undefined ? usual : body[column];
    row[column] = names[column] && typeof value === 'string' ? idOf(store, shop, value) : value;
  }
  const moved = store
    .prepare<[number, string], number>('SELECT sum FROM tallies WHERE shop = ? AND uid = ?')
    .pluck()
    .get(shop, uid);
  const figure = num(body.beginning) + num(moved);
  if (table === 'accounts') row.a_balance = figure;
  if (table !== 'products') return row;
  return { ...row, barcodes: rowsIn(body.product_barcodes).map(({ product_code }) => product_code), quantity: figure };
}

const entered = new WeakMap<CloudStore, Map<number, EnteredByHand>>();

function enteredIn({ store, shop, uptime }: CloudCall): EnteredByHand {
  const shops = entered.get(store) ?? new Map<number, EnteredByHand>();
  const inShop = shops.get(shop) ?? new EnteredByHand(uptime);
  entered.set(store, shops.set(shop, inShop));
  return inShop;
}

/** A thing that the shop has already isn't made twice. Who may make which is as at a till. */
function create(call: CloudCall, table: RecordTable): unknown {
  const { store, shop, body: sent } = call;
  const rights = rightsOfCaller(call);
  const { length } = JSON.stringify(sent);
  if (length > LONGEST_ROW) throw new Refusal(422, 'That is too long. Shorten it, then save.');
  if (!isMet(IMPORTS, rights) && !enteredIn(call).allows(length, call.uptime)) throw new Refusal(413, TOO_MUCH);
  const { names: links = {} } = FORM[table];
  const types = new Map(columnsOf(table));
  const body: Body = {};
  for (const [column, usual] of sharedColumns(table)) {
    const value = sent[column];
    // No till could store a row whose columns hold something else.
    if (value === usual || (typeof value !== 'string' && typeof value !== 'number')) continue;
    const isText = types.get(column)?.startsWith('TEXT');
    if (typeof value === 'number' || !isText) assertNotTooLarge(value);
    const named = links[column];
    const held = named ? nameOf(store, shop, named, num(value)) : isText ? str(value) : value;
    if (held !== undefined) body[column] = held;
  }
  // A unit may have just its short name.
  const names = [body.name, body.a_title, body.a_name, table === 'units' && body.code];
  if (!names.some((name) => typeof name === 'string' && name.trim())) throw new Refusal(422, 'A name is required.');
  const scanned = (code: unknown): string => asScanned(str(code));
  if (table === 'products') {
    // No two items of a till have the same.
    if (!scanned(body.code)) throw new Refusal(422, 'An item needs a code.');
    Object.assign(body, { code: scanned(body.code), box_barcode: scanned(body.box_barcode) || null });
    // It comes with its stock of this moment.
    body.created_at = new Date().toISOString();
  }
  const codes = (Array.isArray(sent.barcodes) ? sent.barcodes : [])
    .map((code: unknown) => ({ product_code: scanned(code) }))
    .filter(({ product_code }) => product_code);
  if (codes.length > 0) body.product_barcodes = codes;
  const beginning = table === 'accounts' ? sent.a_balance : sent.quantity;
  assertNotTooLarge(beginning);
  body.beginning = num(beginning);
  const { edit } = LISTS[table] ?? {};
  delete body.only_added;
  if (edit && !isMet(edit, rights)) {
    if (num(body.opening_balance) || (table === 'accounts' && body.beginning < 0))
      throw new Refusal(403, "Your role can only add this without a balance. Let the shop's owner enter it.");
    body.only_added = 1;
  }
  let uid = alreadyStored(store, shop, table, body);
  if (!uid) {
    if (table === 'products') assertCodesFree(store, shop, body);
    // The caller has no part in the name: tills number a record as its name ends, and the next ones after it.
    uid = randomUUID();
    const put = 'INSERT INTO entries (shop, uid, kind, version, body) VALUES (?, ?, ?, ?, ?)';
    store.prepare(put).run(shop, uid, table, Date.now() * 1000, JSON.stringify(body));
  }
  return { success: true, [LISTS[table]?.newId ?? 'id']: idOf(store, shop, uid) };
}

/** Every till adds it to others, and reads the number that a text begins with. */
function assertNotTooLarge(value: unknown): void {
  if (Math.abs(parseFloat(str(value))) > LARGEST_NUMBER) throw new Refusal(422, tooLarge('amount'));
}

/** At the tills, the other item would lose the codes that this one has. */
function assertCodesFree(store: CloudStore, shop: number, body: Body): void {
  const holders = store
    .prepare<[number, string], string>(
      "SELECT body FROM entries WHERE shop = ? AND kind = 'products' AND body IS NOT NULL AND instr(lower(body), lower(?))",
    )
    .pluck();
  for (const code of codesOfItem(codesInBody(body)))
    // SQLite knows the letter case of A to Z only.
    for (const text of new Set([code, code.toLowerCase(), code.toUpperCase()]))
      for (const found of holders.iterate(shop, JSON.stringify(text))) {
        const holder = JSON.parse(found) as Body;
        if (codesOfItem(codesInBody(holder)).some((one) => codeKey(one) === codeKey(code)))
          throw new Refusal(422, codeIsTaken(code, str(holder.name)));
      }
}

/** The name of a thing that is called and coded alike. Two people may share theirs, and no two brands a name. */
function alreadyStored(store: CloudStore, shop: number, table: RecordTable, body: Body): string | undefined {
  if (table === 'companies' || table === 'accounts') return undefined;
  const isCodedAlike = table === 'brands' ? '' : "AND json_extract(body, '$.code') IS @code";
  // The table's name stands in the text, as the index of the items' codes holds for no other.
  return store
    .prepare<[{ shop: number; code: Body[string] }], { uid: string; name: unknown }>(
      `SELECT uid, json_extract(body, '$.name') AS name FROM entries
       WHERE shop = @shop AND kind = '${table}' ${isCodedAlike} AND body IS NOT NULL ORDER BY place`,
    )
    .all({ shop, code: body.code ?? null })
    .find(({ name }) => isSameName(name, body.name))?.uid;
}

function idOf(store: CloudStore, shop: number, uid: string): number {
  store.prepare('INSERT OR IGNORE INTO ids (shop, uid) VALUES (?, ?)').run(shop, uid);
  return (
    store.prepare<[number, string], number>('SELECT id FROM ids WHERE shop = ? AND uid = ?').pluck().get(shop, uid) ?? 0
  );
}

const nameOf = (store: CloudStore, shop: number, table: RecordTable, id: number): string | undefined =>
  store
    .prepare<[number, number, string], string>(
      'SELECT uid FROM ids JOIN entries USING (shop, uid) WHERE shop = ? AND id = ? AND kind = ? AND body IS NOT NULL',
    )
    .pluck()
    .get(shop, id, table);
