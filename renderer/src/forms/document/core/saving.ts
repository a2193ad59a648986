import {
  getNonLedgerDocs,
  getTxnByRef,
  isLedgerDocKey,
  nextFormattedRef,
  postLedgerTxnAction,
  postNewProformaAction,
  postNewSaleAction,
  postNonLedgerDocAction,
  storedNow,
  txnsByKind,
} from '#data/books';
import { dropDraft } from '#data/drafts/drafts';
import {
  amountsOf,
  bankAccountOf,
  buildItems,
  dateOf,
  isBoxRow,
  ledgerDraftOf,
  leftOverOf,
  paymentOf,
  receiptToPrint,
  reportAndPrint,
  trackNewSale,
} from '../../bill';
import type { CartRow, EnteredBill, EntryServices, SavedBillServices } from '../../bill';
import { isTaxIntegrationActive } from '#services/tax/integration';
import { fiscalNumberOf, missingPctCodeWarning, unreportedReason } from '#services/tax/storedSales';
import {
  isLedgerDoc,
  type DocKey,
  type LedgerDocKey,
  type LedgerDraft,
  type LedgerLine,
  type NonLedgerDocKey,
  type StoredDoc,
} from '#shared/records/documents';
import { num } from '#shared/records/values';
import { withoutDust } from '#shared/rules/amounts';
import { DOC_KINDS, isPayment } from '#shared/rules/documentKinds';
import { isOnCredit } from '#shared/rules/paymentMethods';
import { DEFAULTS } from '#shared/settings/defaults';
import { keepsGoneParty, partyIdOf, type DocumentDraft } from './draft';

type Entered = EnteredBill<DocumentDraft>;
type Origin = NonNullable<Parameters<typeof postLedgerTxnAction>[1]>;

/**
 * The stored document that a draft replaces. There is none if it was deleted, and the draft is then stored as a new one.
 * A proforma may be gone because it was sold, and the books refuse it then.
 *
 * When another window has edited the document, it is stored anew, so its old source handle is gone too. Then its
 * reference is still there. Such a draft is posted with the old handle, and the books refuse it. Stored as a new
 * document, it would count twice.
 */
export function editedDoc({ opened }: DocumentDraft): StoredDoc | undefined {
  if (!opened) return undefined;
  const { doc } = opened;
  const hasSuccessor = (): boolean =>
    isLedgerDoc(doc)
      ? getTxnByRef(doc.ref) !== undefined
      : getNonLedgerDocs(doc.docKey).some(({ ref }) => ref === doc.ref);
  return doc.docKey === 'proforma' || storedNow(doc) || hasSuccessor() ? doc : undefined;
}

/** Stores a draft, reports a new invoice and starts the print. If that fails, the user is told, and the answer is false. */
export async function saveDocument(entered: Entered, services: EntryServices & SavedBillServices): Promise<boolean> {
  const printed = withoutLeftOver(entered);
  const { kind, draft, figures } = entered;
  const edited = editedDoc(draft);
  const isNewSale = kind.isInvoice && !edited;
  const isToReport = isNewSale && isTaxIntegrationActive();
  const items = figures.rows.flatMap(({ item }) => item ?? []);
  const warning = isNewSale && missingPctCodeWarning(items, 'this will still save');
  if (warning) services.notify(warning);

  const origin = { source: edited?.__src, draftId: edited ? undefined : draft.id };
  const ref = isLedgerDocKey(kind.docKey)
    ? await applyLedgerEffects(
        {
          ...postedAs(kind.docKey, entered),
          keepsParty: keepsGoneParty(draft),
          taxAuthorityPending: isToReport,
          receipt: receiptToPrint(printed),
        },
        origin,
        edited,
      )
    : await persistNonLedger(kind.docKey, entered, origin, edited);
  if (ref === undefined) return false;
  // The editor may have gone meanwhile, and left the draft to the next one.
  dropDraft(draft.id);
  if (isNewSale) trackNewSale({ total: figures.grandTotal, items: linesOf(entered) });
  const corrected = kind.isInvoice && edited ? getTxnByRef(ref) : undefined;
  const unreported = corrected?.reportedWith && unreportedReason(corrected);
  if (unreported) services.notify({ title: 'Correction not reported', body: unreported, intent: 'warning' });
  const authorityInvoiceNumber = corrected && fiscalNumberOf(corrected);
  await reportAndPrint({ ...printed, ref, authorityInvoiceNumber }, isToReport, services);
  return true;
}

/** The bill as it is printed: what its party's account keeps was paid for another total, and is no change. */
const withoutLeftOver = (bill: Entered): Entered => ({
  ...bill,
  draft: { ...bill.draft, received: String(withoutDust(num(bill.draft.received) - leftOverOf(bill))) },
});

/**
 * Only boxes are converted to base units here, and what was stored in them, as the till does, which moved what its unit held
 * that day. The books convert all other units when they change the stock.
 */
const inBaseUnits =
  ({ draft: { opened } }: Entered) =>
  (row: CartRow): boolean =>
    isBoxRow(row) || opened?.doc.items[row.storedLine ?? -1]?.soldQty !== undefined;

const linesOf = (entered: Entered): LedgerLine[] => buildItems(entered.figures, inBaseUnits(entered));

const nextRefOf = (docKey: DocKey): string =>
  nextFormattedRef(docKey, [], DEFAULTS.docNumberFormats[docKey]?.prefix ?? '');

const postedAs = (docKey: LedgerDocKey, entered: Entered): Omit<LedgerDraft, 'ref'> =>
  entered.kind.kind === 'payment'
    ? paymentDraftOf(docKey, entered)
    : ledgerDraftOf(docKey, entered, inBaseUnits(entered));

/** A payment has no rows and no sums but its amount, and can't be on credit. */
function paymentDraftOf(docKey: LedgerDocKey, { kind, draft, figures }: Entered): Omit<LedgerDraft, 'ref'> {
  const { paymentMethod } = draft;
  return {
    docKey,
    type: kind.txnTitle,
    date: dateOf(draft, kind),
    partyId: partyIdOf(draft),
    items: [],
    total: figures.grandTotal,
    balance: 0,
    paymentMethod: isOnCredit(paymentMethod) ? 'cash' : paymentMethod,
    ...bankAccountOf(draft),
  };
}

/** Answers the reference that the books show the document under. */
async function applyLedgerEffects(
  draft: Omit<LedgerDraft, 'ref'>,
  origin: Origin,
  edited?: StoredDoc,
): Promise<string | undefined> {
  const { docKey, partyId, total } = draft;
  // Another till may take the next number at the same moment. This action then tries the one after it.
  if (DOC_KINDS[docKey].table === 'sales' && !edited) return postNewSaleAction(draft, origin);
  // The books number a payment when it is stored.
  const ref = isPayment(docKey) ? '' : (edited?.ref ?? nextRefOf(docKey));
  if (!(await postLedgerTxnAction({ ...draft, ref }, origin))) return undefined;
  if (edited) return edited.ref;
  return ref || (txnsByKind(docKey).findLast((one) => one.partyId === partyId && one.total === total)?.ref ?? '');
}

async function persistNonLedger(
  docKey: NonLedgerDocKey,
  entered: Entered,
  origin: Origin,
  edited?: StoredDoc,
): Promise<string | undefined> {
  const { kind, draft } = entered;
  const doc = {
    date: dateOf(draft, kind),
    partyId: draft.partyId ?? 0,
    keepsParty: keepsGoneParty(draft),
    items: linesOf(entered),
    ...amountsOf(entered),
    ...(docKey === 'proforma' && paymentOf(entered)),
    receipt: receiptToPrint(entered),
  };
  if (docKey === 'proforma' && !edited) return postNewProformaAction(doc, origin);
  const ref = edited?.ref ?? nextRefOf(docKey);
  return (await postNonLedgerDocAction({ ...doc, docKey, ref }, origin)) ? ref : undefined;
}
