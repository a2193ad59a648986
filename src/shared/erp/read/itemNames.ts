import type { ErpExecutor } from '../../db/executor';
import type { LedgerSource } from '../../records/documents';

/** The item of a document's line, as it was called when the document was stored. */
interface StoredItem {
  itemId: number;
  code: string;
  name: string;
}

const LINES: Partial<Record<LedgerSource['table'], string>> = {
  sales: 'sale_items WHERE sale_id',
  purchases: 'purchase_items WHERE purchase_id',
  quotes: 'quote_items WHERE quote_id',
};

/** The items of a document's lines, in the order of the lines. */
export async function storedItemsOf(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<StoredItem[]> {
  const lines = LINES[table];
  if (!lines) return [];
  return exec.query(
    `SELECT product_id AS itemId, product_code AS code, product_name AS name FROM ${lines} = ? ORDER BY id`,
    [pk],
  );
}

/**
 * The names that the items of a document had when it was stored, one for each line. Screens need them only for items that
 * were deleted, and would need much room for those of all documents.
 */
export const itemNamesOf = async (exec: ErpExecutor, document: LedgerSource): Promise<string[]> =>
  (await storedItemsOf(exec, document)).map(({ name }) => name);
