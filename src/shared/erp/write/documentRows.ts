import type { ErpExecutor } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, NonLedgerDraft } from '../documents';
import type { Computed } from './rowStatements';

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
  const copied = (column: 'code' | 'name'): Computed => ({ sql: `SELECT ${column} FROM products WHERE id = ?`, params: [itemId] });
  return { product_id: itemId, product_code: copied('code'), product_name: copied('name') };
}

/** A party's name, empty when there is no such party. */
export async function partyDisplayName(exec: ErpExecutor, partyId: number | null): Promise<string> {
  const [party] = await exec.query<Pick<Row<'companies'>, 'name'>>('SELECT name FROM companies WHERE id = ?', [partyId]);
  return party?.name ?? '';
}
