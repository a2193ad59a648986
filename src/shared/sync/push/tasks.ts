import { ACCOUNTS, ACCOUNT_UPDATES, BANK_ENTRIES, LOAN_SETTLEMENTS } from './accounts';
import { UNIT_CONVERSIONS } from './conversions';
import { DELETED_EXPENSE_CATEGORIES, DELETED_RECORDS, PRODUCT_DELETES } from './deletions';
import { EXPENSES, EXPENSE_CATEGORIES, EXPENSE_CATEGORY_UPDATES, EXPENSE_UPDATES } from './expenses';
import { ADJUSTMENTS, PRODUCTS, PRODUCT_UPDATES } from './items';
import {
  BRANDS,
  BRAND_UPDATES,
  CATEGORY,
  CATEGORY_UPDATES,
  COMPANIES,
  COMPANY_UPDATES,
  UNITS,
  UNIT_UPDATES,
} from './masterData';
import { DEPOSITS, PAYMENTS, PAYMENT_UPDATES, PURCHASE_PAYMENTS, SALE_PAYMENTS, SALE_PAYMENT_IDS } from './payments';
import { PURCHASES, PURCHASE_UPDATES } from './purchases';
import { QUOTATIONS, QUOTATION_UPDATES } from './quotes';
import { REPLACEMENTS } from './replacements';
import { PROFORMA_INVOICES, SALES } from './sales';
import { STAFF_TASKS } from './staff';
import type { PushTask } from './task';

/**
 * All that is pushed, in its order. Parents go before the rows that name them. What frees a number, code or name in the
 * cloud goes before what may take it: deletions first of all, and the edits of brands, items and quotations before
 * the new ones.
 */
export const PUSH_TASKS: readonly PushTask[] = [
  ...REPLACEMENTS,
  PRODUCT_DELETES,
  DELETED_RECORDS,
  COMPANIES,
  COMPANY_UPDATES,
  CATEGORY,
  CATEGORY_UPDATES,
  UNITS,
  UNIT_UPDATES,
  UNIT_CONVERSIONS,
  ACCOUNTS,
  ACCOUNT_UPDATES,
  BANK_ENTRIES,
  LOAN_SETTLEMENTS,
  EXPENSE_CATEGORIES,
  EXPENSE_CATEGORY_UPDATES,
  BRAND_UPDATES,
  BRANDS,
  PRODUCT_UPDATES,
  PRODUCTS,
  PURCHASES,
  PURCHASE_UPDATES,
  ADJUSTMENTS,
  EXPENSES,
  EXPENSE_UPDATES,
  DELETED_EXPENSE_CATEGORIES,
  ...STAFF_TASKS,
  SALES,
  PROFORMA_INVOICES,
  PAYMENTS,
  PURCHASE_PAYMENTS,
  SALE_PAYMENTS,
  SALE_PAYMENT_IDS,
  PAYMENT_UPDATES,
  DEPOSITS,
  QUOTATION_UPDATES,
  QUOTATIONS,
];
