import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerLine, LedgerSource, NonLedgerDraft } from '../../records/documents';
import { nameWithSize, type ItemRow } from '../../records/items';
import { str } from '../../records/values';
import { costOf } from '../../rules/amounts';
import { storedItemsOf } from '../read/itemNames';

/** The stored document that a new one comes from, if there is one. */
export interface MadeFrom {
  /** The one whose place it takes. */
  edited?: LedgerSource;
  /** The offer or order that is converted into it. */
  converts?: LedgerSource;
}

/** Payments are made from nothing. */
const hasOrigin = ({ table }: LedgerSource): boolean => table !== 'deposits';

/** The lasting name of the document that a new one is made from. A proforma goes, and hands on its own origin. */
export async function originOf(exec: ErpExecutor, { edited, converts }: MadeFrom): Promise<string | null> {
  const source = converts ?? edited;
  if (!source || !hasOrigin(source)) return null;
  const { table, pk } = source;
  const [stored] = await exec.query<{ uid: string; made_from: string | null }>(
    `SELECT uid, made_from FROM ${table} JOIN records ON record_table = ? AND key = id WHERE id = ?`,
    [table, pk],
  );
  if (!stored) return null;
  const { uid, made_from } = stored;
  return converts ? (table === 'sales' && made_from) || uid : made_from;
}

/** The documents that were made from one. There are several only if several tills have converted it. */
export const madeFrom = (exec: ErpExecutor, origin: string): Promise<{ ref: string; uid: string; told: number }[]> =>
  exec.query(
    (['sales', 'purchases', 'quotes'] as const)
      .map(
        (table) => `SELECT reference_no AS ref, uid, told FROM ${table}
          CROSS JOIN records ON record_table = '${table}' AND key = ${table}.id WHERE made_from = ?`,
      )
      .join(' UNION ALL '),
    [origin, origin, origin],
  );

/** The columns for note, amounts and tax, which all documents with lines share. */
export function documentAmounts({ note, total, subtotal, discount, tax, taxRate }: LedgerDraft | NonLedgerDraft) {
  return {
    note: note ?? '',
    total: subtotal ?? total,
    total_discount: discount ?? 0,
    order_discount: discount ?? 0,
    total_tax: tax ?? 0,
    order_tax: tax ?? 0,
    order_tax_id: String(taxRate ?? 0),
    grand_total: total,
  };
}

/** In letters. A bill may have thousands of rows, and nothing shows more of an item. */
const LONGEST_COPY = 250;

/**
 * The columns that the lines of all documents share. A line keeps the code of its item, and the name with the size, as the
 * item may be deleted. Only an edit may name a deleted one. `baseQtys` are the quantities in base units.
 */
export async function columnsOfLines(
  exec: ErpExecutor,
  items: readonly LedgerLine[],
  baseQtys: readonly number[],
  edited?: LedgerSource,
) {
  const products = await exec.query<Pick<ItemRow, 'id' | 'name' | 'modelNumber' | 'size' | 'mrp'> & { code: string }>(
    `SELECT id, code, name, COALESCE(model_number, '') AS modelNumber, COALESCE(size, '') AS size, mrp FROM products
      WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(items.map(({ itemId }) => itemId))],
  );
  const byId = new Map(products.map((product) => [product.id, { ...product, name: nameWithSize(product) }]));
  const before = edited ? await storedItemsOf(exec, edited) : [];
  return items.map(({ itemId, storedLine = -1, qty, price, unitId, soldQty, soldUnit }, i) => {
    const kept = before[storedLine]?.itemId === itemId ? before[storedLine] : undefined;
    const product = byId.get(itemId) ?? kept;
    if (!product) throw new Error(`Row ${i + 1}: This item no longer exists. Choose another one or take the row off.`);
    return {
      product_id: itemId,
      product_code: product.code.slice(0, LONGEST_COPY),
      product_name: product.name.slice(0, LONGEST_COPY),
      mrp: (kept ?? product).mrp,
      quantity: qty,
      subtotal: costOf(qty, price),
      product_unit_id: unitId || null,
      unit_quantity: qty,
      base_quantity: baseQtys[i],
      // As it was entered: the name of its unit, and the quantity if that counts in another one.
      sold_quantity: soldQty,
      sold_unit: soldUnit || null,
    };
  });
}

/** The tax of a line that has its own. */
export const taxColumns = ({ taxRate, taxAmt }: LedgerLine) => ({
  tax: taxRate === undefined ? null : String(taxRate),
  item_tax: taxAmt,
});

/** The name of a document's party, empty when it has none. An edit keeps that of a party who was deleted. */
export async function partyDisplayName(
  exec: ErpExecutor,
  { partyId, keepsParty }: Pick<LedgerDraft, 'partyId' | 'keepsParty'>,
  edited?: LedgerSource,
): Promise<string> {
  const [party] = await exec.query<{ name: string }>('SELECT name FROM companies WHERE id = ?', [partyId]);
  if (party || !edited || !(partyId || keepsParty)) return party?.name ?? '';
  const stored = NAMED_WITH[edited.table];
  const [kept] = stored ? await exec.query<{ name: string | null }>(stored, [edited.pk, partyId || 0]) : [];
  return kept?.name ?? '';
}

/** The name that a document is stored with, if it is for the given party. A payment is stored without one. */
const NAMED_WITH: Record<LedgerSource['table'], string | null> = {
  sales: 'SELECT customer AS name FROM sales WHERE id = ? AND customer_id = ?',
  purchases: 'SELECT supplier AS name FROM purchases WHERE id = ? AND supplier_id = ?',
  quotes: `SELECT coalesce(nullif(customer, ''), supplier) AS name FROM quotes WHERE id = ? AND ? IN (customer_id, coalesce(supplier_id, 0))`,
  deposits: null,
};

/** Two tills that save at the same moment ask for the same number. The slower one then takes the next. */
export class NumberTakenError extends Error {
  constructor(readonly number: string) {
    super(
      `The number ${number} is already taken, so nothing was saved. Try again, or give this document another number.`,
    );
  }
}

/** Refuses a number that another document of the table has. `replaced` may keep its number. */
export async function assertNumberFree(
  exec: ErpExecutor,
  table: 'sales' | 'purchases' | 'quotes',
  { ref }: LedgerDraft | NonLedgerDraft,
  replaced?: LedgerSource,
): Promise<void> {
  const ownId = replaced?.table === table ? replaced.pk : 0;
  const taken = await exec.query(`SELECT id FROM ${table} WHERE reference_no = ? AND id <> ?`, [ref, ownId]);
  if (taken.length > 0) throw new NumberTakenError(ref);
}

/** The stored date of a ledger document (YYYY-MM-DD), or null when it is gone. */
export async function ledgerSourceDateIso(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<string | null> {
  const [document] = await exec.query<Pick<Row<'sales'>, 'date'>>(`SELECT date FROM ${table} WHERE id = ?`, [pk]);
  return document ? str(document.date).slice(0, 10) : null;
}
