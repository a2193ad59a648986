/*
 * Describes, as plain config objects, each cloud list of single rows that is pulled: where it is
 * fetched, which columns name rows of other tables, and which hooks work out what can't be copied.
 * Control lies elsewhere, so the order of `PULL_ENTITIES` is what puts referenced rows in place
 * first. `overrides` hooks give column values, while `along` hooks give SQL statements that belong
 * with the row. Rows that move money use `along` to build their `bank_go` leg through
 * `upsertPulledBankGoLeg`, with the sign telling money in from money out.
 */
import { DEFAULT_WAREHOUSE_ID, MONEY_LEG_TYPE } from '../../erp/codes';
import { num, str, word } from '../../records/values';
import { DOC_KINDS } from '../../rules/documentKinds';
import { isByCheque } from '../../rules/paymentMethods';
import { cloudId } from '../ids';
import type { Values } from './cloudRows';
import { applyPulledUnitConversions, itemValues, putBarcodes } from './items';
import { upsertPulledBankGoLeg } from './legs';
import type { Arrival, PullEntityConfig } from './pullEntity';
import { names, needs, remapFk, type Intake } from './references';
import { reckonPaid, sharesByLocalKeys } from './shares';
import { CUSTOM_ROLES } from './staff';
import { pulledBalance, upsertPulledProductStock } from './totals';

/**
 * Key path to the page count in an answer such as `{ total_pages: 3 }`; the nested one reads `{
 * pagination: { total_pages: 3 } }`.
 */
const PAGES = ['total_pages'];
const NESTED_PAGES = ['pagination', 'total_pages'];

const categoryPull: PullEntityConfig = {
  table: 'categories',
  path: '/api/categories',
  cursorFields: ['updated_at'],
  references: { parent_id: needs('categories') },
  knownBy: ['name'],
};

const expenseCategoryPull: PullEntityConfig = {
  table: 'expense_categories',
  path: '/api/expense-categories',
  totalPagesPath: PAGES,
  references: { parent_id: needs('expense_categories'), account_id: names('accounts') },
  knownBy: ['name'],
};

/**
 * Units, categories and brands stand earlier in the list, so that the references here find local
 * rows. The deletion feed clears the cursor of this table to have stock pulled afresh.
 */
const PRODUCTS: PullEntityConfig = {
  table: 'products',
  path: '/api/products',
  cursorFields: ['updated_at'],
  totalPagesPath: PAGES,
  matchByLocalId: true,
  naturalKey: 'code',
  knownBy: ['code', 'name', 'unit'],
  references: {
    unit: needs('units'),
    sale_unit: names('units'),
    purchase_unit: names('units'),
    secondary_unit_id: names('units'),
    category_id: names('categories'),
    brand: names('brands'),
  },
  overrides: itemValues,
  along: putBarcodes,
  after: upsertPulledProductStock,
};

/**
 * `PAYMENTS_OUT` spreads this object and lands in the same table, so a change here reaches both
 * lists and the hooks must handle both directions.
 */
const paymentsIn: PullEntityConfig = {
  table: 'deposits',
  path: '/api/deposits',
  responseKey: 'data',
  cursorFields: ['updated_at'],
  totalPagesPath: NESTED_PAGES,
  references: { company_id: needs('companies', 0) },
  overrides: (intake, { row }) => sharesByLocalKeys(intake, row),
  async along(intake, { row, values, stored, key }) {
    // A row that comes without a type keeps the direction of the stored one: nothing sent and 1
    // stored still means money out, with sign -1.
    const isOut = num(values.type ?? stored?.values.type) === 1;
    const label = { t: DOC_KINDS[isOut ? 'payment-out' : 'payment-in'].txnTitle };
    const { note: before = null } = stored?.values ?? {};
    // The default steps in only for a missing note. A null that was sent stays null, and so counts
    // as a change from a stored text.
    const { note = before } = values;
    // Bills are reckoned again only when the note differs, so pulling an unchanged payment twice
    // doesn't count it twice. For a new row `before` is null.
    return [
      ...(await upsertPulledBankGoLeg(intake, { table: 'deposits', key, sign: isOut ? -1 : 1, label }, row)),
      ...(note === before ? [] : reckonPaid(before, note)),
    ];
  },
};

/** Their notes name bills, so they are pulled after those. */
export const PAYMENTS_OUT: PullEntityConfig = {
  ...paymentsIn,
  name: 'payments_out',
  path: '/api/payments',
  cursorFields: undefined,
};

/** The lists of single rows, each after those that it names. Categories stand twice, as a parent may come later. */
export const PULL_ENTITIES: readonly PullEntityConfig[] = [
  {
    table: 'companies',
    path: '/api/companies',
    responseKey: 'data',
    cursorFields: ['last_updated'],
    totalPagesPath: NESTED_PAGES,
    knownBy: ['name', 'phone'],
  },
  categoryPull,
  categoryPull,
  {
    table: 'brands',
    path: '/api/brands',
    cursorFields: ['last_updated'],
    naturalKey: 'name',
    knownBy: ['name'],
  },
  {
    table: 'accounts',
    path: '/api/accounts',
    pk: 'a_id',
    cursorFields: ['updated_at'],
    references: { biller_id: needs('billers') },
    // The balance is worked out from the sent row and the stored one together. Like stock, it is a
    // total whose cursor the deletion feed clears.
    overrides: (intake, { row, stored }) => pulledBalance(intake, row, stored),
  },
  {
    table: 'units',
    path: '/api/units',
    totalPagesPath: PAGES,
    knownBy: ['name'],
    atEnd: applyPulledUnitConversions,
  },
  PRODUCTS,
  paymentsIn,
  {
    // Cheques. Their list goes by a cheque's date, so a cursor would hide one that is dated back.
    table: 'payments',
    path: '/api/sync/payments-changes',
    totalPagesPath: PAGES,
    references: { customer_id: needs('companies'), supplier_id: needs('companies') },
    // Payments that belong to a document come in through `putPayments`, which looks them up by
    // these columns. A cloud id left here could tie a cheque to an unrelated local document.
    overrides: () => ({ sale_id: null, purchase_id: null }),
    along(intake, { row, key }) {
      const label = { t: isByCheque(word(row.paid_by, 'cash')) ? 'Cheque Cleared' : 'Payment' };
      // The type is a word in this list, not the number that deposits use. Whatever isn't 'out'
      // counts as money in.
      return upsertPulledBankGoLeg(intake, { table: 'payments', key, sign: row.type === 'out' ? -1 : 1, label }, row);
    },
  },
  CUSTOM_ROLES,
  { table: 'tax_rates', path: '/api/tax-rates', totalPagesPath: PAGES },
  { table: 'billers', path: '/api/billers', totalPagesPath: PAGES },
  expenseCategoryPull,
  expenseCategoryPull,
  {
    table: 'expenses',
    path: '/api/expenses',
    totalPagesPath: PAGES,
    references: {
      category_id: needs('expense_categories'),
      purchase_id: names('purchases'),
      brand_id: names('brands'),
    },
    overrides: () => ({ warehouse_id: DEFAULT_WAREHOUSE_ID }),
    along(intake, { row, key }) {
      const label = { t: 'Expense', r: str(row.reference) };
      return upsertPulledBankGoLeg(intake, { table: 'expenses', key, sign: -1, label }, row);
    },
  },
  {
    table: 'bank_go',
    path: '/api/sync/bank-entries-changes',
    responseKey: 'bank_entries',
    totalPagesPath: PAGES,
    references: { a_id: needs('accounts') },
    overrides: bankEntryValues,
  },
];

/**
 * Settles `item_id`, which means a row of `bank_go` only for entries of the money leg type.
 */
async function bankEntryValues(intake: Intake, { row, values }: Arrival): Promise<Values | null> {
  // Only an explicit null ends here; a row whose values lack the account altogether goes on.
  if (values.a_id === null) return null;
  // The cloud's `item_id` is a key of its own, so it is emptied here rather than left to point at
  // whichever local row has that number.
  if (num(row.type) !== MONEY_LEG_TYPE || cloudId(row.item_id) === null) return { item_id: null };
  // The money that a loan entry moved. Here a `source` would make it one side of a transfer.
  const entry = await remapFk(intake, row, { item_id: needs('bank_go') });
  // A null from `remapFk` is passed on as it is, so no half-mapped entry comes out.
  return entry && { ...entry, source: null };
}
