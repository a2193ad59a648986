import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { TableName } from '../../db/rows';
import type { StoredPaymentMethod } from '../../records/money';
import { goesThroughBank } from '../../rules/paymentMethods';
import { A_TYPE_BANK, A_TYPE_LOAN, IS_CHEQUE, IS_PROFORMA } from '../codes';

/** Rows of one sort that a write names by their ids. */
export interface NamedRows {
  /** A needed row has to be there. One that is to be removed may be gone already. */
  kind: 'needed' | 'removed';
  sort: Sort;
  ids: number[];
  /** Selects, as `id`, what stored records name already. An edit may go on naming that after it has been deleted. */
  namedBefore: SqlStatement[];
}

/** Rows that must be there. An id of 0, null or none at all names no row. */
export const mustExist = (
  sort: Sort,
  ids: readonly (number | null | undefined)[],
  ...namedBefore: SqlStatement[]
): NamedRows => ({ kind: 'needed', sort, ids: [...new Set(ids.flatMap((id) => id || []))], namedBefore });

export const removes = (sort: Sort, id: number): NamedRows => ({ kind: 'removed', sort, ids: [id], namedBefore: [] });

/** Refuses an id that names nothing, or a row of another sort. One look-up by key, whatever the shop has stored. */
export async function checkNamedRows(exec: ErpExecutor, { kind, sort, ids, namedBefore }: NamedRows): Promise<void> {
  if (ids.length === 0) return;
  const { table, key = 'id', only, gone }: StoredAs = SORTS[sort];
  const rows = await exec.query<{ id: number; fits: number | null }>(
    `SELECT ${key} AS id, ${only?.where ?? 1} AS fits FROM ${table} WHERE ${key} IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
  if (only && rows.some(({ fits }) => !fits)) throw new Error(only.otherwise);
  if (kind === 'removed' || rows.length === ids.length) return;

  const named = await Promise.all(namedBefore.map(({ sql, params }) => exec.query<{ id: number }>(sql, params)));
  const known = new Set([...rows, ...named.flat()].map(({ id }) => id));
  if (!ids.every((id) => known.has(id))) throw new Error(gone);
}

interface StoredAs {
  table: TableName;
  key?: string;
  /** Where several sorts share the table: the condition that this sort meets, and the refusal of any other sort. */
  only?: { where: string; otherwise: string };
  /** The refusal of an id that names nothing. */
  gone: string;
}

const deleted = (name: string): string => `This ${name} has been deleted. Choose another one.`;
const unchangeable = (name: string): string => `This ${name} has been deleted, so it can’t be changed any more.`;

/** Saving a document that is gone would store it a second time, and count its stock and money twice. */
export const DOCUMENT_GONE = 'This document has been changed or deleted since you opened it. Open it again to edit it.';
/** Converting a proforma removes it, and brought back it could be sold again. */
const PROFORMA_GONE =
  'This proforma has been converted, changed or deleted since you opened it. Look at the list again.';
export const OTHER_DOCUMENT = 'This is another kind of document. Open it from its own list.';

const IS_OF_LOAN = `EXISTS (SELECT 1 FROM accounts WHERE accounts.a_id = bank_go.a_id AND a_type = '${A_TYPE_LOAN}')`;

export type Sort = keyof typeof SORTS;

const SORTS = {
  sale: { table: 'sales', only: { where: `NOT ${IS_PROFORMA}`, otherwise: OTHER_DOCUMENT }, gone: DOCUMENT_GONE },
  proforma: { table: 'sales', only: { where: IS_PROFORMA, otherwise: OTHER_DOCUMENT }, gone: PROFORMA_GONE },
  purchase: { table: 'purchases', gone: DOCUMENT_GONE },
  payment: { table: 'deposits', gone: DOCUMENT_GONE },
  quote: { table: 'quotes', gone: DOCUMENT_GONE },

  party: { table: 'companies', gone: deleted('party') },
  item: { table: 'products', gone: unchangeable('item') },
  material: { table: 'products', gone: 'A material that this item is made of has been deleted. Choose another one.' },
  category: { table: 'categories', gone: deleted('category') },
  brand: { table: 'brands', gone: deleted('brand') },
  unit: { table: 'units', gone: deleted('unit') },

  expense: { table: 'expenses', gone: unchangeable('expense') },
  expenseCategory: { table: 'expense_categories', gone: deleted('expense category') },
  cheque: {
    table: 'payments',
    only: { where: IS_CHEQUE, otherwise: 'This payment is not a cheque. Open its document to change it.' },
    gone: unchangeable('cheque'),
  },
  bankAccount: {
    table: 'accounts',
    key: 'a_id',
    only: { where: `a_type = '${A_TYPE_BANK}'`, otherwise: 'This is not a bank account. Choose one from the list.' },
    gone: deleted('account'),
  },
  loanAccount: {
    table: 'accounts',
    key: 'a_id',
    only: { where: `a_type = '${A_TYPE_LOAN}'`, otherwise: 'This is not a loan account. Choose one from the list.' },
    gone: 'This loan account no longer exists.',
  },
  moneyEntry: {
    table: 'bank_go',
    only: { where: `NOT ${IS_OF_LOAN}`, otherwise: 'This entry belongs to a loan. Delete it in its loan account.' },
    gone: unchangeable('entry'),
  },
  loanEntry: {
    table: 'bank_go',
    only: { where: IS_OF_LOAN, otherwise: 'This entry doesn’t belong to a loan. Delete it in its own account.' },
    gone: unchangeable('entry'),
  },
} satisfies Record<string, StoredAs>;

export const CHOOSE_BANK = 'Choose the bank account.';

/** Of bank payments only: a cash payment comes with the id of the cash account, which is no bank account. */
export const bankMustExist = (
  method: StoredPaymentMethod | undefined,
  accountId: number | undefined,
  ...namedBefore: SqlStatement[]
): NamedRows => mustExist('bankAccount', [goesThroughBank(method) ? accountId : null], ...namedBefore);
