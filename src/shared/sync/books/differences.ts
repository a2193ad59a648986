// What one till had otherwise than another, told until somebody has read it.
import { isAny, type ErpExecutor, type SqlStatement } from '../../db/executor';
import { DEFAULT_WAREHOUSE_ID } from '../../erp/codes';
import { madeFrom } from '../../erp/write/documentRows';
import { num, str } from '../../records/values';
import { note } from '../../db/noted';
import { dbDateToDisplay } from '../../rules/dates';
import { FORM, type RecordTable } from './forms';
import { isOwn, saidIn } from './merge';
import { MOST_UNASKED, pack, type Body, type Known, type SharedRecord } from './pack';

/** In `app_kv`, the lines that were found since all had last been taken in. */
const NOTED = 'sync.joined';
const BEFORE = 'sync.before.';

/** What a shopkeeper reads of each figure, and where it stands. */
const FIGURES = {
  'sale price': 'price',
  'purchase price': 'cost',
  stock: `(SELECT round(quantity, 6) FROM warehouses_products WHERE product_id = products.id AND +warehouse_id = ${DEFAULT_WAREHOUSE_ID})`,
  MRP: 'mrp',
  'discount on the MRP, in percent,': 'mrp_disc_percent',
  'wholesale price': 'wholesale_price',
  'smallest wholesale quantity': 'min_wholesale_qty',
  'pack size': 'pack_quantity',
  'sale price of a box': 'pack_sale_price',
  'purchase price of a box': 'pack_cost',
  'expiry date': 'expiry_date',
  'manufacturing date': 'mfg_date',
};
const CODES = `(SELECT json_group_array(lower(held)) FROM (SELECT code AS held UNION ALL SELECT box_barcode
  UNION ALL SELECT product_code FROM product_barcodes WHERE product_id = products.id) WHERE held <> '')`;
const AS_JSON = `json_array(json_array(${Object.values(FIGURES).join(', ')}), json(${CODES}))`;

/** Keeps an item as it is before it changes unasked. Its stock is told only where another till's count holds. */
export const noteBefore = (item: number, { isRecounted = false } = {}): SqlStatement => ({
  sql: `INSERT OR IGNORE INTO app_kv (key, value)
    SELECT '${BEFORE}' || id, ${isRecounted ? AS_JSON : `json_replace(${AS_JSON}, '$[0][${STOCK}]', NULL)`} FROM products WHERE id = ?`,
  params: [item],
});
const STOCK = Object.keys(FIGURES).indexOf('stock');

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
  const lines = changed.flatMap(({ name, before, now }) => {
    const [was, hadCodes] = JSON.parse(before) as [unknown[], string[]];
    const [is, hasCodes] = JSON.parse(now) as [unknown[], string[]];
    const told = [
      ...Object.keys(FIGURES).flatMap((called, at) =>
        was[at] && was[at] !== is[at]
          ? `its ${called} is now ${dbDateToDisplay(is[at]) || 'not set'}, and was ${dbDateToDisplay(was[at])} on one till`
          : [],
      ),
      ...hadCodes.flatMap((code) =>
        hasCodes.includes(code) ? [] : `the code ${code} stands for another item, which had it first`,
      ),
    ];
    return told.length > 0 ? `${name}: ${told.join('; ')}` : [];
  });
  await exec.writeTx([
    { sql: `DELETE FROM app_kv WHERE key > '${BEFORE}' AND key < '${BEFORE}:'` },
    ...lines.map(tell),
    ...SHARE_TOLD,
  ]);
}

const tell = (line: string): SqlStatement => ({
  sql: `INSERT INTO app_kv (key, value) VALUES (?, json_array(?))
    ON CONFLICT (key) DO UPDATE SET value = json_insert(value, '$[#]', ?)`,
  params: [NOTED, line, line],
});

/**
 * Makes a record of each line that no till has told yet. Whoever reads it may be at one that had no part in it, such as the owner
 * at home.
 */
const SHARE_TOLD: readonly SqlStatement[] = [
  {
    sql: `INSERT INTO differences (line) SELECT DISTINCT told.value FROM app_kv, json_each(app_kv.value) AS told
      WHERE app_kv.key = ? AND told.value NOT IN (SELECT line FROM differences)`,
    params: [NOTED],
  },
  note(NOTED, null),
];

/** Where two tills have changed the same figure of an item since `base`, only one change holds. */
export async function noteSetTwice(exec: ErpExecutor, base: Body, edits: readonly Body[], held: Body): Promise<void> {
  const lines = Object.entries(FIGURES).flatMap(([called, column]) => {
    const read = (item: Body): string => dbDateToDisplay(saidIn(item, column)) || 'not set';
    const lost = edits.map(read).find((set) => set !== read(base) && set !== read(held));
    return lost === undefined
      ? []
      : `${str(held.name)}: its ${called} was changed on two tills. The later change holds: ${read(held)}. The other was: ${lost}`;
  });
  if (lines.length > 0) await exec.writeTx(lines.map(tell));
}

/** What one till has used stays, though another has deleted it. */
export function tellKept(kept: Body | null | undefined): SqlStatement[] {
  const name = str(kept?.name ?? kept?.a_title);
  return name ? [tell(`${name} was deleted on one till and used on another. So it wasn’t deleted`)] : [];
}

/** A bank account that two tills had becomes one, with all entries of both. It began with one sum. */
export const tellOpening = (own: Body, theirs: Body): SqlStatement[] =>
  num(own.beginning) === num(theirs.beginning)
    ? []
    : [
        tell(
          `${str(theirs.a_title)}: its opening balance is now ${num(theirs.beginning)}, and was ${num(own.beginning)} on one till`,
        ),
      ];

/** Two tills may each have converted one document. Only the shop knows whether the goods went out twice. */
export async function noteMadeTwice(exec: ErpExecutor, { uid, body }: SharedRecord): Promise<void> {
  if (!body?.made_from) return;
  // Whoever comes second still has to send its own.
  const own = (await madeFrom(exec, str(body.made_from))).find((one) => one.told === 0 && one.uid !== uid);
  if (own)
    await exec.writeTx([
      tell(
        `${str(body.reference_no)} and ${own.ref} were made on two tills, from one and the same document. If the goods went out once, delete one of the two`,
      ),
    ]);
}

/** Notes that of two changes of one bill only the later one holds. Answers whether the user reads of it. */
export async function noteChangedTwice(exec: ErpExecutor, known: Known, theirs: SharedRecord): Promise<boolean> {
  const told = Math.abs(known.told);
  // Making room for a number is nobody's change.
  const unasked = told + MOST_UNASKED;
  if (told === 0 || theirs.version <= unasked || known.version === theirs.version || isOwn(known, theirs.version))
    return false;
  // All that somebody has changed here is sent. Then the other till has perhaps not known of it.
  const { from = told, restored } = theirs.body ?? {};
  if (known.version <= unasked && (restored || num(from) >= told)) return false;
  const own = (await pack(exec, [known]))[0]?.body ?? null;
  const { reference_no, v_no, reference } = own ?? theirs.body ?? {};
  const ref = str(reference_no ?? v_no ?? reference);
  if (!ref) return false;
  const bills = known.version > theirs.version ? [own, theirs.body] : [theirs.body, own];
  const details = await Promise.all(bills.map((bill) => detailsOf(exec, known.record_table, bill)));
  // A proforma goes once it is converted.
  const [made] = await madeFrom(exec, known.uid);
  const [held, other] = bills.map((bill, at) => {
    if (!bill) return made ? `converted into ${made.ref}` : 'deleted';
    const others = details[1 - at] ?? [];
    const only = bills[1 - at] ? (details[at] ?? []).filter((detail) => !others.includes(detail)) : [];
    return [...only, sumsOf(bill)].join(', ');
  });
  if (held === other) return false;
  await exec.writeTx([
    tell(`${ref} was changed on two tills. The later change holds: ${held}. The other was: ${other}`),
  ]);
  return true;
}

/** What a bill comes to, and how much was paid with it in each way. */
function sumsOf({ grand_total, amount, payments }: Body): string {
  const paid = Array.isArray(payments) ? (payments as Body[]) : [];
  const ways = paid.map((one) => `${num(one.amount)} by ${str(one.paid_by)}`);
  return `total ${num(grand_total ?? amount)}${ways.length > 0 ? `, paid ${ways.join(' and ')}` : ''}`;
}

/** What a person reads in a bill, payment or expense beside its sums. */
async function detailsOf(exec: ErpExecutor, table: RecordTable, bill: Body | null): Promise<string[]> {
  if (!bill) return [];
  const named = await Promise.all(
    Object.entries(FORM[table].names ?? {}).map(([column, other]) =>
      exec.query<{ name: string }>(
        `SELECT name FROM records JOIN ${other} ON ${other}.id = key WHERE record_table = '${other}' AND uid = ?`,
        [str(bill[column])],
      ),
    ),
  );
  const lines = [bill.sale_items, bill.purchase_items, bill.quote_items].flatMap((some) => (some ?? []) as Body[]);
  const details = [
    str(bill.customer ?? bill.supplier),
    ...named.flat().map(({ name }) => name),
    bill.date ? `of ${dbDateToDisplay(bill.date)}` : '',
    ...lines.map((line) =>
      [`${num(line.unit_quantity ?? line.quantity)} ${str(line.product_name)}`, line.batch_no, line.serial_no]
        .filter(Boolean)
        .join(' '),
    ),
    bill.paid_by ? `by ${str(bill.paid_by)}` : '',
    // The note of a cheque isn't for people.
    bill.note && table !== 'payments' ? `“${str(bill.note)}”` : '',
  ];
  return [...new Set(details.filter((detail) => detail !== ''))];
}

export async function notedDifferences(exec: ErpExecutor): Promise<string[]> {
  const lines = await exec.query<{ line: string }>(
    'SELECT line FROM differences WHERE is_read = 0 GROUP BY line ORDER BY min(id)',
  );
  return lines.map(({ line }) => line);
}

export const FORGET_DIFFERENCES: SqlStatement = { sql: 'UPDATE differences SET is_read = 1 WHERE is_read = 0' };
