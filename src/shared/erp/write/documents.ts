/*
 * Turns requests to post or remove documents into ordered lists of SQL statements, which the
 * handlers return to their caller. Editing mostly means deleting the stored document and inserting
 * the draft in its place, so the handlers read what they need of the old one while building the
 * list. Ledger documents pass their dates through assertOpen first and then go by kind to a
 * purchase, a sale or a payment; the others go to a quote or a proforma without that check.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { LedgerDraft } from '../../records/documents';
import { displayDateToDb } from '../../rules/dates';
import { isPayment } from '../../rules/documentKinds';
import { noteTillSale } from '../lastTillSale';
import { priceItemsOf } from './billedPrices';
import { keepTypedPhone } from './parties';
import { closeConverted, reopenConverted } from './conversions';
import { assertNumberFree, ledgerSourceDateIso, partyDisplayName, type MadeFrom } from './documentRows';
import { paymentsOfReplaced } from './editedPayments';
import type { SomeWrites } from './handler';
import { keepFigures } from './oldBills';
import { buildPayment } from './payments';
import { buildPurchaseInsert, paymentsOfEditedPurchase } from './purchases';
import { buildQuoteInsert, buildQuoteUpdate } from './quotes';
import { buildDocumentDelete } from './removals';
import { buildProformaInsert, buildSaleInsert, reportOfSale } from './sales';
import { paymentsOfNew } from './settlement';

/** Writes of the documents that move stock or money, and of those that record an offer or an intention. */
export const documentWrites = {
  async postLedgerTxn({ draft, source, converts }, { exec, createdBy, assertOpen }) {
    assertOpen(displayDateToDb(draft.date));
    // An edit has two dates to check: moving a document from March to April concerns both months.
    if (source) assertOpen(await ledgerSourceDateIso(exec, source));
    // A stored payment that stays a payment is edited by buildPayment alone, with none of the
    // steps below. A new payment, or one that replaces a document from another table, goes on to
    // buildLedgerInsert.
    if (source?.table === 'deposits' && isPayment(draft.docKey))
      return buildPayment(exec, draft, createdBy, { edited: source });
    const kept = await keepFigures(exec, { before: source, after: draft }, createdBy);
    // A bill from older books moves exactly what is given back of it, also more than today's stock.
    const isOld = kept.length > 0 || draft.keepsStock !== undefined;
    // Only the insert gets this copy; the other steps work from the draft as it was given.
    const moved = isOld ? { ...draft, allowNegativeStock: true } : draft;
    // The order counts: the stored document is deleted before its successor is inserted, and the
    // kept figures come after both.
    return [
      ...keepTypedPhone(draft),
      ...(converts ? await closeConverted(exec, converts, draft, createdBy) : []),
      ...(source ? await buildDocumentDelete(exec, source, createdBy) : []),
      ...(await buildLedgerInsert(exec, moved, createdBy, { edited: source, converts })),
      ...(await priceItemsOf(exec, { before: source, after: draft })),
      ...kept,
      ...(draft.isFromTill ? [noteTillSale(draft.ref)] : []),
    ];
  },

  async removeLedgerTxn({ source }, { exec, createdBy, assertOpen }) {
    assertOpen(await ledgerSourceDateIso(exec, source));
    return [
      ...(await reopenConverted(exec, source)),
      ...(await buildDocumentDelete(exec, source, createdBy)),
      ...(await priceItemsOf(exec, { before: source })),
      ...(await keepFigures(exec, { before: source }, createdBy)),
    ];
  },

  async postNonLedgerDoc({ draft, source, converts }, { exec, createdBy }) {
    // A proforma shares its numbers with sales, so it is checked against that table and not
    // against quotes.
    await assertNumberFree(exec, draft.docKey === 'proforma' ? 'sales' : 'quotes', draft, source);
    const name = await partyDisplayName(exec, draft, source);
    const closing = converts ? await closeConverted(exec, converts, draft, createdBy) : [];
    // A quote that stays one keeps its row and is updated. Turning it into a proforma, or a
    // proforma into a quote, takes the delete and insert below.
    if (source?.table === 'quotes' && draft.docKey !== 'proforma')
      return [...closing, ...(await buildQuoteUpdate(exec, source, draft, name))];
    return [
      ...closing,
      ...(source ? await buildDocumentDelete(exec, source, createdBy) : []),
      ...(draft.docKey === 'proforma'
        ? await buildProformaInsert(exec, draft, name, createdBy, { edited: source, converts })
        : await buildQuoteInsert(exec, draft, name, converts)),
    ];
  },

  async removeNonLedgerDoc({ source }, { exec, createdBy }) {
    return [...(await reopenConverted(exec, source)), ...(await buildDocumentDelete(exec, source, createdBy))];
  },

  // Only a sale that waits for an answer gets one. Another till's sale may have taken over the number meanwhile.
  setSaleTaxAuthorityStatus: ({ saleRef, status, invoiceNo, error }) => [
    {
      sql: `UPDATE sales SET tax_authority_status = ?, tax_authority_invoice_no = ?, tax_authority_error = ?
        WHERE reference_no = ? AND tax_authority_status = 'pending'`,
      params: [status, invoiceNo, error, saleRef],
    },
  ],
} satisfies SomeWrites;

/** Stores a ledger document with its money entry. */
async function buildLedgerInsert(
  exec: ErpExecutor,
  draft: LedgerDraft,
  createdBy: number,
  { edited: replaced, converts }: MadeFrom,
): Promise<SqlStatement[]> {
  const name = await partyDisplayName(exec, draft, replaced);
  switch (draft.docKey) {
    case 'purchase-bills':
    case 'purchase-return': {
      await assertNumberFree(exec, 'purchases', draft, replaced);
      // Stored payments are carried over only from a purchase. A draft that replaces anything else
      // is paid like a new one.
      const payments =
        replaced?.table === 'purchases' ? await paymentsOfEditedPurchase(exec, draft, replaced) : paymentsOfNew(draft);
      return buildPurchaseInsert(exec, draft, name, createdBy, { ...payments, edited: replaced, converts });
    }
    // Edits of stored payments have already returned in postLedgerTxn, so no source is passed on
    // here.
    case 'payment-in':
    case 'payment-out':
      return buildPayment(exec, draft, createdBy);
    default: {
      await assertNumberFree(exec, 'sales', draft, replaced);
      if (replaced?.table !== 'sales')
        return buildSaleInsert(exec, draft, name, createdBy, { ...paymentsOfNew(draft), converts });
      // This has to read the stored sale before its delete runs: if nothing is found,
      // paymentsOfReplaced treats the draft as new, and the way its payments were settled is lost.
      const settled = await paymentsOfReplaced(exec, draft, { table: 'sales', pk: replaced.pk });
      const report = await reportOfSale(exec, replaced.pk);
      return buildSaleInsert(exec, draft, name, createdBy, { ...settled, report, edited: replaced });
    }
  }
}
