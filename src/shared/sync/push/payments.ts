// Cheques, the payments made with documents, and payments in and out.
import type { Row } from '../../db/rows';
import { decodePurchaseAllocations, encodePurchaseAllocations, type PurchaseAllocation } from '../../erp/notes';
import { isPlainObject } from '../../settings/merge';
import { LEG_OF, isEdited } from '../unsent';
import { cloudTime, pick, stripLocalCols, type BookFields } from './fields';
import { References } from './references';
import { cloudIdOf, creates, dueRow, notBuilt, nth, updates, type Building, type RowTask } from './task';

type Payment = Row<'payments'>;

/** The `type` of a payment's bank detail is a direction. A deposit's has the deposit's own, where 0 is money in. */
export const MONEY_IN = 1;
const MONEY_OUT = 0;

/** The `source` of a bank detail: what moved the money. */
export const SALE_SOURCE = 3;
const DEPOSIT_SOURCE = 9;
const PAID_SOURCE = 23;
const RECEIVED_SOURCE = 24;

export const OF_NO_DOCUMENT = '+sale_id IS NULL AND +purchase_id IS NULL';

const PAYMENT_TASK = { table: 'payments', noun: 'payment' } as const;
const skipping = (what: string) => notBuilt('POST /api/sync/payments-bulk', what);

/**
 * A payment of a document names that one only, and its party. The number and status of its cheque follow in an update,
 * where the service doesn't take them with the payment.
 */
export type DocumentPayment<Named extends 'sale_id' | 'purchase_id' | 'customer_id' | 'supplier_id'> = BookFields<
  'payments',
  'id' | 'cheque_no' | 'note' | Exclude<'sale_id' | 'purchase_id' | 'customer_id' | 'supplier_id', Named>
>;

export const PAYMENTS = creates({
  ...PAYMENT_TASK,
  name: 'Payments',
  logAs: 'syncpayments',
  notBuilt: skipping('payments'),
  only: OF_NO_DOCUMENT,
  record: async (payment, building) =>
    ({
      sale_id: null,
      customer_id: await building.refs.party(payment, 'customer_id'),
      supplier_id: await building.refs.party(payment, 'supplier_id'),
      ...pick(payment, 'date reference_no amount paid_by created_by cheque_no note'),
      type: payment.type || 'received',
      ...(await bankDetailOf(payment, building)),
    }) satisfies BookFields<'payments', 'id' | 'purchase_id'>,
});

export const PURCHASE_PAYMENTS = creates({
  ...PAYMENT_TASK,
  name: 'Purchase Payments',
  logAs: 'syncPurchasePayments',
  notBuilt: skipping('purchase payments'),
  only: '+purchase_id IS NOT NULL',
  editFollows: true,
  record: async (payment, building) =>
    ({
      purchase_id: await building.refs.of('purchases', payment, 'purchase_id'),
      supplier_id: await building.refs.party(payment, 'supplier_id'),
      ...pick(payment, 'date reference_no amount paid_by created_by'),
      type: payment.type || 'paid',
    }) satisfies DocumentPayment<'purchase_id' | 'supplier_id'>,
});

/** The payments of a sale that were not sent inside it, because they were added later. */
export const SALE_PAYMENTS = creates({
  ...PAYMENT_TASK,
  name: 'Sale Payments',
  logAs: 'syncSalePayments',
  notBuilt: skipping('sale payments'),
  only: '+sale_id IS NOT NULL AND +purchase_id IS NULL',
  editFollows: true,
  record: async (payment, building) =>
    ({
      sale_id: await building.refs.of('sales', payment, 'sale_id'),
      customer_id: await building.refs.party(payment, 'customer_id'),
      ...pick(payment, 'date reference_no amount paid_by created_by'),
      type: payment.type || 'received',
      ...(await bankDetailOf(payment, building)),
    }) satisfies DocumentPayment<'sale_id' | 'customer_id'>,
});

const WITHOUT_ID = `${isEdited('payments')} AND +sale_id IS NOT NULL AND +remote_id IS NULL`;

/**
 * A cheque that was sent inside its sale may be settled before the till knows its cloud id, which the update needs.
 * This task fetches it.
 */
export const SALE_PAYMENT_IDS: RowTask = {
  name: 'Sale Payment Ids',
  logAs: 'syncPaymentUpdates',
  noun: 'payment',
  table: 'payments',
  due: WITHOUT_ID,
  async pack(key, exec) {
    const payment = await dueRow(exec, 'payments', WITHOUT_ID, key);
    const saleId = payment?.sale_id;
    if (!saleId) return null;
    const remoteId = await new References(exec).of('sales', payment, 'sale_id');
    return {
      row: payment,
      route: { method: 'GET', path: `/api/sync/sales-detail?ids=${remoteId}` },
      record: async () => null,
      async settle(exec, answer) {
        const sale = nth(answer.data, 0);
        const payments: unknown[] = isPlainObject(sale) && Array.isArray(sale.payments) ? sale.payments : [];
        // They come in the order in which they were sent.
        const ids = payments.map((one, position) => ({
          sql: `UPDATE payments SET remote_id = ? WHERE +remote_id IS NULL
            AND id = (SELECT id FROM payments WHERE sale_id = ? ORDER BY id LIMIT 1 OFFSET ?)`,
          params: [cloudIdOf(isPlainObject(one) && one.id), saleId, position],
        }));
        await exec.writeTx(ids);
        return ids.length > 0;
      },
    };
  },
};

/**
 * Sends the status of a document's cheque when it was settled. The cheque can't be replaced by a new payment, since
 * only this request carries a status.
 */
export const PAYMENT_UPDATES = updates({
  ...PAYMENT_TASK,
  name: 'Payment Updates',
  logAs: 'syncPaymentUpdates',
  only: `NOT (${OF_NO_DOCUMENT}) AND +remote_id IS NOT NULL`,
  record: async (payment, building) => ({
    id: payment.remote_id,
    ...stripLocalCols(payment, 'last_updated'),
    sale_id: await building.refs.of('sales', payment, 'sale_id'),
    purchase_id: await building.refs.of('purchases', payment, 'purchase_id'),
    customer_id: await building.refs.party(payment, 'customer_id'),
    supplier_id: await building.refs.party(payment, 'supplier_id'),
    pos_paid: payment.pos_paid ?? 0,
    pos_balance: payment.pos_balance ?? 0,
  }),
});

/**
 * The money leg: the entry by which a payment or deposit moved an account's balance. Null when it moved none. Throws
 * `Waiting` for an account that was never sent.
 */
async function legOf({ exec, refs }: Building, owner: 'payments' | 'deposits', id: number) {
  const [leg] = await exec.query<Row<'bank_go'>>(
    `SELECT * FROM bank_go WHERE item_id = ? AND ${LEG_OF[owner]} ORDER BY id`,
    [id],
  );
  const a_id = leg ? await refs.of('accounts', leg, 'a_id', 'its bank_go account') : null;
  return leg && a_id ? { ...leg, a_id } : null;
}

async function bankDetailOf(payment: Payment, building: Building) {
  const leg = await legOf(building, 'payments', payment.id);
  if (!leg) return {};
  const paid = payment.sale_id === null && payment.type === 'out';
  const received = payment.sale_id === null ? RECEIVED_SOURCE : SALE_SOURCE;
  return {
    bank_detail: {
      a_id: leg.a_id,
      item_id: payment.id,
      source: paid ? PAID_SOURCE : received,
      type: paid ? MONEY_OUT : MONEY_IN,
      price: leg.price ?? payment.amount,
    },
  };
}

export const DEPOSITS = creates({
  name: 'Deposits',
  logAs: 'syncdeposits',
  noun: 'deposit',
  table: 'deposits',
  async record(deposit, building) {
    const date = cloudTime(deposit.date);
    const leg = await legOf(building, 'deposits', deposit.id);
    const bank_detail = leg && {
      ...pick(leg, 'a_id created_by notes'),
      item_id: deposit.id,
      price: deposit.amount,
      type: deposit.type,
      source: DEPOSIT_SOURCE,
      timestamp: date,
    };
    return {
      ...stripLocalCols(deposit, 'updated_at', 'only_shares_moved', 'made_from'),
      date,
      company_id: await building.refs.party(deposit, 'company_id', 'company'),
      note: await noteOf(deposit, building),
      ...(bank_detail && { bank_detail }),
    };
  },
});

/**
 * The note of a payment to a supplier says which bills it paid, here by their cloud ids. An amount for a bill that was
 * deleted is set against none.
 */
async function noteOf({ note }: Row<'deposits'>, { refs }: Building): Promise<string | null> {
  const shares = decodePurchaseAllocations(note);
  if (shares.length === 0) return note;
  const sent: PurchaseAllocation[] = [];
  for (const { id: purchase_id, amt } of shares) {
    const id = await refs.of('purchases', { purchase_id }, 'purchase_id');
    if (id) sent.push({ id, amt });
  }
  return encodePurchaseAllocations(sent);
}
