import { isMet, type Need, type Right } from '../permissions/needs';
import { PERMISSION_ACTIONS, type PermissionGrid, type PermissionModuleKey } from '../permissions/permissions';
import type { BookTable } from './read/columns';
import { PURCHASE_PRICES } from './read/reading';

/** Any right in one of these modules: a form that adds a record reads as much as the list does. */
const anyIn = (...modules: PermissionModuleKey[]): Right[] =>
  modules.flatMap((module) => PERMISSION_ACTIONS.map((action): Right => `${module}.${action}`));

/** Their pages show, check or fill all of the books. */
const ALL = ['reports', 'utilities'] as const;

const GOODS = anyIn('items', 'sale', 'purchase', ...ALL);
/** What a party owes follows from its documents of all kinds, so whoever sees a party needs them, though not their lines. */
const TRADE = anyIn('parties', 'sale', 'purchase', 'cashbank', 'grow', ...ALL);

/** Who may read each table: roles with a page that needs it. Parts of a record go with it, unless they stand here. */
const READ_NEEDS: { readonly [Part in BookTable | typeof PURCHASE_PRICES]?: Need } = {
  companies: TRADE,
  products: GOODS,
  // What the shop earns follows from them. Whoever may store them sees them, so that no form puts others in their place.
  [PURCHASE_PRICES]: [...anyIn('purchase', ...ALL), 'items.add', 'items.edit'],
  categories: GOODS,
  brands: GOODS,
  units: GOODS,
  unit_conversions: GOODS,
  fiscal_year_closes: 'signedIn',
  sales: TRADE,
  sale_items: anyIn('sale', ...ALL),
  purchases: TRADE,
  purchase_items: anyIn('purchase', ...ALL),
  deposits: TRADE,
  quotes: anyIn('sale', 'purchase', ...ALL),
  adjustment_items: anyIn('items', ...ALL),
  expense_categories: anyIn('purchase', ...ALL),
  expenses: anyIn('purchase', ...ALL),
  // A bill names the bank that was paid into. What lies there follows from the entries.
  accounts: anyIn('sale', 'purchase', 'cashbank', ...ALL),
  bank_go: anyIn('cashbank', ...ALL),
  payments: anyIn('cashbank', ...ALL),
};

/** The tables that somebody may not read, and the purchase prices. */
export const closedTo = (rights: 'owner' | PermissionGrid): ReadonlySet<string> =>
  new Set(Object.entries(READ_NEEDS).flatMap(([table, need]) => (isMet(need, rights) ? [] : [table])));
