import { getSettings } from '#data/settings/settingsStore';
import type { TaxSubmitResult } from '#services/tax/invoice';
import { reportStoredSale } from '#services/tax/storedSales';
import { analyticsService } from '#services/usage/analyticsService';
import type { LedgerDraft, LedgerTxnRow } from '#shared/records/documents';
import type { BillFigures } from '#shared/rules/bill';
import type { BillKind } from './billKinds';
import type { BillDraft } from './draft';
import type { CartRow } from './rows';

/** A bill as it was when Save was pressed. */
export interface EnteredBill<Draft extends BillDraft = BillDraft> {
  kind: BillKind;
  draft: Draft;
  figures: BillFigures<CartRow>;
}

/** What a receipt prints. */
export interface SavedBill extends EnteredBill {
  /** The reference that it is stored under, by which the shop finds it again. */
  ref: string;
  /** The number that the tax authority gave the sale, if it took it. */
  authorityInvoiceNumber?: string;
}

/** Where a stored bill goes next. */
export interface SavedBillServices {
  /** Reports a stored sale to the tax authority that the settings name. */
  submitTaxInvoice(sale: LedgerTxnRow): Promise<TaxSubmitResult>;
  /** Prints a bill that was just stored. Nobody waits for it. */
  printReceipt(bill: SavedBill): void;
}

export const trackNewSale = ({ total, items }: Pick<LedgerDraft, 'total' | 'items'>): void =>
  analyticsService.track('sale_completed', { value: total, currency: 'PKR', item_count: items.length });

/**
 * Reports a bill that was stored as waiting for that, and then prints it if the shop prints by itself. Answers the bill
 * as its receipt has it.
 */
export async function reportAndPrint(
  bill: SavedBill,
  isToReport: boolean,
  services: SavedBillServices,
): Promise<SavedBill> {
  const authorityInvoiceNumber = isToReport
    ? await reportStoredSale(bill.ref, services.submitTaxInvoice)
    : bill.authorityInvoiceNumber;
  const reported = { ...bill, authorityInvoiceNumber };
  if (getSettings().txnEntry.autoPrintOnSave) services.printReceipt(reported);
  return reported;
}
