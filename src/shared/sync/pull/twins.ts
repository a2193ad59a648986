// What this till has made and not sent yet, and another till has made too. The cloud joins the two when this till sends
// its own, so the pull leaves them until then.
import type { ErpExecutor } from '../../db/executor';
import { str } from '../../records/values';
import { isSameName } from '../../rules/sameName';
import type { Values } from './cloudRows';
import { storedRows, type StoredRow } from './rowWriter';

export async function sameItem(exec: ErpExecutor, pulled: Values): Promise<StoredRow | undefined> {
  const own = await storedRows(
    exec,
    'products',
    'code = ? COLLATE NOCASE AND remote_id IS NULL',
    str(pulled.code).trim(),
  );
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
