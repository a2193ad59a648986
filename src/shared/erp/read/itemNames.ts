import type { ErpExecutor } from '../../db/executor';
import type { LedgerSource } from '../../records/documents';

/** An item under the name that a document was stored with. */
export interface NamedItem {
  itemId: number;
  name: string;
}

const LINES: Partial<Record<LedgerSource['table'], string>> = {
  sales: 'sale_items WHERE sale_id',
  purchases: 'purchase_items WHERE purchase_id',
  quotes: 'quote_items WHERE quote_id',
};

/**
 * The names that the items of a document had when it was stored. Screens need them only for items that were deleted, and
 * would need much room for those of all documents.
 */
export async function itemNamesOf(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<NamedItem[]> {
  const lines = LINES[table];
  return lines ? exec.query(`SELECT product_id AS itemId, product_name AS name FROM ${lines} = ?`, [pk]) : [];
}
