import type { LedgerDraft, LedgerTxnRow } from '../../../../src/shared/erp/documents';
import {
  SAMPLE_TXNS,
  formatRs,
  getTxnByRef,
  nextFormattedRef,
  postLedgerTxnAction,
  setSaleTaxAuthorityStatusAction,
} from '../../data';
import type { ToastMessage } from '../../kit/notify';
import { getSettings } from '../../settings/settingsStore';
import { analyticsService } from '../../usage/analyticsService';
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
  /** The number that the tax authority gave the sale, if it took it. */
  authorityInvoiceNumber?: string;
}

/** What a tax authority's service said to a sale. */
export type TaxAnswer = { ok: true; invoiceNumber?: string } | { ok: false; error?: string };

type Notify = (message: ToastMessage) => void;

/** Stores a sale under the next free reference. Nothing is answered when it was refused; the cashier has been told why. */
export async function storeSale({ draft, figures }: EnteredSale, notify: Notify): Promise<LedgerDraft | undefined> {
  warnOfMissingPctCodes(figures, notify);
  const posted = ledgerDraftOf(draft, figures, nextFormattedRef('sale-invoices', SAMPLE_TXNS, 'INV'));
  if (!(await postLedgerTxnAction(posted))) return undefined;

  notify({ title: 'Sale completed', body: [`#${draft.number}`, formatRs(figures.total), draft.party.trim()].filter(Boolean).join(' · ') });
  analyticsService.track('sale_completed', { value: figures.total, currency: 'PKR', item_count: posted.items.length });
  return posted;
}

/** Reports a stored sale and keeps the outcome with it. Answers the authority's number. Whatever goes wrong, the sale stands. */
export async function reportStoredSale(ref: string, submit: (sale: LedgerTxnRow) => Promise<TaxAnswer>): Promise<string | undefined> {
  try {
    const sale = getTxnByRef(ref);
    if (!sale) return undefined;
    const answer = await submit(sale);
    console.info('Tax authority sync result', answer);
    if (!answer.ok) {
      await setSaleTaxAuthorityStatusAction({ saleRef: ref, status: 'failed', error: answer.error });
      return undefined;
    }
    await setSaleTaxAuthorityStatusAction({ saleRef: ref, status: 'synced', invoiceNo: answer.invoiceNumber });
    return answer.invoiceNumber;
  } catch {
    // The sale keeps the status "pending" that it was stored with.
    return undefined;
  }
}

function warnOfMissingPctCodes({ rows }: SaleFigures, notify: Notify): void {
  const { status, integrationType } = getSettings().taxIntegration;
  if (status !== 'active' || integrationType !== 'FBR') return;
  const names = rows.flatMap(({ item }) => (item && !item.pctCode ? [item.name || 'Unnamed item'] : []));
  if (names.length === 0) return;
  const which = names.length > 1 ? 'these items' : 'this item';
  notify({
    title: 'Missing FBR PCT Code',
    body: `${names.join(', ')} — this sale will still complete, but won't sync to FBR until a PCT Code is set on ${which}.`,
    intent: 'warning',
  });
}
