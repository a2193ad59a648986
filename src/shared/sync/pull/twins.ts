// What this till has made and not sent yet, and another till has made too. The cloud joins the two when this till sends
// its own, so the pull leaves them until then.
import type { ErpExecutor } from '../../db/executor';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { codesOfItem } from '../../rules/itemCodes';
import { isSameName } from '../../rules/sameName';
import { codesInRecord, shareCode } from '../itemCodes';
import { barcodesOf } from '../push/items';
import type { CloudRow, Values } from './cloudRows';
import { storedRows, type StoredRow } from './rowWriter';

export async function sameItem(exec: ErpExecutor, pulled: Values, row: CloudRow): Promise<StoredRow | undefined> {
  const holders = await holdersOfCodes(exec, codesOfItem(codesInRecord(row)));
  if (holders.length === 0) return undefined;
  const ids = JSON.stringify(holders.map(({ id }) => id));
  const own = await storedRows(exec, 'products', 'id IN (SELECT value FROM json_each(?)) AND +remote_id IS NULL', ids);
  for (const one of own) {
    const { values, key } = one;
    if (!isSameName(values.name, pulled.name) || (values.unit || 0) !== (pulled.unit || 0)) continue;
    const codes = codesInRecord({ ...values, barcodes: await barcodesOf(exec, { id: key }) });
    if (shareCode(codes, codesInRecord(row))) return one;
  }
  return undefined;
}

/** There are few rows in these tables. */
export const ownNamesake =
  (table: 'brands' | 'units' | 'categories' | 'expense_categories') =>
  async (exec: ErpExecutor, pulled: Values): Promise<StoredRow | undefined> => {
    const own = await storedRows(exec, table, 'remote_id IS NULL');
    const twin = own.find(({ values }) => isSameName(values.name, pulled.name));
    if (!twin) return undefined;
    // A till that has such a record already sends its new one as another.
    const known = await storedRows(exec, table, 'remote_id IS NOT NULL');
    return known.some(({ values }) => isSameName(values.name, pulled.name)) ? undefined : twin;
  };
