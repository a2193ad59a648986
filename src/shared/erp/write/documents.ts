import type { WriteHandlers } from './handler';

type DocumentKind = 'postLedgerTxn' | 'removeLedgerTxn' | 'postNonLedgerDoc' | 'removeNonLedgerDoc' | 'setSaleTaxAuthorityStatus';

function notYet(): never {
  throw new Error('Documents can’t be saved yet.');
}

export const documentWrites: WriteHandlers<DocumentKind> = {
  postLedgerTxn: notYet,
  removeLedgerTxn: notYet,
  postNonLedgerDoc: notYet,
  removeNonLedgerDoc: notYet,
  setSaleTaxAuthorityStatus: ({ saleRef, status, invoiceNo, error }) => ({
    statements: [
      {
        sql: `UPDATE sales SET tax_authority_status = ?, tax_authority_invoice_no = ?, tax_authority_error = ? WHERE reference_no = ?`,
        params: [status, invoiceNo, error, saleRef],
      },
    ],
    domains: ['ledger'],
  }),
};
