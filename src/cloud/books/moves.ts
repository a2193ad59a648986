/*
 * Turns one record's body into pairs of a uid and a signed amount, money for accounts and stock
 * for items. `tally` subtracts the pairs of the old body and adds those of the new one, so the
 * result must depend on the table and body alone.
 */
import { PURCHASE_STATUS, SALE_STATUS } from '#shared/erp/codes';
import { num, str } from '#shared/records/values';
import type { RecordTable } from '#shared/sync/books/forms';
import { rowsIn, type Body } from '#shared/sync/books/pack';

/** What a record adds to the stock of items and to the money in accounts, by their names. */
export function movesOf(table: RecordTable, body: Body): [uid: string, amount: number][] {
  const status = str(body.sale_status ?? body.status).toLowerCase();
  const legs = [...rowsIn(body.bank_go), ...rowsIn(body.payments).flatMap((payment) => rowsIn(payment.bank_go))];
  const entries = table === 'bank_go' ? [body, ...legs] : legs;
  const lines = [...rowsIn(body.sale_items), ...rowsIn(body.purchase_items)];
  const sign = { sales: status === SALE_STATUS.return ? 1 : -1, purchases: status === PURCHASE_STATUS.return ? -1 : 1 };
  // Only stock lines use this factor: a sale of 3 gives -3, its return 3, and a proforma 0, though
  // its payment legs still count.
  const direction =
    table === 'sales' || table === 'purchases' ? (status === SALE_STATUS.proforma ? 0 : sign[table]) : 0;
  return [
    ...entries.map((entry): [string, number] => [str(entry.a_id), num(entry.price)]),
    ...lines.map((line): [string, number] => [
      str(line.product_id),
      direction * num(line.base_quantity ?? line.quantity),
    ]),
    ...rowsIn(body.adjustment_items).map((line): [string, number] => [
      str(line.product_id),
      line.type === 'subtraction' ? -Math.abs(num(line.quantity)) : num(line.quantity),
    ]),
  ];
}
