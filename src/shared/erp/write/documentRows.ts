import type { ErpExecutor } from '../../db/executor';
import type { LedgerDraft, LedgerSource, NonLedgerDraft } from '../../records/documents';
import { Computed } from './rowStatements';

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

/** The item of a line with its code and name, which the line keeps when the item is renamed. */
export function productAsItIs(itemId: number) {
  const copied = (column: 'code' | 'name') => new Computed(`SELECT ${column} FROM products WHERE id = ?`, [itemId]);
  return { product_id: itemId, product_code: copied('code'), product_name: copied('name') };
}

/**
 * A party's name, empty when there is no such party. If it was deleted, the document that is being edited keeps the name
 * that is stored with it.
 */
export async function partyDisplayName(
  exec: ErpExecutor,
  partyId: number | null,
  edited?: LedgerSource,
): Promise<string> {
  const [party] = await exec.query<{ name: string }>('SELECT name FROM companies WHERE id = ?', [partyId]);
  if (party || !edited || !partyId) return party?.name ?? '';
  const stored = NAMED_WITH[edited.table];
  const [kept] = stored ? await exec.query<{ name: string | null }>(stored, [edited.pk, partyId]) : [];
  return kept?.name ?? '';
}

/** The name that a document is stored with, if it is for the given party. A payment is stored without one. */
const NAMED_WITH: Record<LedgerSource['table'], string | null> = {
  sales: 'SELECT customer AS name FROM sales WHERE id = ? AND customer_id = ?',
  purchases: 'SELECT supplier AS name FROM purchases WHERE id = ? AND supplier_id = ?',
  quotes: `SELECT coalesce(nullif(customer, ''), supplier) AS name FROM quotes WHERE id = ? AND ? IN (customer_id, supplier_id)`,
  deposits: null,
};

/** Refuses a number that another document of the table has. `replaced` may keep its number. */
export async function assertNumberFree(
  exec: ErpExecutor,
  table: 'sales' | 'purchases' | 'quotes',
  { ref }: LedgerDraft | NonLedgerDraft,
  replaced?: LedgerSource,
): Promise<void> {
  const ownId = replaced?.table === table ? replaced.pk : 0;
  const taken = await exec.query(`SELECT id FROM ${table} WHERE reference_no = ? AND id <> ?`, [ref, ownId]);
  if (taken.length > 0)
    throw new Error(
      `The number ${ref} is already taken, so nothing was saved. Try again, or give this document another number.`,
    );
}
