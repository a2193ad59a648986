/*
 * Sets out how sales, purchases and quotes are kept: the fields they need, the records they refer
 * to, the name under which their lines are sent, and the steps that run around a change. Sales and
 * purchases hand their lines to the stock code through one shared function, which takes the
 * direction from the document's key; quotes have no such step. Payments are child rows of their
 * document, so sales and purchases drop and show them through the same helpers.
 */
import { num } from '#shared/records/values';
import { openBalance } from '#shared/rules/balances';
import type { Books, Row } from './books';
import { moveStockOfLines } from './items';
import { recordsIn, withFields, type Kind } from './kind';
import { PAYMENTS, docKeyOf } from './payments';
import { remove, save, show } from './records';
import { grantShares, grantedOf, passSharesOn } from './shares';

/**
 * Multiplied by the `sign` of the call: a sale invoice gives -1 with sign 1, and 1 with sign -1,
 * so the opposite sign undoes what the document did to the stock.
 */
const STOCK_SIGN = { 'sale-invoices': -1, proforma: 0, 'sale-return': 1, 'purchase-bills': 1, 'purchase-return': -1 };

const REFERENCE = { field: 'reference_no', as: 'number' } as const;

export const SALES: Kind = {
  name: 'sales',
  needs: ['reference_no', 'customer', 'biller_id', 'biller', 'total', 'grand_total', 'paymentmethod'],
  references: { customer_id: 'companies' },
  unique: REFERENCE,
  lines: { sentAs: 'sale_items', defaults: { morning: 0, evening: 0, afternoon: 0 } },
  book: moveStock,
  stored(sale, { books, sent }) {
    const [details, known] = [recordsIn(sent.bank_details), books.childrenOf(sale)];
    const payments = recordsIn(sent.payments);
    // Payments and bank details are matched by place. With one known payment and two sent, the
    // first takes over the known id and the second goes in without one.
    payments.forEach((payment, place) =>
      save(books, PAYMENTS, { ...payment, id: known[place]?.id, sale_id: sale.id, bank_detail: details[place] }),
    );
    // A repeated create, because the first answer was lost. The document was edited in between.
    if (sent.client_uid)
      for (const dropped of known.slice(payments.length)) remove(books, PAYMENTS, dropped, { told: false });
  },
  removed: removePayments,
  show: (books, sale) => ({ payments: paymentsOf(books, sale) }),
};

export const PURCHASES: Kind = {
  name: 'purchases',
  needs: ['reference_no', 'supplier', 'warehouse_id', 'note', 'grand_total'],
  references: { supplier_id: 'companies' },
  unique: REFERENCE,
  lines: { sentAs: 'purchase_items' },
  // An update sends a return's total without its sign.
  complete: (row) => withFields(row, { grand_total: signed(row, num(row.fields.grand_total)) }),
  book: moveStock,
  stored: ({ id }, { books }) => grantShares(books, id),
  removed(books, row) {
    removePayments(books, row);
    grantShares(books, row.id);
  },
  replaced: passSharesOn,
  show(books, row) {
    // For a return with a total of -500 and 200 paid, the balance is worked out from 500 and 200;
    // only the shown `paid` gets the minus.
    const paid = row.tally + grantedOf(books, row);
    return {
      paid: signed(row, paid),
      payment_status: openBalance(Math.abs(num(row.fields.grand_total)), paid) > 0 ? 'pending' : 'paid',
      payments: paymentsOf(books, row),
    };
  },
};

/** Estimates, orders and delivery challans, which move nothing. */
export const QUOTES: Kind = {
  name: 'quotes',
  needs: ['reference_no', 'customer', 'biller', 'total', 'grand_total'],
  references: { customer_id: 'companies', supplier_id: 'companies' },
  unique: REFERENCE,
  lines: { sentAs: 'items' },
};

function moveStock(books: Books, document: Row, sign: 1 | -1): void {
  const direction = STOCK_SIGN[docKeyOf(document)];
  if (direction !== 0) moveStockOfLines(books, document, sign * direction);
}

/** Each till deletes the payments of a deleted document itself, so the feed doesn't list them. */
function removePayments(books: Books, document: Row): void {
  for (const payment of books.childrenOf(document)) remove(books, PAYMENTS, payment, { told: false });
}

const paymentsOf = (books: Books, document: Row) =>
  books.childrenOf(document).map((payment) => show(books, PAYMENTS, payment));

/**
 * Taking the absolute value first makes it harmless to sign twice: both 500 and -500 become -500
 * for a return.
 */
const signed = (purchase: Row, amount: number): number =>
  docKeyOf(purchase) === 'purchase-return' ? -Math.abs(amount) : amount;
