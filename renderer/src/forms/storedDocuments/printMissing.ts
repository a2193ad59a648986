import {
  ensureHistory,
  findStoredSale,
  getNonLedgerDocs,
  isHistoryLoaded,
  isLedgerDocKey,
  txnsByKind,
} from '#data/books';
import { reasonOf } from '#kit/dialogs/runAction';
import { notify } from '#kit/toasts/notify';
import { autoPrintStored, giveUpReceipts } from '#services/printing';
import { receiptOfStored, type DueReceipt, type MissingReceipt, type Payment } from '#shared/printing/dueReceipts';
import type { LedgerTxnRow, StoredDoc } from '#shared/records/documents';
import { missingReceiptOf } from './reprint';

/**
 * Prints all missing receipts from their stored documents, on the printer that is now the one for receipts. After a
 * failure the others stay missing, because the same printer would fail again.
 */
export async function printMissing(): Promise<void> {
  const receipts = (await globalThis.api?.printing.takeMissing().catch(() => [])) ?? [];
  for (const [place, receipt] of receipts.entries()) {
    let doc: StoredDoc | undefined;
    try {
      doc = await findStored(receipt);
    } catch (error) {
      return void giveUpReceipts(receipts.slice(place), reasonOf(error));
    }
    if (!doc) tellGone(receipt);
    else if (!(await printStored(receipt, doc))) return leave(receipts.slice(place + 1), receipt);
  }
}

/** Prints the receipt of a stored sale of the till once more, or for the first time if it is missing. */
export async function printSaleAgain(sale: LedgerTxnRow, paid?: Payment): Promise<void> {
  const receipt = { ...receiptOfStored(sale), ...paid, isFromTill: true };
  await printStored((await missingAs(receipt)) ?? receipt, sale);
}

/** The toast gives the reason of the last one, which should be the newest. */
async function leave(others: readonly DueReceipt[], failed: DueReceipt): Promise<void> {
  await giveUpReceipts(others, (await missingAs(failed))?.reason);
}

/** The receipt as the host lists it, if it is missing. */
async function missingAs({ label }: DueReceipt): Promise<MissingReceipt | undefined> {
  const missing = await globalThis.api?.printing.listMissing().catch(() => undefined);
  return missing?.find((one) => one.label === label);
}

const printStored = (receipt: DueReceipt, doc: StoredDoc): Promise<boolean> =>
  autoPrintStored(receipt, () => missingReceiptOf(receipt, doc));

/** A till's window finds its sales without the history, which other documents need. */
async function findStored({ docKey, ref }: DueReceipt): Promise<StoredDoc | undefined> {
  if (docKey === 'sale-invoices') return findStoredSale(ref);
  await ensureHistory();
  if (!isHistoryLoaded()) throw new Error("The shop's documents could not be read. Try again.");
  const docs: readonly StoredDoc[] = isLedgerDocKey(docKey) ? txnsByKind(docKey) : getNonLedgerDocs(docKey);
  return docs.find((doc) => doc.ref === ref);
}

function tellGone({ label }: DueReceipt): void {
  void globalThis.api?.printing.forgetMissing([label]).catch(() => undefined);
  notify({
    title: `${label} isn't in the books any more`,
    body: 'Its receipt was not printed.',
    intent: 'warning',
  });
}
