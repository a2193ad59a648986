/*
 * Gives pull tests a shop whose records are already linked to cloud ids, and a cloud made of
 * prepared answers. A test fills `answers`, directly or through the helpers, then pulls, and reads
 * the books or what the run has noted. The record builders at the end use the same cloud ids, so
 * what they build refers to rows that the shop has.
 */
import { messageOf } from '#basics/errors';
import { ApiError } from '../../apiError';
import type { ErpExecutor } from '../../db/executor';
import { hydrateAll } from '../../erp/read/testSnapshot';
import { BANK, BOX, CUSTOMER, PIECE, RENT, SOAP, SUPPLIER, openTestShop } from '../../erp/write/testShop';
import { CycleEnded, type SyncRun } from '../run';
import { SYNCED } from '../sharing';
import { runFeed, runPull } from '.';

/** The cloud's ids of the test shop's records. */
export const CLOUD = { piece: 1, box: 2, soap: 11, customer: 21, supplier: 22, bank: 31, rent: 41 };

type Fields = Record<string, unknown>;
/**
 * A function can answer by the query. A plain object is the same answer whatever is asked.
 */
type Answer = Fields | ((query: URLSearchParams) => Fields);

/** The test shop, in step with a cloud that answers what a test has put into `answers`, and 404 to all else. */
export function openPullingShop() {
  const shop = openTestShop();
  // Each row gets the marks that a pulled one has: a cloud id, sync 1, and its own time of change
  // as the synced one.
  for (const [table, key, localId, remoteId] of [
    ['units', 'id', PIECE, CLOUD.piece],
    ['units', 'id', BOX, CLOUD.box],
    ['products', 'id', SOAP, CLOUD.soap],
    ['companies', 'id', CUSTOMER, CLOUD.customer],
    ['companies', 'id', SUPPLIER, CLOUD.supplier],
    ['accounts', 'a_id', BANK, CLOUD.bank],
    ['expense_categories', 'id', RENT, CLOUD.rent],
  ] as const) {
    shop.db.exec(
      `UPDATE ${table} SET sync = 1, remote_id = ${remoteId}, synced_last_updated = ${SYNCED[table].changedAt} WHERE ${key} = ${localId}`,
    );
  }
  // Read at each request, so a test may add or replace answers between two pulls.
  const answers: Record<string, Answer> = {};
  const watched = watchedRun(shop.exec, async (address) => {
    const [path = '', query] = address.split('?');
    const answer = answers[path];
    if (!answer) throw new ApiError('Not found', 404);
    return typeof answer === 'function' ? answer(new URLSearchParams(query)) : answer;
  });
  const { run } = watched;
  return {
    ...shop,
    ...watched,
    answers,
    pull: () => runPull(run),
    books: () => hydrateAll(shop.exec),
    /** Lists these documents, and answers their details. */
    serve(list: 'sales' | 'purchases' | 'quotes' | 'adjustments' | 'transfers', ...documents: Fields[]) {
      // The list tells only ids and times. The rest of a document has to be fetched by its id.
      // Another call for the same list replaces the documents.
      answers[`/api/${list}`] = { [list]: documents.map(({ id, updated_at, date }) => ({ id, updated_at, date })) };
      // Ids are compared whole: `ids=12,13` doesn't bring document 1. Without ids the data is
      // empty.
      answers[`/api/sync/${list}-detail`] = (query) => ({
        data: documents.filter(({ id }) => query.get('ids')?.split(',').includes(String(id))),
      });
    },
    feed(...deletes: [type: number, remoteId: number][]) {
      // The entries are numbered from 1 in each call, and replace those of the call before.
      answers['/api/sync/deleted-tavo'] = {
        deletes: deletes.map(([type, del_id], i) => ({ id: i + 1, type, del_id })),
      };
      return runFeed(run);
    },
    /** As after a push that gave the newest row of a table this id. */
    sent(table: 'sales' | 'purchases' | 'deposits' | 'expenses' | 'payments' | 'bank_go' | 'quotes', remoteId: number) {
      // Not every table has a column for the time of change.
      const { changedAt } = SYNCED[table];
      // The newest row is the one with the highest key. All payments are marked as sent too,
      // whichever table is named, but get no cloud id by that.
      shop.db.exec(`
        UPDATE ${table} SET sync = 1, remote_id = ${remoteId}${changedAt ? `, synced_last_updated = ${changedAt}` : ''}
          WHERE id = (SELECT max(id) FROM ${table});
        UPDATE payments SET sync = 1, synced_last_updated = last_updated`);
    },
  };
}

/** A run that notes its requests, failures, log and writes. */
function watchedRun(exec: ErpExecutor, request: SyncRun['request']) {
  const requests: string[] = [];
  const failures: string[] = [];
  const cursors = new Map<string, string | null>();
  const writes = { count: 0 };
  const lines: string[] = [];
  const write = (line: string) => void lines.push(line);
  const run: SyncRun = {
    request(address, options) {
      // Noted before the request is made, so one that fails is listed as well.
      requests.push(address);
      return request(address, options);
    },
    // Runs the work at once, without waiting for others. What it writes is counted by transaction:
    // three statements in one count as 1.
    inTurn: (work) =>
      work({
        query: exec.query,
        writeTx(statements) {
          writes.count += 1;
          return exec.writeTx(statements);
        },
      }),
    isOwnService: false,
    deviceId: 'till 1',
    baseUrl: 'https://cloud.test',
    getSeries: () => undefined,
    setSeries: async () => undefined,
    hasImage: async () => false,
    keepImage: async () => undefined,
    readImage: async () => null,
    readPassword: async () => null,
    getCursor: (entity) => cursors.get(entity) ?? null,
    async setCursor(entity, value) {
      // Storing a cursor counts as a write, even if its value stays the same.
      writes.count += 1;
      cursors.set(entity, value);
    },
    log: { info: write, warn: write, error: write },
    unlisted: new Set(),
    failed(step, error, line) {
      // The end of the cycle must reach the caller. Any other error is noted, and the run goes on.
      if (error instanceof CycleEnded) throw error;
      if (line) write(line);
      failures.push(`${step}: ${messageOf(error)}`);
    },
  };
  return { run, requests, failures, lines, cursors, writes };
}

/**
 * `at(7)` is "2025-03-10 10:07:00". The fixed width makes text order the order of time. The
 * builders pass their id as the minute, so an id above 59 needs a time of its own.
 */
export const at = (minute: number): string => `2025-03-10 10:${String(minute).padStart(2, '0')}:00`;

const LINE = { product_id: CLOUD.soap, product_code: 'soap', product_name: 'Soap', product_unit_id: CLOUD.piece };
const AMOUNTS = { date: '2025-03-10', total: 1000, grand_total: 1000 };
/**
 * Five at 200 make the 1000 that AMOUNTS has as the total.
 */
const FIVE = { quantity: 5, unit_quantity: 5, subtotal: 1000 };

/**
 * Nothing is worked out anew: with another quantity, the subtotal stays 1000 unless it is given
 * too.
 */
export const saleLine = (fields: Fields = {}) => ({ ...LINE, ...FIVE, net_unit_price: 200, ...fields });

/** Five soaps on credit, unless told otherwise. It serves as a quotation too. */
export const cloudSale = (id: number, fields: Fields = {}) => ({
  id,
  updated_at: at(id),
  reference_no: `INV-${id}`,
  customer_id: CLOUD.customer,
  customer: 'Asif',
  biller_id: 1,
  biller: '',
  ...AMOUNTS,
  sale_status: 'completed',
  paymentmethod: 'credit',
  items: [saleLine()],
  payments: [],
  ...fields,
});

/**
 * The counterpart of `cloudSale` for the supplier, with the same goods and total, and nothing
 * paid.
 */
export const cloudBill = (id: number, fields: Fields = {}) => ({
  id,
  updated_at: at(id),
  reference_no: `BILL-${id}`,
  supplier_id: CLOUD.supplier,
  supplier: 'Bilal',
  warehouse_id: 1,
  ...AMOUNTS,
  paid: 0,
  status: 'received',
  items: [{ ...LINE, ...FIVE, net_unit_cost: 200, warehouse_id: 1, date: '2025-03-10', status: 'received' }],
  payments: [],
  ...fields,
});

/**
 * Pays the whole 1000 of a default sale or bill. It names no document, so it goes into the
 * `payments` of one.
 */
export const cloudPayment = (id: number, fields: Fields = {}) => ({
  id,
  date: '2025-03-10',
  reference_no: 'P',
  paid_by: 'bank',
  amount: 1000,
  created_by: 1,
  type: 'in',
  ...fields,
});

export const cloudDeposit = (id: number, fields: Fields = {}) => ({
  id,
  date: '2025-03-10 00:00:00',
  company_id: CLOUD.supplier,
  amount: 400,
  paid_by: 'bank',
  created_by: 1,
  updated_by: 1,
  type: 1,
  ...fields,
});

/**
 * Has the id of the soap that the shop already holds, so pulling it meets a stored row.
 */
export const cloudSoap = (fields: Fields = {}) => ({
  id: CLOUD.soap,
  updated_at: at(1),
  code: 'soap',
  name: 'Soap',
  price: 10,
  unit: CLOUD.piece,
  ...fields,
});

/**
 * The time of change is in `last_updated` here, not in `updated_at` as with the documents.
 */
export const cloudParty = (id: number, fields: Fields = {}) => ({
  id,
  last_updated: at(id),
  group_name: 'Combined',
  name: `Party ${id}`,
  company: '',
  ...fields,
});
