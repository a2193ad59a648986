// The records that move money through a leg.
import { PURCHASE_STATUS, SALE_STATUS } from '#shared/erp/codes';
import { num, str, word } from '#shared/records/values';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { isByCheque } from '#shared/rules/paymentMethods';
import { record } from '../endpoint';
import { moveMoney, showLeg, withLeg } from './accounts';
import { Refusal } from '../endpoint';
import type { Books, Fields, Row } from './books';
import type { Kind } from './kind';
import { remove } from './records';
import { bookShares, grantShares, noteOf } from './shares';

/** Which document a row of the sales or the purchases is. */
export function docKeyOf({ kind, fields }: Row) {
  if (kind === 'purchases')
    return str(fields.status).toLowerCase() === PURCHASE_STATUS.return ? 'purchase-return' : 'purchase-bills';
  const status = str(fields.sale_status).toLowerCase();
  if (status === SALE_STATUS.proforma) return 'proforma';
  return status === SALE_STATUS.return ? 'sale-return' : 'sale-invoices';
}

/** The payment of a return is stored with the direction of a sale or purchase, but its money goes back. */
const MONEY_SIGN = { 'sale-invoices': 1, proforma: 1, 'sale-return': -1, 'purchase-bills': -1, 'purchase-return': 1 };

/** Cheques, and the payments made with a document, which come down inside it. */
export const PAYMENTS: Kind = {
  name: 'payments',
  needs: ['amount', 'paid_by', 'reference_no', 'created_by', 'type'],
  references: { sale_id: 'sales', purchase_id: 'purchases', customer_id: 'companies', supplier_id: 'companies' },
  listOf: ({ sale_id, purchase_id }) => (sale_id || purchase_id ? null : 'payments'),
  complete(row, arrival) {
    const { sale_id, purchase_id, amount, type, paid_by, reference_no } = row.fields;
    const document = documentOf(arrival.books, row.fields);
    const docKey = document && docKeyOf(document);
    const sign = docKey ? MONEY_SIGN[docKey] : type === 'out' ? -1 : 1;
    const isWithDocument = docKey !== undefined && !isByCheque(word(paid_by, 'cash'));
    return withLeg({ ...row, parent: num(sale_id) || num(purchase_id) || null }, arrival, {
      price: sign * num(amount),
      notes: isWithDocument ? { t: DOC_KINDS[docKey].txnTitle, r: str(reference_no) } : { t: 'Cheque Cleared' },
      impliesCash: isWithDocument && docKey !== 'proforma',
    });
  },
  book(books, row, sign) {
    moveMoney(books, row, sign);
    if (row.parent !== null) books.restamp(row.parent);
  },
  stored(row, { books }) {
    const document = documentOf(books, row.fields);
    if (row.parent !== null && !document) remove(books, PAYMENTS, row);
    if (document?.kind === 'purchases') countOwnPayments(books, document);
  },
  show: showLeg('payments'),
};

const documentOf = (books: Books, { sale_id, purchase_id }: Fields): Row | undefined =>
  books.live('sales', sale_id) ?? books.live('purchases', purchase_id);

/** A bill stays paid when its cheque is deleted from the list of cheques. Tills do the same. */
function countOwnPayments(books: Books, bill: Row): void {
  const paid = books.childrenOf(bill).reduce((sum, { fields }) => sum + num(fields.amount), 0);
  books.count(bill.id, Math.max(0, paid - bill.tally));
  grantShares(books, bill.id);
}

const isPaymentOut = ({ type }: Fields): boolean => num(type) === 1;

/** Payments in and out. */
export const DEPOSITS: Kind = {
  name: 'deposits',
  needs: ['amount', 'type', 'company_id', 'created_by', 'updated_by'],
  references: { company_id: 'companies' },
  listOf: (fields) => (isPaymentOut(fields) ? 'payments-out' : 'deposits'),
  complete(row, arrival) {
    const [sign, docKey] = isPaymentOut(row.fields) ? ([-1, 'payment-out'] as const) : ([1, 'payment-in'] as const);
    // Only here the `notes` of a bank detail are those of the leg.
    const detail = record(arrival.sent.bank_detail);
    const sent = { ...arrival.sent, bank_detail: { leg_notes: detail.notes, ...detail } };
    const movement = { price: sign * num(row.fields.amount), notes: { t: DOC_KINDS[docKey].txnTitle } };
    return withLeg(row, { ...arrival, sent }, { ...movement, impliesCash: false });
  },
  book(books, row, sign) {
    moveMoney(books, row, sign);
    if (isPaymentOut(row.fields)) bookShares(books, row, sign);
  },
  show: (books, row) => ({
    ...showLeg('deposits')(books, row),
    ...(isPaymentOut(row.fields) && { note: noteOf(books, row) }),
  }),
};

export const EXPENSES: Kind = {
  name: 'expenses',
  needs: ['amount', 'reference', 'created_by'],
  references: { category_id: 'expense_categories', brand_id: 'brands', purchase_id: 'purchases' },
  complete(row, arrival) {
    const { category_id } = row.fields;
    // Its till keeps the category at the next feed, and sends both.
    if (category_id && !arrival.books.has('expense_categories', category_id))
      throw new Refusal(422, 'Its category was deleted on another till and comes back with the next sync');
    const amount = num(row.fields.amount);
    const notes = { t: 'Expense', r: str(row.fields.reference) };
    const paid = withLeg(row, arrival, { price: -amount, notes, impliesCash: true });
    return amount > 0 ? paid : { ...paid, account: null };
  },
  book: moveMoney,
  show: showLeg('expenses'),
};
