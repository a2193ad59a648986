// The calls by which tills send and fetch a shop's books.
import { DELETED_TAVO_TYPE as TYPE } from '#shared/erp/write/deletions';
import { str } from '#shared/records/values';
import { isSameName } from '#shared/rules/sameName';
import type { CreateDifferences } from '#shared/sync/protocolExtensions';
import { codesInRecord, shareCode } from '#shared/sync/itemCodes';
import { Refusal, record, type CloudCall, type Endpoint } from '../endpoint';
import { ACCOUNTS, ENTRIES } from './accounts';
import { eachOf, listIn, outcomeOf } from './batches';
import { booksOf, latestOf, type Books, type Fields, type ListName, type Row } from './books';
import { PURCHASES, QUOTES, SALES } from './documents';
import { isStockHeld, stockDifference } from './itemCounts';
import { ADJUSTMENTS, ITEMS, withItemId } from './items';
import type { Kind } from './kind';
import { heldRecords, lossAfter } from './losses';
import { BRANDS, CATEGORIES, EXPENSE_CATEGORIES, PARTIES, UNITS } from './masterData';
import { listEndpoint, pageAnswer } from './pages';
import { DEPOSITS, EXPENSES, PAYMENTS } from './payments';
import { PICTURE_ENDPOINT } from './pictures';
import { headerOf, removeForGood, save, show } from './records';
import { lastSaleNumbers } from './saleNumbers';

/** Sent to `/api/sync/<path>-bulk`, in a list that has the name of the kind. */
const SENT: Record<string, Kind> = {
  companies: PARTIES,
  categories: CATEGORIES,
  units: UNITS,
  brands: BRANDS,
  products: ITEMS,
  adjustments: ADJUSTMENTS,
  accounts: ACCOUNTS,
  'bank-entries': ENTRIES,
  'expense-categories': EXPENSE_CATEGORIES,
  expenses: EXPENSES,
  deposits: DEPOSITS,
  payments: PAYMENTS,
  sales: SALES,
  purchases: PURCHASES,
};

/** Sent one by one to the path of their list, by tills without a host. Each answer has its own name for the id. */
const SENT_SINGLY: [kind: Kind, idKey: string][] = [
  [PARTIES, 'company_id'],
  [CATEGORIES, 'category_id'],
  [BRANDS, 'id'],
  [ACCOUNTS, 'account_id'],
  [UNITS, 'id'],
  [ITEMS, 'product_id'],
];

/** Lists of whole records. Unless it says otherwise, list and key have the name of the kind. */
const LISTED: { path: string; kind: Kind; key?: string; list?: ListName }[] = [
  { path: '/api/companies', kind: PARTIES, key: 'data' },
  { path: '/api/categories', kind: CATEGORIES },
  { path: '/api/units', kind: UNITS },
  { path: '/api/brands', kind: BRANDS },
  { path: '/api/products', kind: ITEMS },
  { path: '/api/accounts', kind: ACCOUNTS },
  { path: '/api/sync/bank-entries-changes', kind: ENTRIES, key: 'bank_entries' },
  { path: '/api/expense-categories', kind: EXPENSE_CATEGORIES },
  { path: '/api/expenses', kind: EXPENSES },
  { path: '/api/deposits', kind: DEPOSITS, key: 'data' },
  { path: '/api/payments', kind: DEPOSITS, key: 'data', list: 'payments-out' },
  { path: '/api/sync/payments-changes', kind: PAYMENTS },
];

/** Listed by their headers, and fetched whole by their ids. */
const DOCUMENTS = [SALES, PURCHASES, ADJUSTMENTS, QUOTES];

/** The feed names a kind by the first of its numbers. */
const DELETED: [type: number, kind: Kind][] = [
  [TYPE.sale, SALES],
  [TYPE.product, ITEMS],
  [TYPE.purchase, PURCHASES],
  [TYPE.payment, PAYMENTS],
  [TYPE.quote, QUOTES],
  [TYPE.party, PARTIES],
  [TYPE.deposit, DEPOSITS],
  [TYPE.expense, EXPENSES],
  [TYPE.expenseCategory, EXPENSE_CATEGORIES],
  [TYPE.bankAccount, ACCOUNTS],
  [TYPE.brand, BRANDS],
  [TYPE.moneyTxn, ENTRIES],
  [TYPE.loanTxn, ENTRIES],
  [TYPE.category, CATEGORIES],
];

/**
 * Every endpoint made here needs an account. `PICTURE_ENDPOINT` and those from `listEndpoint`
 * don't pass through this function.
 */
const endpoint = (method: Endpoint['method'], path: string, run: Endpoint['run']): Endpoint => ({
  method,
  path,
  needsAccount: true,
  run,
});

/**
 * The path comes from the key in `SENT`, but the list in the body is looked up by the name of the
 * kind. The two can differ, so renaming a kind changes what a till must send.
 */
export const BOOKS_ENDPOINTS: Endpoint[] = [
  ...Object.entries(SENT).map(([path, kind]) =>
    endpoint('POST', `/api/sync/${path}-bulk`, (call) => saveAll(booksOf(call), kind, call.body[kind.name])),
  ),
  ...SENT_SINGLY.map(([kind, idKey]) =>
    endpoint('POST', `/api/${kind.name}`, (call) => {
      const books = booksOf(call);
      // The id is set to null after the sent fields are spread, so whatever id a till sends along,
      // this path saves the record as a new one.
      const row = books.atOnce(() => save(books, kind, { ...call.body, id: null }));
      // The differences and the shared flag are lists of one, in the same shape as the answer of
      // the bulk call.
      return { success: true, [idKey]: row.id, differences: [differencesOf(row, call.body)], shared: [isShared(row)] };
    }),
  ),
  endpoint('POST', '/api/quotes', (call) => saveQuote(booksOf(call), { ...call.body, id: null })),
  endpoint('PUT', '/api/quotes/:id', (call) => saveQuote(booksOf(call), { ...call.body, id: call.params.id })),
  endpoint('POST', '/api/sync/deleted-tavo-bulk', (call) => removeAll(booksOf(call), call.body.deletes)),
  endpoint('POST', '/api/sync/product-deletes-bulk', (call) => {
    // Product deletions come under a field name of their own. Rewritten as typed deletions, they
    // take the same way as all the others.
    const asDeletion = (sent: unknown) => ({ type: TYPE.product, del_id: record(sent).product_id });
    return removeAll(booksOf(call), listIn(call.body.product_deletes).map(asDeletion));
  }),

  ...LISTED.map(({ path, kind, key = kind.name, list = kind.name }) =>
    listEndpoint({ path, key, list, show: (books, row) => show(books, kind, row) }),
  ),
  ...DOCUMENTS.flatMap((kind) => [
    listEndpoint({ path: `/api/${kind.name}`, key: kind.name, list: kind.name, show: (_books, row) => headerOf(row) }),
    endpoint('GET', `/api/sync/${kind.name}-detail`, (call) => detailsOf(call, kind)),
  ]),
  listEndpoint({ path: '/api/sync/deleted-tavo', key: 'deletes', list: 'deletions', show: showDeletion }),
  endpoint('GET', '/api/sync/sale-numbers', (call) => {
    const books = booksOf(call);
    // `heard` is what the till says it has heard so far; when it is absent, an empty text is
    // passed on.
    const lost = lossAfter(books, str(call.query.get('heard')));
    // Only the presence of `sends` counts, not its value. Without it no stamp is drawn, and the
    // answer has none.
    const stamp = call.query.has('sends') ? books.nextStamp() : undefined;
    return { success: true, last: lastSaleNumbers(books), lost, stamp };
  }),
  endpoint('GET', '/api/sync/held-records', (call) => {
    const kind = str(call.query.get('kind'));
    // Only the owner's tills send staff and roles.
    if (call.staffId !== undefined && (kind === 'users' || kind === 'roles')) return { success: true, records: null };
    return { success: true, records: heldRecords(booksOf(call), kind, call.query) };
  }),
  // No till sends records of these kinds, so the lists are empty.
  endpoint('GET', '/api/tax-rates', () => pageAnswer('tax_rates', [])),
  endpoint('GET', '/api/transfers', () => pageAnswer('transfers', [])),
  PICTURE_ENDPOINT,
];

/**
 * The lists built from `results` run parallel to the sent one, and a till matches them by place.
 * If the second of three records has no row, `inserted_ids` is like [5, null, 7]. Leaving out such
 * a record instead would shift the ids of those after it. Which further lists are added depends on
 * the kind: renamed numbers where the unique field is a number, differences where the kind has a
 * twin.
 */
function saveAll(books: Books, kind: Kind, sent: unknown) {
  const list = listIn(sent).map(record);
  // Items go through `withItemId` before they are saved; other kinds are saved as they were sent.
  const batch = eachOf(books, list, (one) => save(books, kind, kind === ITEMS ? withItemId(books, one) : one));
  // A sale saves its payments along with itself, so their ids are read back from its child rows. A
  // sale without a row gets an empty list, which keeps the places right.
  const paymentIds = (sale: Row | null) => (sale ? books.childrenOf(sale).map(({ id }) => id) : []);
  return {
    ...outcomeOf(batch),
    inserted_ids: batch.results.map((row) => row?.id ?? null),
    failed_chunks: batch.failed,
    ...(kind.unique?.as === 'number' && {
      renamed_reference_nos: batch.results.map((row, place) => newReference(row, list[place])),
    }),
    ...(kind.twin && {
      differences: batch.results.map((row, place) => differencesOf(row, list[place])),
      shared: batch.results.map(isShared),
    }),
    ...(kind === ITEMS && { stock_held: batch.results.map((row, place) => isStockHeld(row, list[place])) }),
    ...(kind === SALES && { payment_ids: batch.results.map(paymentIds) }),
  };
}

/**
 * Serves both creating and changing: the caller sets the id to null or to the one in the path.
 * Unlike in the bulk calls, a failure here isn't gathered into a list but goes up to the caller.
 */
function saveQuote(books: Books, sent: Fields) {
  const quote = books.atOnce(() => save(books, QUOTES, sent));
  return { success: true, quote_id: quote.id, renamed_reference_nos: [newReference(quote, sent)] };
}

/** The new number of a document that had to be renamed; null when it kept the one that was sent. */
const newReference = (row: Row | null, sent: Fields | undefined): string | null =>
  row && row.name !== sent?.reference_no ? row.name : null;

/**
 * The flag is the number 1; `true` or a missing field counts as not shared.
 */
const isShared = (row: Row | null): boolean => row?.fields.shared === 1;

/** What a repeated create is compared by. The rest may have been edited since the first one. */
const NAMED = ['name', 'code'];

/**
 * Compared when the row was made by another create than the one now sent. Fields that aren't
 * listed here are never reported as differing, except the stock, which is worked out apart.
 */
const COMPARED = [
  ...[...NAMED, 'price', 'cost', 'mrp', 'mrp_disc_percent', 'wholesale_price', 'min_wholesale_qty'],
  ...['pack_quantity', 'pack_sale_price', 'pack_cost', 'box_barcode'],
];

/** What is held otherwise than a till had it when it sent the record as a new one. */
function differencesOf(row: Row | null, sent: Fields = {}): CreateDifferences | null {
  // Only creates are compared. A record with an id is an edit, and one with `known_at` is left out
  // as well, so both answer null.
  if (!row || sent.id || sent.known_at !== undefined) return null;
  // The same `client_uid` means that the row came from this very create, sent once more. A price
  // changed since then is no difference to report, so only name and code count.
  const compared = row.client_uid === sent.client_uid ? NAMED : COMPARED;
  const isHeld = (field: string): boolean =>
    isSameName(row.fields[field], sent[field]) ||
    // The code of a joined item stays as one more barcode.
    (field === 'code' && shareCode({ itemCode: str(sent.code) }, codesInRecord(row.fields)));
  // Empty and 0 values in the sent record are passed over. If a till sends a price of 120 and the
  // row has 100, the answer has `price: { sent: 120, held: 100 }`.
  const differing = compared.filter((field) => sent[field] && !isHeld(field));
  // Only products have a stock to compare. It can be the sole difference, which is why it is
  // checked beside the fields before null is answered.
  const stock = row.kind === 'products' ? stockDifference(row, sent) : undefined;
  if (differing.length === 0 && !stock) return null;
  const told = differing.map((field) => [field, { sent: sent[field], held: row.fields[field] }]);
  return { ...Object.fromEntries(told), ...(stock && { stock }) };
}

function removeAll(books: Books, sent: unknown) {
  const batch = eachOf(books, listIn(sent).map(record), ({ type, del_id }) => {
    // The type is compared strictly, so a number sent as text finds no kind. Several numbers may
    // lead to one kind, as those of money and loan entries do.
    const [, kind] = DELETED.find(([number]) => number === type) ?? [];
    // The sent id passes through `issued` first, and its result is what gets removed.
    if (kind) removeForGood(books, kind, books.issued(kind.name, del_id));
    else if (type !== TYPE.unitConversion) throw new Refusal(422, 'There is no such kind of record.');
  });
  return { ...outcomeOf(batch), failed_chunks: batch.failed };
}

function showDeletion(books: Books, row: Row): Fields {
  // Takes the first number listed for the kind, so an entry deleted as a loan is listed with the
  // number for money entries. Reordering `DELETED` would change what the tills are told.
  const [type] = DELETED.find(([, kind]) => kind.name === row.kind) ?? [];
  // `replaced_by` names the row that now stands for the deleted one, or null if `latestOf` finds
  // none.
  return { ...headerOf(row), type, del_id: row.id, replaced_by: latestOf(books, row)?.id ?? null };
}

function detailsOf(call: CloudCall, kind: Kind) {
  const books = booksOf(call);
  // The ids come as one text, like "4,9". An id without a live row is dropped by `flatMap`, so the
  // answer can be shorter than the question, and a till must match the rows by id, not by place.
  const rows = listIn(call.query.get('ids')?.split(',') ?? []).flatMap((id) => books.live(kind.name, id) ?? []);
  return { success: true, data: rows.map((row) => show(books, kind, row)) };
}
