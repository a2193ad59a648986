import { PAYMENT_METHODS, type PaymentMethod } from '../records/money';
import { isByCheque, isOnCredit } from '../rules/paymentMethods';

/** `accounts.a_type` of the accounts that the shop sees. */
export const A_TYPE_BANK = 'bank';
export const A_TYPE_CASH = 'cash';
export const A_TYPE_LOAN = 'loan';
export type AccountType = typeof A_TYPE_BANK | typeof A_TYPE_CASH | typeof A_TYPE_LOAN;

/** What the cloud holds as the party's name of a quotation for nobody. */
export const NO_PARTY_NAME = 'N/A';

/** The warehouse and the biller of everything that the shop stores. */
export const DEFAULT_WAREHOUSE_ID = 1;
export const DEFAULT_BILLER_ID = 1;

/**
 * `bank_go.type`: what a money entry belongs to, with that row's id in `item_id`. Null is a stand-alone entry or one
 * side of a transfer. Type 1 serves payment rows (of documents, and cheques) and settled loan entries, which
 * `isLoanLeg` tells apart.
 */
export const LOAN_ENTRY_TYPE = 0;
export const MONEY_LEG_TYPE = 1;
export const EXPENSE_LEG_TYPE = 2;
export const DEPOSIT_LEG_TYPE = 3;

/** `sales.sale_status` and `purchases.status`, which tell the kinds of document in one table apart. */
export const SALE_STATUS = { sale: 'completed', return: 'returned', proforma: 'performa_invoice' } as const;
/** SQL that tells whether a row of `sales` is a proforma. */
export const IS_PROFORMA = `lower(coalesce(sale_status, '')) = '${SALE_STATUS.proforma}'`;
export const PURCHASE_STATUS = { bill: 'received', return: 'returned' } as const;

/** SQL for whether a stored document adds its lines to the stock (1), takes them from it (-1) or leaves it alone (0). */
export const STOCK_SIGN = {
  sales: `CASE lower(sales.sale_status) WHEN '${SALE_STATUS.return}' THEN 1 WHEN '${SALE_STATUS.proforma}' THEN 0 ELSE -1 END`,
  purchases: `iif(lower(purchases.status) = '${PURCHASE_STATUS.return}', -1, 1)`,
} as const;

/** `adjustments.note` of stock given back to a bill from older books, which today's stock had in it already. */
export const OF_OLD_BILL = 'Bill from older books';

/** SQL for whether a row of `payments` pays a return. It has the direction of a sale, but its money goes back. */
export const IS_REFUND = `(EXISTS (SELECT 1 FROM sales WHERE id = payments.sale_id AND sale_status = '${SALE_STATUS.return}')
  OR EXISTS (SELECT 1 FROM purchases WHERE id = payments.purchase_id AND status = '${PURCHASE_STATUS.return}'))`;

/** SQL that tells whether a row of `payments` is a cheque that became a payment of its party, whatever its own note says. */
export const HAS_PAID = `EXISTS (SELECT 1 FROM records CROSS JOIN deposits ON made_from = uid
  WHERE record_table = 'payments' AND records.key = payments.id)`;

const methodsThat = (hold: (method: PaymentMethod) => boolean): string =>
  PAYMENT_METHODS.filter(hold)
    .map((method) => `'${method}'`)
    .join(', ');

/** SQL that tells whether a row of `payments` is a cheque. */
export const IS_CHEQUE = `paid_by IN (${methodsThat(isByCheque)})`;

/** SQL that tells whether a row of `payments` is money that changed hands, and not an amount left on credit. */
export const IS_NOT_ON_CREDIT = `paid_by NOT IN (${methodsThat(isOnCredit)})`;
