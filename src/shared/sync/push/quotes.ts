// Estimates, sale orders, delivery challans and purchase orders.
import type { Row } from '../../db/rows';
import { NO_PARTY_NAME } from '../../erp/codes';
import { partsOf, pick, type BookFields } from './fields';
import { takeRenamed } from './renamed';
import { creates, notBuilt, succeeded, updates, type Building } from './task';

export const QUOTATIONS = [
  // Sends changes of the header only. A quotation with other lines is replaced (`replacements.ts`).
  updates({
    name: 'Quotation Updates',
    logAs: 'syncQuoteUpdates',
    noun: 'quote',
    notBuilt: notBuilt('PUT /api/quotes/:id', 'quote updates'),
    table: 'quotes',
    only: 'lines_edited = 0',
    // The path takes the cloud's id, since the local one could name another quotation there.
    route: (quote) => ({ method: 'PUT', path: `/api/quotes/${quote.remote_id}` }),
    record: headerOf,
  }),
  creates({
    name: 'Quotations',
    logAs: 'syncquotes',
    noun: 'quote',
    notBuilt: notBuilt('POST /api/quotes', 'quotations'),
    table: 'quotes',
    route: { path: '/api/quotes' },
    // Lines are translated together, and if one of them has to wait for its item or unit, the
    // whole record fails. A quotation never goes with some of its lines missing.
    async record(quote, building) {
      const lineRecord = async (line: Row<'quote_items'>) =>
        ({
          ...(await building.refs.line(line)),
          ...pick(line, 'product_code product_name product_type option_id net_unit_price unit_price quantity item_tax'),
          ...pick(line, 'tax_rate_id tax discount item_discount subtotal serial_no real_unit_price product_unit_code'),
          ...pick(line, 'unit_quantity gst cgst sgst igst salesman_commission pgst padd_gst padv_tax pieces_in_box'),
          ...pick(line, 'scheme gst_type addgst_type discount_type'),
          warehouse_id: line.warehouse_id ?? quote.warehouse_id,
        }) satisfies BookFields<'quote_items', 'quote_id'>;
      const lines = await partsOf(building.exec, 'quote_items', 'quote_id', quote.id);
      return { ...(await headerOf(quote, building)), items: await Promise.all(lines.map(lineRecord)) };
    },
    // This route returns its id as `quote_id`. An answer that isn't a success gives false, so no
    // id is taken from it.
    idIn: (answer) => succeeded(answer) && answer.quote_id,
    // Clears `lines_edited` only if `updated_at` is still what was sent. If the lines are edited
    // during the request, the flag stays 1 and the quotation is later replaced instead of getting
    // a header update that would lose them.
    writeBack: (quote, answer, run) => [
      ...takeRenamed('quotes', 'syncquotes')(quote, answer, run),
      {
        sql: 'UPDATE quotes SET lines_edited = 0 WHERE id = ? AND updated_at IS ?',
        params: [quote.id, quote.updated_at],
      },
    ],
  }),
];

async function headerOf(quote: Row<'quotes'>, { exec, refs }: Building) {
  const [biller] = await exec.query<Pick<Row<'billers'>, 'name'>>('SELECT name FROM billers WHERE id = ?', [
    quote.biller_id,
  ]);
  // Empty names fall through because of `||`. With no customer, a supplier's name is used only if
  // `supplier_id` is set: an empty customer with supplier 4, 'Habib', goes as 'Habib', and without
  // that id as `NO_PARTY_NAME`.
  return {
    ...pick(quote, 'reference_no date supplier warehouse_id biller_id note staff_note total product_discount'),
    ...pick(quote, 'order_discount order_discount_id total_discount product_tax order_tax_id order_tax total_tax'),
    ...pick(quote, 'shipping grand_total status updated_by attachment hash salesman_id saletax'),
    customer_id: await refs.party(quote, 'customer_id'),
    supplier_id: await refs.party(quote, 'supplier_id'),
    customer: quote.customer || (quote.supplier_id !== null && quote.supplier) || NO_PARTY_NAME,
    biller: quote.biller || biller?.name || 'Main Branch',
  } satisfies BookFields<'quotes'>;
}
