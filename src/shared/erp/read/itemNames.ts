import type { ErpExecutor } from '../../db/executor';
import type { LedgerSource } from '../../records/documents';

/** The item of a document's line, as it was called when the document was stored. */
interface StoredItem {
  itemId: number;
  code: string;
  name: string;
  mrp: number | null;
}

export const LINES_OF: Partial<Record<LedgerSource['table'], keyof typeof KEYS>> = {
  sales: 'sale_items',
  purchases: 'purchase_items',
  quotes: 'quote_items',
};

const KEYS = { sale_items: 'sale_id', purchase_items: 'purchase_id', quote_items: 'quote_id' };

/** The items of a document's lines, in the order of the lines. */
export async function storedItemsOf(exec: ErpExecutor, { table, pk }: LedgerSource): Promise<StoredItem[]> {
  const lines = LINES_OF[table];
  if (!lines) return [];
  return exec.query(
    `SELECT product_id AS itemId, product_code AS code, product_name AS name, mrp FROM ${lines} WHERE ${KEYS[lines]} = ? ORDER BY id`,
    [pk],
  );
}

/** The names of a document's lines as they were stored. Screens need them only for deleted items. */
export const itemNamesOf = async (exec: ErpExecutor, document: LedgerSource): Promise<string[]> =>
  (await storedItemsOf(exec, document)).map(({ name }) => name);
