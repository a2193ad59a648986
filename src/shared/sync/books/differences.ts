// What one till had otherwise than another, told until somebody has read it.
import { addTo } from '#basics/sum';
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import { DEFAULT_WAREHOUSE_ID } from '../../erp/codes';
import { firstDayOf } from '../../erp/write/parties';
import { madeFrom } from '../../erp/write/documentRows';
import { parseChequeStatus } from '../../erp/notes';
import { PARTY_FIELDS, PARTY_FIELD_NAMES } from '../../records/parties';
import { num, str } from '../../records/values';
import { withoutDust } from '../../rules/amounts';
import { dbDateToDisplay, formatDMY, todayStr } from '../../rules/dates';
import type { RecordTable } from './forms';
import { heldFirst, isOwn, lastOfBoth, saidIn, withOutcome, type Joined } from './merge';
import {
  IS_DUE,
  MOST_UNASKED,
  bodyHere,
  copiedAt,
  knownAs,
  rowsIn,
  type Body,
  type Known,
  type SharedRecord,
} from './pack';

const BEFORE = 'sync.before.';

/** What a shopkeeper reads of each figure, and where it stands. The stock is the last, as it isn't always told. */
const FIGURES = {
  'sale price': 'price',
  'purchase price': 'cost',
  MRP: 'mrp',
  'discount on the MRP, in percent,': 'mrp_disc_percent',
  'wholesale price': 'wholesale_price',
  'smallest wholesale quantity': 'min_wholesale_qty',
  'pack size': 'pack_quantity',
  'sale price of a box': 'pack_sale_price',
  'purchase price of a box': 'pack_cost',
  'expiry date': 'expiry_date',
  'manufacturing date': 'mfg_date',
  'model number': 'model_number',
  'PCT code': 'pct_code',
  size: 'size',
  description: 'product_details',
  kind: 'type',
  stock: `(SELECT round(quantity, 6) FROM warehouses_products WHERE product_id = products.id AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID})`,
};
const shown = (field: string, value: unknown): string => {
  const text = field.endsWith(' date') ? dbDateToDisplay(value) : str(value);
  return /^[-\d./]*$/.test(text) ? text || 'not set' : called(text);
};

/** Somebody may have typed a sentence as a name, which isn't TAVO's own. */
const called = (name: unknown): string => `“${str(name).slice(0, LONGEST_NAME)}”`;
const LONGEST_NAME = 60;

/** What somebody types of a record that others name. Lists such as categories only have a name. */
export const TYPED: Partial<Record<RecordTable, Readonly<Record<string, string>>>> = {
  products: { name: 'name', ...FIGURES, stock: 'beginning' },
  companies: Object.fromEntries(
    PARTY_FIELD_NAMES.map((field) => [PARTY_FIELDS[field].label, PARTY_FIELDS[field].column]),
  ),
  accounts: { name: 'a_title', 'account number': 'a_account', 'opening balance': 'beginning' },
};
const CODES = `(SELECT json_group_array(lower(held)) FROM (SELECT code AS held UNION ALL SELECT box_barcode
  UNION ALL SELECT product_code FROM product_barcodes WHERE product_id = products.id) WHERE held <> '')`;
const AS_JSON = `json_array(json_array(${Object.values(FIGURES).join(', ')}), json(${CODES}))`;

/** Keeps an item as it is before it changes unasked. Its stock is told only where another till's count holds. */
export const noteBefore = (item: number, { isRecounted = false } = {}): SqlStatement => ({
  sql: `INSERT OR IGNORE INTO app_kv (key, value)
    SELECT '${BEFORE}' || id, ${isRecounted ? AS_JSON : `json_remove(${AS_JSON}, '$[0][#-1]')`} FROM products WHERE id = ?`,
  params: [item],
});

/** Whether an item has left its code to another one since then, and got one that nobody has given it. */
export const hasMadeUpCode = (exec: ErpExecutor, item: number): Promise<boolean> =>
  isAny(
    exec,
    `products JOIN app_kv ON key = '${BEFORE}' || id
      WHERE id = ? AND lower(code) NOT IN (SELECT had.value FROM json_each(app_kv.value, '$[1]') AS had)`,
    [item],
  );

/** Runs when all has been taken in. */
export async function tellDifferences(exec: ErpExecutor): Promise<void> {
  const changed = await exec.query<{ name: string; before: string; now: string }>(
    `SELECT name, app_kv.value AS before, ${AS_JSON} AS now FROM app_kv
      CROSS JOIN products ON products.id = CAST(substr(app_kv.key, ${BEFORE.length + 1}) AS INTEGER)
      WHERE app_kv.key > '${BEFORE}' AND app_kv.key < '${BEFORE}:'`,
  );
  if (changed.length === 0) return;
  const lines = changed.flatMap(({ name, before, now }) => {
    const [was, hadCodes] = JSON.parse(before) as [unknown[], string[]];
    const [is, hasCodes] = JSON.parse(now) as [unknown[], string[]];
    const told = [
      ...Object.keys(FIGURES).flatMap((figure, at) =>
        at in was && (was[at] || '') !== (is[at] || '')
          ? `its ${figure} is now ${shown(figure, is[at])}, and was ${shown(figure, was[at])} on one till`
          : [],
      ),
      ...hadCodes.flatMap((code) =>
        hasCodes.includes(code) ? [] : `the code ${code} stands for another item, which had it first`,
      ),
    ];
    return told.length > 0 ? `${called(name)}: ${told.join('; ')}` : [];
  });
  await exec.writeTx([
    { sql: `DELETE FROM app_kv WHERE key > '${BEFORE}' AND key < '${BEFORE}:'` },
    ...lines.map(tell),
  ]);
}

/** Whoever reads it may be at a till that had no part in it, such as the owner at home. */
const tell = (line: string): SqlStatement => ({
  sql: 'INSERT INTO differences (line) SELECT ? WHERE NOT EXISTS (SELECT 1 FROM differences WHERE line = ?)',
  params: [line, line],
});

/** Whether two people have changed a record, or one has, while a backup on another till put it back. */
const changedTwice = ({ restored, version, gone }: Known, { body }: SharedRecord): string =>
  (restored === version && !gone) || body?.restored
    ? 'was changed on one till, and put back by a backup on another'
    : 'was changed on two tills';

/** Where two tills have changed the same field of a record since `base`, only one change holds. */
export async function noteSetTwice(
  exec: ErpExecutor,
  known: Known,
  { base, own, body: held }: Joined,
  theirs: SharedRecord,
): Promise<void> {
  const edits = [own, theirs.body ?? {}];
  const lines = Object.entries(TYPED[known.record_table] ?? { name: 'name' }).flatMap(([field, column]) => {
    const read = (body: Body): string => shown(field, saidIn(body, column));
    const lost = edits.map(read).find((set) => set !== read(base) && set !== read(held));
    return lost === undefined
      ? []
      : `${called(held.name ?? held.a_title)}: the ${field} ${changedTwice(known, theirs)}. The later change holds: ${read(held)}. The other was: ${lost}`;
  });
  if (lines.length > 0) await exec.writeTx(lines.map(tell));
}

/** What one till has used stays, though another has deleted it. */
export function tellKept(kept: Body | null | undefined): SqlStatement[] {
  const name = kept?.name ?? kept?.a_title;
  return name ? [tell(`${called(name)} was deleted on one till and used on another. So it wasn’t deleted`)] : [];
}

/** Of two rates between the same units, one stands. */
export async function tellRate(
  exec: ErpExecutor,
  { key }: Known,
  theirs: Body,
  holdsOwn: boolean,
): Promise<SqlStatement[]> {
  const [own] = await exec.query<{ factor: number; big: string; small: string; uid: string }>(
    `SELECT factor, big.name AS big, small.name AS small, uid FROM unit_conversions AS own
      JOIN units AS big ON big.id = big_unit_id JOIN units AS small ON small.id = small_unit_id
      JOIN records ON record_table = 'units' AND key = big_unit_id WHERE own.id = ?`,
    [key],
  );
  if (!own) return [];
  const factor = own.uid === theirs.big_unit_id ? num(theirs.factor) : 1 / num(theirs.factor);
  const isSame = Math.abs(factor / own.factor - 1) < 1e-6;
  const was = `One ${called(own.big)} was ${holdsOwn ? factor : own.factor} ${called(own.small)} on one till`;
  return isSame ? [] : [tell(`${was}, and isn’t any more. Check what these units cost`)];
}

/**
 * A party or a bank account that two tills had is one from now on, with all bills and entries of both. What both have typed of it is as
 * the first one has it.
 */
export const tellTyped = (table: RecordTable, own: Body, held: Body): SqlStatement[] =>
  Object.entries(TYPED[table] ?? {}).flatMap(([field, column]) => {
    const [was, is] = [own, held].map((body) => shown(field, body[column]));
    const isTold = own[column] && was !== is && !KNOWN_BY.includes(column);
    return isTold
      ? [tell(`${called(held.name ?? held.a_title)}: the ${field} is now ${is}, and was ${was} on one till`)]
      : [];
  });
/** These are the same, though maybe written otherwise. */
const KNOWN_BY = ['name', 'phone', 'a_title', 'a_account'];

/** Whoever goes back to a backup is asked. The others only see that something is missing. */
export const tellGone = (names: string, at = new Date()): SqlStatement =>
  tell(`On ${formatDMY(at)} a till went back to a backup, which removed ${names}`);

/** What a closed year consists of, and the column that tells the day. */
const DAY_OF: Partial<Record<RecordTable, string>> = {
  sales: 'date',
  purchases: 'date',
  expenses: 'date',
  deposits: 'date',
  payments: 'date',
  bank_go: 'timestamp',
};

/**
 * What a till has done offline stays, though another has closed its year: goods and money have moved. Whoever comes second still
 * has to send the one, and hears of the other.
 */
export async function noteLateEntries(exec: ErpExecutor, record: SharedRecord): Promise<void> {
  const { uid, table, version, body } = record;
  // Items come by the thousand, and belong to no year.
  if (!(table in DAY_OF) && table !== 'companies' && table !== 'fiscal_year_closes') return;
  if (await isAny(exec, 'records WHERE uid = ? AND version >= ?', [uid, version])) return;
  const through = dbDateToDisplay(
    (await closedBefore(exec, record)) ?? (await closedWith(exec, table, dayOf(table, body))),
  );
  if (through)
    await exec.writeTx([
      tell(
        `The year through ${through} was closed before all tills had synced. Entries of it came or were changed on ${todayStr()}, so its reports have changed`,
      ),
    ]);
}

const dayOf = (table: RecordTable, body: Body | null): string =>
  str(body?.[DAY_OF[table] ?? 'period_end']).slice(0, 10);

/** The end of the closed year in which an entry was here, if another till has deleted it or given it another day or opening balance. */
async function closedBefore(exec: ErpExecutor, record: SharedRecord): Promise<string | undefined> {
  const day = await formerDay(exec, record);
  if (!day) return undefined;
  const [closed] = await exec.query<{ through: string }>(
    'SELECT min(period_end) AS through FROM fiscal_year_closes WHERE period_end >= ? HAVING through',
    [day],
  );
  return closed?.through;
}

/** The day from which an entry has counted here until now. None if that stays. */
async function formerDay(exec: ErpExecutor, { uid, table, body }: SharedRecord): Promise<string | undefined> {
  if (table === 'companies') {
    const own = body ? await knownAs(exec, uid) : undefined;
    return own?.key ? firstDayOf(exec, own.key, num(body?.opening_balance)) : undefined;
  }
  const column = DAY_OF[table];
  if (!column) return undefined;
  const [own] = await exec.query<{ day: string }>(
    `SELECT substr(own.${column}, 1, 10) AS day FROM records CROSS JOIN ${table} AS own ON own.id = key
      WHERE uid = ? AND substr(own.${column}, 1, 10) <> ?`,
    [uid, dayOf(table, body)],
  );
  return own?.day;
}

/** The end of the closed year that an entry belongs to, or that arrives while entries of it wait here, if one is still to be sent. */
async function closedWith(exec: ErpExecutor, table: RecordTable, day: string): Promise<string | undefined> {
  if (!day) return undefined;
  const entries = Object.entries(DAY_OF).map(
    ([of, column]) => `SELECT substr(${column}, 1, 10) AS day FROM records JOIN ${of} ON ${of}.id = key
      WHERE ${IS_DUE} AND version <> abs(told) AND record_table = '${of}'`,
  );
  const [closed] = await exec.query<{ day: string }>(
    table in DAY_OF
      ? `SELECT min(period_end) AS day FROM fiscal_year_closes AS closed CROSS JOIN records
          ON record_table = 'fiscal_year_closes' AND key = closed.id WHERE version <> abs(told) AND period_end >= ? HAVING day`
      : `SELECT ? AS day WHERE day >= (SELECT min(day) FROM (${entries.join(' UNION ALL ')}))`,
    [day],
  );
  return closed?.day;
}

/** Two tills may each have converted one document. Only the shop knows whether the goods went out twice. */
export async function noteMadeTwice(exec: ErpExecutor, { uid, body }: SharedRecord): Promise<void> {
  if (!body?.made_from) return;
  // Whoever comes second still has to send its own.
  const own = (await madeFrom(exec, str(body.made_from))).find((one) => one.told <= 0 && one.uid !== uid);
  if (own)
    await exec.writeTx([
      tell(
        `${str(body.reference_no)} and ${own.ref} were made on two tills, from one and the same document. If the goods went out once, delete one of the two`,
      ),
    ]);
}

/** Notes that of two changes of one bill only the later one holds. Answers whether the user reads of it. */
export async function noteChangedTwice(exec: ErpExecutor, known: Known, theirs: SharedRecord): Promise<boolean> {
  const heard = Math.abs(known.told) || (await copiedAt(exec));
  const last = lastOfBoth(known, heard, theirs) || num(theirs.body?.from);
  // Making room for a number is nobody's change.
  const unasked = last + MOST_UNASKED;
  // Two tills that clear one cheque give its payment the same name.
  if ((last === 0 && !theirs.body?.made_from) || Math.min(known.version, theirs.version) <= unasked) return false;
  if (known.version === theirs.version || isOwn(known, theirs.version)) return false;
  const own = await bodyHere(exec, known);
  const [later, earlier] = known.version > theirs.version ? [own, theirs.body] : [theirs.body, own];
  const { reference_no, v_no, reference } = later ?? earlier ?? {};
  const ref = str(reference_no ?? v_no ?? reference);
  if (!ref) {
    if (!earlier) await exec.writeTx(tellKept(later));
    return false;
  }
  if (isPaidAndBounced(later, earlier)) {
    const how = `Cheque ${ref} was withdrawn on one till, and marked as bounced on another`;
    await exec.writeTx([tell(`${how}. Its money is in the books. If the bank has sent it back, delete its payment`)]);
    return true;
  }
  // A proforma goes once it is converted.
  const [made] = known.record_table === 'sales' ? await madeFrom(exec, known.uid) : [];
  const gone = made ? `converted into ${made.ref}` : 'deleted';
  const [held, other] = await told(exec, later && earlier ? heldFirst(later, earlier) : [later, earlier], gone);
  if (held === other) return false;
  await exec.writeTx([
    tell(`${ref} ${changedTwice(known, theirs)}. The later change holds: ${held}. The other was: ${other}`),
  ]);
  return true;
}

/** Whether one till has made a payment of a party's cheque that another one says bounced. The payment is a record of its own, and stays. */
function isPaidAndBounced(...edits: (Body | null)[]): boolean {
  const outcomes = edits.map((cheque) =>
    cheque?.cheque_no && (cheque.customer_id || cheque.supplier_id) ? parseChequeStatus(cheque.note) : 'open',
  );
  return outcomes.includes('cleared') && outcomes.includes('bounced');
}

/** What two versions of a bill come to, and in what else they differ. */
async function told(exec: ErpExecutor, bills: readonly (Body | null)[], gone: string): Promise<string[]> {
  const [one, other] = bills.map((bill, at) => bill && withOutcome(bill, bills[1 - at] ?? null));
  const sums = [one, other].map((bill) => (bill ? sumsOf(bill) : gone));
  if (!one || !other) return sums;
  const isSameSum = sums[0] === sums[1];
  const details = [await detailsOf(exec, one, isSameSum), await detailsOf(exec, other, isSameSum)];
  return sums.map((sum, at) =>
    [sum, ...(details[at] ?? []).filter((detail) => !details[1 - at]?.includes(detail))].join(', '),
  );
}

/** What a bill comes to, and how much was paid with it in each way. */
function sumsOf({ grand_total, amount, payments }: Body): string {
  const paid = new Map<string, number>();
  for (const one of rowsIn(payments)) {
    const status = parseChequeStatus(one.note);
    addTo(paid, `${status === 'open' ? '' : `${status} `}${str(one.paid_by)}`, num(one.amount));
  }
  const ways = [...paid].map(([way, sum]) => `${withoutDust(sum)} by ${way}`);
  return `total ${num(grand_total ?? amount)}${ways.length > 0 ? `, paid ${ways.join(' and ')}` : ''}`;
}

/** Whom a bill is for, and of which day. Its rows and accounts say more only where it comes to the same. */
async function detailsOf(exec: ErpExecutor, bill: Body, isSameSum: boolean): Promise<string[]> {
  const party = bill.customer_id || bill.supplier_id || bill.company_id || bill.category_id;
  const details = [`for ${await nameOf(exec, party)}`, `of ${dbDateToDisplay(bill.date)}`];
  if (!isSameSum) return details;
  const rows = [bill.sale_items, bill.purchase_items, bill.quote_items].flatMap(rowsIn);
  const entries = [bill, ...rowsIn(bill.payments)].flatMap(({ bank_go }) => rowsIn(bank_go));
  return [
    ...details,
    ...rows.map((row) => `with ${num(row.quantity)} ${called(row.product_name)}`),
    ...(await Promise.all(entries.map(async ({ a_id }) => `through ${await nameOf(exec, a_id)}`))),
    // That of a cheque says what became of it, as its payment does.
    ...(bill.note && !bill.type ? [`noted ${called(bill.note)}`] : []),
  ];
}

async function nameOf(exec: ErpExecutor, uid: Body[string] | undefined): Promise<string> {
  if (typeof uid !== 'string') return 'nobody';
  const [named] = await exec.query<{ name: string | null }>(
    `SELECT CASE record_table WHEN 'companies' THEN (SELECT name FROM companies WHERE id = key)
        WHEN 'accounts' THEN (SELECT a_title FROM accounts WHERE a_id = key)
        ELSE (SELECT name FROM expense_categories WHERE id = key) END AS name FROM records WHERE uid = ?`,
    [uid],
  );
  return named ? called(named.name) : 'nobody';
}

export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT line FROM differences WHERE is_read = 0 GROUP BY line ORDER BY min(id)',
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'UPDATE differences SET is_read = 1 WHERE is_read = 0' };
