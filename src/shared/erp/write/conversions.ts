import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerDraft, LedgerSource, NonLedgerDocRow, NonLedgerDraft } from '../../records/documents';
import { calendarDay, todayStr } from '../../rules/dates';
import { COMPLETED, CONVERSIONS, DOC_KINDS } from '../../rules/documentKinds';
import { readStored } from '../read/storedDocument';
import { madeFrom, originOf, partyDisplayName } from './documentRows';
import { quotedTo } from './quotes';
import { buildDocumentDelete } from './removals';
import { updateRow } from './rowStatements';

/** Closes the document that a new one is made from in the same write, so that two windows can't both convert it. */
export async function closeConverted(
  exec: ErpExecutor,
  { table, pk }: LedgerSource,
  made: LedgerDraft | NonLedgerDraft,
  createdBy: number,
): Promise<SqlStatement[]> {
  const { offered: offer } = await readStored(exec, { table, pk });
  if (!offer || offer.status === COMPLETED || !isOffered(made, offer)) throw new Error(CONVERTED_BEFORE);
  // Only a new party may take the place of one that was deleted.
  if ((made.partyId ?? 0) !== offer.partyId && (await partyDisplayName(exec, offer))) throw new Error(CONVERTED_BEFORE);
  if (table === 'sales') return buildDocumentDelete(exec, { table, pk }, createdBy);
  return [
    updateRow('quotes', pk, {
      ...quotedTo(DOC_KINDS[made.docKey].isSale, made.partyId, await partyDisplayName(exec, made)),
      status: COMPLETED,
      updated_at: new Date().toISOString(),
    }),
  ];
}

/** Whether a document is what its offer says, of the same day, or of today if that year is closed. */
const isOffered = (made: LedgerDraft | NonLedgerDraft, offer: NonLedgerDocRow): boolean =>
  CONVERSIONS[offer.docKey].some((docKey) => docKey === made.docKey) &&
  [calendarDay(offer.date), todayStr()].includes(made.date) &&
  dealOf(made) === dealOf(offer) &&
  // What was received with a proforma is only booked with its invoice.
  ([undefined, offer.total].includes(offer.balance) ||
    (made.balance === offer.balance && made.paymentMethod === offer.paymentMethod));

const dealOf = ({
  items,
  total,
  discount = 0,
  tax = 0,
  taxRate = 0,
}: LedgerDraft | NonLedgerDocRow | NonLedgerDraft): string =>
  JSON.stringify([
    ...[total, discount, tax, taxRate],
    ...items.map((line, place) => {
      const { itemId, qty, unitId, price, soldQty, soldUnit, storedLine = place } = line;
      const { discountPct, discountAmt, taxRate, taxAmt } = line;
      return [itemId, qty, unitId, price, soldQty, soldUnit, storedLine, discountPct, discountAmt, taxRate, taxAmt];
    }),
  ]);

/** Opens the estimate or order again that became a document which is deleted, unless another till's is left. */
export async function reopenConverted(exec: ErpExecutor, edited: LedgerSource): Promise<SqlStatement[]> {
  const origin = await originOf(exec, { edited });
  if (!origin || (await madeFrom(exec, origin)).length > 1) return [];
  return [
    {
      sql: `UPDATE quotes SET status = 'Open', updated_at = ? WHERE status = ?
        AND id = (SELECT key FROM records WHERE uid = ? AND record_table = 'quotes')`,
      params: [new Date().toISOString(), COMPLETED, origin],
    },
  ];
}

/** Completes an estimate or order that something was made from, also where another till has edited it since. */
export const keepCompleted = (uid: string, origin: string): SqlStatement => ({
  sql: `UPDATE quotes SET status = ? FROM records
    WHERE uid IN (?, ?) AND record_table = 'quotes' AND quotes.id = records.key AND (${CONVERTED})`,
  params: [COMPLETED, uid, origin],
});

const CONVERTED = ['sales', 'purchases', 'quotes']
  .map((table) => `EXISTS (SELECT 1 FROM ${table} AS made WHERE made.made_from = uid)`)
  .join(' OR ');

const CONVERTED_BEFORE =
  'This document has been converted, changed or deleted in the meantime, so nothing was saved. Look at the list again.';
