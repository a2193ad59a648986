import type { TableName } from '../db/rows';

/** The tables in which no two records may share a code, name or number, in the shop's words. */
const CALLED: Partial<Record<TableName, string>> = {
  products: 'item with the code',
  brands: 'brand called',
  sales: 'sale with the number',
  purchases: 'purchase with the number',
};

/** The sentence for the user when the cloud has another record under the code, name or number of one that is here. */
export const takenInCloud = (table: TableName, name: unknown): string =>
  `The cloud still has another ${CALLED[table] ?? 'record called'} “${String(name)}”. Sync again; if this stays, change one of the two.`;
