// Another till's edit of a sale arrives as a deletion and a new sale. Meanwhile its tax report waits in `app_kv`.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import { str } from '../../records/values';
import { note, noted } from '../../db/noted';
import { TAX_COLUMNS } from '../onlyHere';
import type { Values } from './cloudRows';

const NOTED = 'sync.onlyHere.';

/** The number of a deleted sale may be given again on another day. A service may add a time to a day. */
const nameOf = ({ reference_no, date }: Values): string => `${NOTED}${str(date).slice(0, 10)}.${str(reference_no)}`;

/** For the transaction that deletes the sale. */
export const noteFiscalNumber = (sale: Values): SqlStatement[] => {
  if (sale.tax_authority_status === 'not_applicable') return [];
  const known = Object.fromEntries(TAX_COLUMNS.map((column) => [column, sale[column] ?? null]));
  return [note(nameOf(sale), JSON.stringify(known))];
};

/** The columns to store with a new sale. */
export async function notedFiscalNumber(exec: ErpExecutor, sale: Values): Promise<Values> {
  return JSON.parse((await noted(exec, nameOf(sale))) ?? '{}');
}
