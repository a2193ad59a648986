import { getSettings } from '#data/settings/settingsStore';
import { reportStoredSale } from '#services/tax/storedSales';
import { analyticsService } from '#services/usage/analyticsService';
import type { LedgerDraft, ReceiptToPrint } from '#shared/records/documents';
import { num } from '#shared/records/values';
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

/** A stored bill, from which its receipt is printed. */
export interface SavedBill extends EnteredBill {
  /** The reference that the bill is stored under. */
  ref: string;
  savedAt: Date;
  /** The number that the tax authority gave the sale, if it accepted it. */
  authorityInvoiceNumber?: string;
}

/** Called for a bill after it is stored. */
export interface SavedBillServices {
  /** Hears that the tax authority is asked for its number. */
  onReport?(): void;
  /** Starts to print a bill that was just stored. */
  printReceipt(bill: SavedBill): void;
}

export const trackNewSale = ({ total, items }: Pick<LedgerDraft, 'total' | 'items'>): void =>
  analyticsService.track('sale_completed', { value: total, currency: 'PKR', item_count: items.length });

/**
 * Goes with the bill to the books, if the shop prints automatically. Whoever stores it knows then that a receipt is due,
 * and tells if this page goes before it has printed.
 */
export const receiptToPrint = ({ draft }: EnteredBill): ReceiptToPrint | undefined =>
  getSettings().txnEntry.autoPrintOnSave ? { received: num(draft.received) } : undefined;

/**
 * Reports a stored bill to the tax authority if `isToReport`, and then prints it if the shop prints automatically.
 * Answers the bill with the authority's number, as the receipt shows it.
 */
export async function reportAndPrint(
  bill: Omit<SavedBill, 'savedAt'>,
  isToReport: boolean,
  services: SavedBillServices,
): Promise<SavedBill> {
  const savedAt = new Date();
  const prints = getSettings().txnEntry.autoPrintOnSave;
  if (isToReport) services.onReport?.();
  const authorityInvoiceNumber = isToReport ? await reportStoredSale(bill.ref) : bill.authorityInvoiceNumber;
  const reported = { ...bill, savedAt, authorityInvoiceNumber };
  if (prints) services.printReceipt(reported);
  return reported;
}
