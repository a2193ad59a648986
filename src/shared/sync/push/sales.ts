// Sale invoices, sale returns and proforma invoices, each with its lines and payments.
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { SALE_STATUS } from '../../erp/codes';
import { isLostName } from '../lostRecords';
import type { SyncRun } from '../run';
import { partsOf, pick, signed, type BookFields } from './fields';
import { legExtensions, legOf } from './legs';
import { pendingCreateOf } from './pendingCreates';
import { MONEY_IN, SALE_SOURCE, keepPaymentIds, type DocumentPayment } from './payments';
import { takeRenamed } from './renamed';
import { bulk, creates, nth, type Answer, type Building } from './task';

type Sale = Row<'sales'>;

const SALE_TASK = {
  logAs: 'syncSales',
  noun: 'sale',
  table: 'sales',
  route: bulk('sales'),
  alwaysNamed: true,
  record: saleRecord,
  writeBack,
} as const;

export const SALES = creates({ ...SALE_TASK, name: 'Sales', only: `+sale_status IS NOT '${SALE_STATUS.proforma}'` });

export const PROFORMA_INVOICES = creates({
  ...SALE_TASK,
  name: 'Proforma Invoices',
  only: `+sale_status IS '${SALE_STATUS.proforma}'`,
});

async function saleRecord(sale: Sale, building: Building) {
  const { exec, refs, knowsExtensions } = building;
  const isReturn = sale.sale_status?.toLowerCase() === SALE_STATUS.return;
  const customer_id = await refs.party(sale, 'customer_id');

  const lineRecord = async (line: Row<'sale_items'>) =>
    ({
      ...(await refs.line(line)),
      ...pick(line, 'product_code product_name unit_price net_unit_price item_tax tax_rate_id discount item_discount'),
      ...signed(pick(line, 'quantity subtotal unit_quantity'), isReturn),
      warehouse_id: line.warehouse_id ?? sale.warehouse_id,
      product_unit_code: line.product_unit_code,
      ...(knowsExtensions &&
        pick(line, 'tax discount_percentage serial_no batch_no expiry_date mfg_date base_quantity')),
    }) satisfies BookFields<'sale_items', 'sale_id'>;
  const paymentRecord = async (payment: Row<'payments'>) =>
    ({
      ...pick(payment, 'date reference_no amount paid_by created_by type'),
      customer_id,
      ...(knowsExtensions && { ...pick(payment, 'cheque_no note'), ...(await lostNameOf(exec, payment)) }),
    }) satisfies DocumentPayment<'customer_id'>;
  const bankDetail = async (payment: Row<'payments'>) => ({
    type: MONEY_IN,
    timestamp: sale.date,
    price: payment.amount,
    source: SALE_SOURCE,
    created_by: payment.created_by,
    notes: sale.note,
    ...(knowsExtensions && legExtensions(await legOf(building, 'payments', payment.id))),
  });

  const lines = await partsOf(exec, 'sale_items', 'sale_id', sale.id);
  const payments = await partsOf(exec, 'payments', 'sale_id', sale.id);
  return {
    ...pick(sale, 'reference_no customer biller_id biller date warehouse_id sale_status payment_status'),
    ...pick(sale, 'paymentmethod created_by hash sync'),
    customer_id,
    ...signed(pick(sale, 'total grand_total paid total_discount order_discount total_tax order_tax'), isReturn),
    ...(knowsExtensions && pick(sale, 'note order_tax_id')),
    sale_items: await Promise.all(lines.map(lineRecord)),
    payments: await Promise.all(payments.map(paymentRecord)),
    bank_details: await Promise.all(payments.map(bankDetail)),
  } satisfies BookFields<'sales'>;
}

/** Other tills have a payment that the cloud has lost too, and must know it when it comes back inside its sale. */
async function lostNameOf(exec: ErpExecutor, { id }: Row<'payments'>): Promise<{ client_uid?: string }> {
  const sent = await pendingCreateOf(exec, 'payments', id);
  return isLostName(sent?.client_uid) ? { client_uid: sent?.client_uid } : {};
}

function writeBack(sale: Sale, answer: Answer, run: SyncRun): SqlStatement[] {
  return [
    ...takeRenamed('sales', 'syncSales')(sale, answer, run),
    ...keepPaymentIds(sale.id, nth(answer.payment_ids, 0)),
  ];
}
