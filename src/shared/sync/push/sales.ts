// Sale invoices, sale returns and proforma invoices, each with its lines and payments.
import type { Row } from '../../db/rows';
import { SALE_STATUS } from '../../erp/codes';
import { partsOf, pick, signed, type BookFields } from './fields';
import { MONEY_IN, SALE_SOURCE, type DocumentPayment } from './payments';
import { takeRenamed } from './renamed';
import { creates, type Building } from './task';

const SALE_TASK = {
  logAs: 'syncSales',
  noun: 'sale',
  table: 'sales',
  isNamed: true,
  record: saleRecord,
  writeBack: takeRenamed('sales', 'syncSales'),
} as const;

/**
 * `IS NOT` and `IS` split the table without gap or overlap: a sale whose status is null goes with
 * the first task, where `<>` would leave it out of both. The unary plus keeps SQLite from choosing
 * an index on the status.
 */
export const SALES = [
  creates({ ...SALE_TASK, name: 'Sales', only: `+sale_status IS NOT '${SALE_STATUS.proforma}'` }),
  creates({
    ...SALE_TASK,
    name: 'Proforma Invoices',
    only: `+sale_status IS '${SALE_STATUS.proforma}'`,
  }),
];

async function saleRecord(sale: Row<'sales'>, { exec, refs }: Building) {
  // One flag decides the sign for the lines and the totals alike, so they can't disagree. Unit
  // prices and payment amounts are sent as stored.
  const isReturn = sale.sale_status?.toLowerCase() === SALE_STATUS.return;
  // Translated once and repeated on each payment, so the sale and its payments name the same
  // customer.
  const customer_id = await refs.party(sale, 'customer_id');

  const lineRecord = async (line: Row<'sale_items'>) =>
    ({
      ...(await refs.line(line)),
      ...pick(line, 'product_code product_name unit_price net_unit_price item_tax tax_rate_id discount item_discount'),
      ...signed(pick(line, 'quantity subtotal unit_quantity'), isReturn),
      warehouse_id: line.warehouse_id ?? sale.warehouse_id,
      product_unit_code: line.product_unit_code,
    }) satisfies BookFields<'sale_items', 'sale_id'>;
  const paymentRecord = (payment: Row<'payments'>) =>
    ({
      ...pick(payment, 'date reference_no amount paid_by created_by type'),
      customer_id,
    }) satisfies DocumentPayment<'customer_id'>;
  // Dated and annotated from the sale, not from the payment. Both lists are built from the same
  // payments in the same order, so each bank detail stands at the place of its payment.
  const bankDetail = (payment: Row<'payments'>) => ({
    type: MONEY_IN,
    timestamp: sale.date,
    price: payment.amount,
    source: SALE_SOURCE,
    created_by: payment.created_by,
    notes: sale.note,
  });

  const lines = await partsOf(exec, 'sale_items', 'sale_id', sale.id);
  const payments = await partsOf(exec, 'payments', 'sale_id', sale.id);
  return {
    ...pick(sale, 'reference_no customer biller_id biller date warehouse_id sale_status payment_status'),
    ...pick(sale, 'paymentmethod created_by hash sync'),
    customer_id,
    ...signed(pick(sale, 'total grand_total paid total_discount order_discount total_tax order_tax'), isReturn),
    sale_items: await Promise.all(lines.map(lineRecord)),
    payments: payments.map(paymentRecord),
    bank_details: payments.map(bankDetail),
  } satisfies BookFields<'sales'>;
}
