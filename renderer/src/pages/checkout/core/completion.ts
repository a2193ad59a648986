import { formatRs, postNewSaleAction } from '#data/books';
import type { ToastMessage } from '#kit/toasts/notify';
import { missingPctCodeWarning } from '#services/tax/storedSales';
import { analyticsService } from '#services/usage/analyticsService';
import type { LedgerDraft } from '#shared/records/documents';
import type { CartDraft } from './cart';
import type { SaleFigures } from './figures';
import { ledgerDraftOf } from './posting';

/** A sale as it was when the cashier pressed Save. */
export interface EnteredSale {
  draft: CartDraft;
  figures: SaleFigures;
}

/** What a receipt prints. */
export interface CompletedSale extends EnteredSale {
  /** The reference that it is stored under, by which the shop finds it again. */
  ref: string;
  /** The number that the tax authority gave the sale, if it took it. */
  authorityInvoiceNumber?: string;
}

type Notify = (message: ToastMessage) => void;

/**
 * Stores a sale under the next free reference. Nothing is answered when it was refused; the cashier has been told why.
 */
export async function storeSale({ draft, figures }: EnteredSale, notify: Notify): Promise<LedgerDraft | undefined> {
  const warning = missingPctCodeWarning(
    figures.rows.flatMap(({ item }) => item ?? []),
    'this sale will still complete',
  );
  if (warning) notify(warning);
  const sale = ledgerDraftOf(draft, figures);
  const ref = await postNewSaleAction(sale);
  if (ref === undefined) return undefined;
  const posted = { ...sale, ref };

  notify({
    title: 'Sale completed',
    body: [posted.ref, formatRs(figures.grandTotal), draft.party.trim()].filter(Boolean).join(' · '),
  });
  analyticsService.track('sale_completed', {
    value: figures.grandTotal,
    currency: 'PKR',
    item_count: posted.items.length,
  });
  return posted;
}
