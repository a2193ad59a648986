import { formatRs, reportSaleAction } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { ToastMessage } from '#kit/toasts/notify';
import { isLedgerDoc, type LedgerTxnRow, type StoredDoc } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';

/** Has a stored sale reported, and answers the authority's number. Whatever goes wrong, the sale stands. */
export async function reportStoredSale(ref: string): Promise<string | undefined> {
  const answer = await reportSaleAction(ref);
  console.info('Tax authority sync result', answer);
  return answer?.ok ? answer.invoiceNumber : undefined;
}

/** What the tax authority doesn't know of a stored sale, if it should. A sale is reported only once. */
export function unreportedReason(doc: StoredDoc): string | undefined {
  if (!isLedgerDoc(doc)) return undefined;
  const { taxAuthorityStatus, taxAuthorityError, reportedWith } = doc;
  switch (taxAuthorityStatus) {
    case 'failed':
      return `Not reported to the tax authority: ${taxAuthorityError || 'it gave no reason'}`;
    case 'pending':
      return `The tax authority hasn't confirmed this sale${taxAuthorityError ? `: ${taxAuthorityError}` : '.'}`;
    case 'synced':
      return reportedWith && correctionOf(reportedWith);
    default:
      return undefined;
  }
}

const correctionOf = ({ total, tax }: NonNullable<LedgerTxnRow['reportedWith']>): string =>
  `This sale was reported to the tax authority with a total of ${formatRs(total)} and ${formatRs(tax)} tax. Its correction wasn't.`;

/** The authority's number for a stored sale, as long as it stands for the sums that a print would show beside it. */
export const fiscalNumberOf = (doc: StoredDoc): string | undefined =>
  (isLedgerDoc(doc) && !doc.reportedWith && doc.taxAuthorityInvoiceNo) || undefined;

/**
 * The warning that FBR won't take a sale of these items as they are, if so. `stillDoes` says what happens all the same,
 * such as "this sale will still complete".
 */
export function missingPctCodeWarning(items: readonly ItemRow[], stillDoes: string): ToastMessage | undefined {
  const { status, integrationType } = getSettings().taxIntegration;
  if (status !== 'active' || integrationType !== 'FBR') return undefined;
  const names = findFbrItemsMissingPctCode(items);
  if (names.length === 0) return undefined;
  const which = names.length > 1 ? 'these items' : 'this item';
  return {
    title: 'Missing FBR PCT Code',
    body: `${names.join(', ')} — ${stillDoes}, but won't sync to FBR until a PCT Code is set on ${which}.`,
    intent: 'warning',
  };
}

const findFbrItemsMissingPctCode = (items: readonly ItemRow[]): string[] =>
  items.filter(({ pctCode }) => !pctCode).map(({ name }) => name || 'Unnamed item');
