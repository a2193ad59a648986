// Cheques, the payments made with documents, and payments in and out.
import type { Row } from '../../db/rows';
import { decodePurchaseAllocations, encodePurchaseAllocations, type PurchaseAllocation } from '../../erp/notes';
import { LEG_OF } from '../unsent';
import { cloudTime, pick, stripLocalCols, type BookFields } from './fields';
import { Waiting } from './references';
import { creates, notBuilt, updates, type Building } from './task';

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

/** A payment of a document names that one only, and its party. Its cheque may follow in an update. */
export type DocumentPayment<Named extends 'sale_id' | 'purchase_id' | 'customer_id' | 'supplier_id'> = BookFields<
  'payments',
  'id' | 'cheque_no' | 'note' | Exclude<'sale_id' | 'purchase_id' | 'customer_id' | 'supplier_id', Named>
>;

export const PAYMENTS = [
  creates({
    ...PAYMENT_TASK,
    name: 'Payments',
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
  }),
  creates({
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
  }),
  // The payments of a sale that were not sent inside it, because they were added later.
  creates({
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
  }),
  // Sends the status of a document's settled cheque, which no other request carries.
  updates({
    ...PAYMENT_TASK,
    name: 'Payment Updates',
    logAs: 'syncPaymentUpdates',
    only: '(+sale_id IS NOT NULL OR +purchase_id IS NOT NULL AND +remote_id IS NOT NULL)',
    record: async (payment, building) => ({
      id: idOf(payment),
      ...stripLocalCols(payment, 'last_updated'),
      sale_id: await building.refs.of('sales', payment, 'sale_id'),
      purchase_id: await building.refs.of('purchases', payment, 'purchase_id'),
      customer_id: await building.refs.party(payment, 'customer_id'),
      supplier_id: await building.refs.party(payment, 'supplier_id'),
      pos_paid: payment.pos_paid ?? 0,
      pos_balance: payment.pos_balance ?? 0,
    }),
  }),
];

/** A payment that was sent inside its sale gets its cloud id from the pull. */
function idOf({ id, remote_id }: Payment): number {
  if (remote_id === null) throw new Waiting(`payment ${id} has no remote_id yet`);
  return remote_id;
}

/** The entry by which a payment moved an account, or null. Throws `Waiting` for an account that was never sent. */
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

/** The note of a payment to a supplier, with the cloud's ids of the bills that it paid. */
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
