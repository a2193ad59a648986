// What this till has made and not sent yet, and another till has made too. The cloud joins the two when this till sends
// its own, so the pull leaves them until then.
import type { ErpExecutor } from '../../db/executor';
import { holdersOfCodes } from '../../erp/write/itemCodes';
import { codesOfItem } from '../../rules/itemCodes';
import { isSameName } from '../../rules/sameName';
import { codesInRecord } from '../itemCodes';
import type { CloudRow, Values } from './cloudRows';
import { storedRows, type StoredRow } from './rowWriter';

export async function sameItem(exec: ErpExecutor, pulled: Values, row: CloudRow): Promise<StoredRow | undefined> {
  const holders = await holdersOfCodes(exec, codesOfItem(codesInRecord(row)));
  if (holders.length === 0) return undefined;
  const ids = JSON.stringify(holders.map(({ id }) => id));
  const own = await storedRows(exec, 'products', 'id IN (SELECT value FROM json_each(?)) AND +remote_id IS NULL', ids);
  return own.find(({ values }) => isSameName(values.name, pulled.name) && (values.unit || 0) === (pulled.unit || 0));
}

/** There are few rows in these tables. */
export const ownNamesake =
  (table: 'units' | 'categories' | 'expense_categories') =>
  async (exec: ErpExecutor, pulled: Values): Promise<StoredRow | undefined> => {
    const own = await storedRows(exec, table, 'remote_id IS NULL');
    const twin = own.find(({ values }) => isSameName(values.name, pulled.name));
    if (!twin) return undefined;
    // A till that has such a record already sends its new one as another.
    const known = await storedRows(exec, table, 'remote_id IS NOT NULL');
    return known.some(({ values }) => isSameName(values.name, pulled.name)) ? undefined : twin;
  };
