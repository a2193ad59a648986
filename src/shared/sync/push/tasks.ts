import { ACCOUNTS, BANK_ENTRIES } from './accounts';
import { UNIT_CONVERSIONS } from './conversions';
import { DELETED_EXPENSE_CATEGORIES, DELETIONS } from './deletions';
import { EXPENSES, EXPENSE_CATEGORIES } from './expenses';
import { ADJUSTMENTS, ITEMS } from './items';
import { BRANDS, CATEGORIES, PARTIES, UNITS } from './masterData';
import { DEPOSITS, PAYMENTS } from './payments';
import { PURCHASES } from './purchases';
import { QUOTATIONS } from './quotes';
import { REPLACEMENTS } from './replacements';
import { SALES } from './sales';
import { STAFF_TASKS } from './staff';
import type { PushTask } from './task';

/**
 * All that is pushed, in its order: parents before the rows that name them, and what frees a number, code or name in
 * the cloud before what may take it.
 */
export const PUSH_TASKS: readonly PushTask[] = [
  ...REPLACEMENTS,
  ...DELETIONS,
  ...PARTIES,
  ...CATEGORIES,
  ...UNITS,
  UNIT_CONVERSIONS,
  ...ACCOUNTS,
  ...BANK_ENTRIES,
  ...EXPENSE_CATEGORIES,
  ...BRANDS,
  ...ITEMS,
  ...PURCHASES,
  ADJUSTMENTS,
  ...EXPENSES,
  DELETED_EXPENSE_CATEGORIES,
  ...STAFF_TASKS,
  ...SALES,
  ...PAYMENTS,
  DEPOSITS,
  ...QUOTATIONS,
];
