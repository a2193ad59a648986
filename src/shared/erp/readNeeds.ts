import { isMet, type Need, type Right } from '../permissions/needs';
import type { PermissionGrid, PermissionModuleKey } from '../permissions/permissions';
import type { BookTable } from './read/columns';
import { EXPENSE_NOTES, PURCHASE_PRICES } from './read/reading';

/** Their pages show, check or fill all of the books. */
const ALL = ['reports', 'utilities'] as const;

/** Whoever may view one of these modules. Without that right none of its pages opens, and no form on them. */
const viewersOf = (...modules: PermissionModuleKey[]): Right[] =>
  [...modules, ...ALL].map((module): Right => `${module}.view`);

const GOODS = viewersOf('items', 'sale', 'purchase');
/**
 * What a party owes, and what is open on its bills, follow from its documents of all kinds. So whoever sees either needs them,
 * though not their lines.
 */
const TRADE = viewersOf('parties', 'sale', 'purchase');

/** Who may read each table: roles with a page that needs it. Parts of a record go with it, unless they stand here. */
const READ_NEEDS: { readonly [Part in BookTable | typeof PURCHASE_PRICES | typeof EXPENSE_NOTES]?: Need } = {
  // A cheque names its party. What that owed when the shop began with it goes with the trade.
  companies: viewersOf('parties', 'sale', 'purchase', 'cashbank'),
  products: GOODS,
  // What the shop earns follows from them. Whoever may store them sees them, so that no form puts others in their place.
  [PURCHASE_PRICES]: [...viewersOf('purchase'), 'items.add', 'items.edit'],
  categories: GOODS,
  brands: GOODS,
  units: GOODS,
  unit_conversions: GOODS,
  fiscal_year_closes: 'signedIn',
  sales: TRADE,
  sale_items: viewersOf('sale'),
  purchases: TRADE,
  purchase_items: viewersOf('purchase'),
  deposits: TRADE,
  quotes: viewersOf('sale', 'purchase'),
  adjustment_items: viewersOf(),
  expense_categories: viewersOf('purchase'),
  expenses: viewersOf('purchase'),
  // Reports add up what was spent, and what lies in the bank. They say no more of it.
  [EXPENSE_NOTES]: ['purchase.view', 'utilities.view'],
  // A bill names the bank that was paid into. What lies there follows from the entries.
  accounts: viewersOf('sale', 'purchase', 'cashbank'),
  bank_go: viewersOf('cashbank'),
  // With these go the words of the entries above, and the numbers of the accounts.
  payments: ['cashbank.view', 'utilities.view'],
};

/** The tables that somebody may not read, and the purchase prices. */
export const closedTo = (rights: 'owner' | PermissionGrid): ReadonlySet<string> =>
  new Set(Object.entries(READ_NEEDS).flatMap(([table, need]) => (isMet(need, rights) ? [] : [table])));
