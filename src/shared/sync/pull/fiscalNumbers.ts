// A sale that another till edits arrives as the deletion of the old one and as a new one of the same number. What the tax
// authority has answered to it is known only here, and waits in `app_kv` in between.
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
