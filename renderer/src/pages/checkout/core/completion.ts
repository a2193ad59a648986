import { chargedRs, postNewSaleAction } from '#data/books';
import { changeOf, ledgerDraftOf, receiptToPrint, trackNewSale, unpaidOf, type EnteredBill } from '#forms/bill';
import type { ToastMessage } from '#kit/toasts/notify';
import { isTaxIntegrationActive } from '#services/tax/integration';
import { missingPctCodeWarning } from '#services/tax/storedSales';
import type { LedgerDraft } from '#shared/records/documents';

type Notify = (message: ToastMessage) => void;

/**
 * Stores a sale under the next free reference. If that fails, the cashier is told, and the answer is undefined. What is to be
 * given back, or is owed, stays on the screen until the next sale is stored or the till is left: the next customer's items are
 * often scanned while the coins are counted.
 */
export async function persistSale(
  entered: EnteredBill,
  notify: Notify,
  isNextStored: Promise<void>,
): Promise<LedgerDraft | undefined> {
  const { draft, figures } = entered;
  const warning = missingPctCodeWarning(
    figures.rows.flatMap(({ item }) => item ?? []),
    'this sale will still complete',
  );
  if (warning) notify(warning);
  // Every row is posted in its item's base unit.
  const draftedSale = ledgerDraftOf('sale-invoices', entered, () => true);
  const sale = {
    ...draftedSale,
    onlyInStock: !draftedSale.allowNegativeStock,
    taxAuthorityPending: isTaxIntegrationActive(),
    isFromTill: true,
    receipt: receiptToPrint(entered),
  };
  // Afterwards, the sale is on the party's account itself.
  const rest = changeOf(entered) ?? unpaidOf(entered);
  const ref = await postNewSaleAction(sale, { draftId: draft.id });
  if (ref === undefined) return undefined;
  const posted = { ...sale, ref };

  notify({
    title: 'Sale completed',
    body: [posted.ref, chargedRs(figures.grandTotal), rest, draft.party.trim()].filter(Boolean).join(' · '),
    ...(rest && { until: isNextStored }),
  });
  trackNewSale(posted);
  return posted;
}
