/*
 * Builds the statements that store a purchase bill or return with its lines, stock moves and
 * payments. An edited purchase gets a new row: paymentsOfEditedPurchase works out how the old
 * payments cover the new total, in the shape that buildPurchaseInsert takes. As the new id isn't
 * known while the statements are built, they look it up by reference number, and notes of supplier
 * payments hold 0 in its place until setAllocations puts it in.
 */
import { sum } from '#basics/sum';
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDraft, LedgerSource } from '../../records/documents';
import { openBalance } from '../../rules/balances';
import { displayDateToDb } from '../../rules/dates';
import { DEFAULT_WAREHOUSE_ID, PURCHASE_STATUS } from '../codes';
import { decodePurchaseAllocations, encodePurchaseAllocations, type PurchaseAllocation } from '../notes';
import { noteReplaced } from './deletions';
import { columnsOfLines, documentAmounts, originOf, taxColumns, type MadeFrom } from './documentRows';
import { paymentsOfReplaced } from './editedPayments';
import { ALLOCATION_TOLERANCE } from './payments';
import { Computed, insertRow } from './rowStatements';
import { paymentStatements, type PaidWith } from './settlement';
import { baseQtysOf, moveStockOfLines } from './stock';

interface PurchasePayments extends PaidWith {
  /** The part paid by payments to the supplier, and what each of those is set against from now on. */
  allocated?: number;
  /**
   * A payment whose share fell to nothing is listed too, with its other purchases alone, so that
   * its note loses the old purchase.
   */
  allocations?: { depositId: number; shares: PurchaseAllocation[] }[];
}

/** Stores a purchase bill or return. */
export async function buildPurchaseInsert(
  exec: ErpExecutor,
  draft: LedgerDraft,
  supplierName: string,
  createdBy: number,
  { paid: paidWithIt, payments, allocated = 0, allocations = [], edited, converts }: PurchasePayments & MadeFrom,
): Promise<SqlStatement[]> {
  const isReturn = draft.docKey === 'purchase-return';
  const date = displayDateToDb(draft.date);
  const supplierId = draft.partyId || 0;
  const paid = paidWithIt + allocated;
  // Looked up when a statement runs, so what uses it has to follow the insert of the purchase,
  // which stores the reference number.
  const purchaseId = new Computed('SELECT id FROM purchases WHERE reference_no = ?', [draft.ref]);

  const purchase = insertRow('purchases', {
    reference_no: draft.ref,
    date,
    supplier_id: supplierId,
    supplier: supplierName,
    warehouse_id: DEFAULT_WAREHOUSE_ID,
    ...documentAmounts(draft),
    paid,
    status: isReturn ? PURCHASE_STATUS.return : PURCHASE_STATUS.bill,
    payment_status: openBalance(draft.total, paid) > 0 ? 'pending' : 'paid',
    made_from: await originOf(exec, { edited, converts }),
    created_by: createdBy,
  });
  // The lines and the stock move use the same base quantities, so what a line says and what the
  // stock gains or loses agree.
  const baseQtys = await baseQtysOf(exec, draft.items, edited ?? converts);
  const columns = await columnsOfLines(exec, draft.items, baseQtys, edited);
  const lines = draft.items.map((line, i) =>
    insertRow('purchase_items', {
      purchase_id: purchaseId,
      ...columns[i],
      net_unit_cost: line.price,
      unit_cost: line.price,
      serial_no: line.serialNo || null,
      warehouse_id: DEFAULT_WAREHOUSE_ID,
      date,
      status: 'received',
      ...taxColumns(line),
    }),
  );
  const ofPurchase = { date, purchase_id: purchaseId, reference_no: draft.ref, type: 'out', supplier_id: supplierId };
  return [
    purchase,
    ...noteReplaced('purchases', edited, purchaseId),
    ...lines,
    ...(await moveStockOfLines(exec, draft, baseQtys, isReturn ? -1 : 1)),
    ...allocations.map(({ depositId, shares }) => setAllocations(depositId, shares, purchaseId)),
    ...paymentStatements(payments, createdBy, ofPurchase),
  ];
}

/** Stands for an edited purchase in the notes of payments to its supplier, until its new row has an id. */
const THIS_PURCHASE = 0;

/** How an edited purchase is paid. Payments to the supplier keep their shares in it as far as the new total has room. */
export async function paymentsOfEditedPurchase(
  exec: ErpExecutor,
  draft: LedgerDraft,
  { pk }: LedgerSource,
): Promise<PurchasePayments> {
  const supplierPayments = await supplierPaymentsFor(exec, pk);
  const settled = await paymentsOfReplaced(exec, draft, { table: 'purchases', pk });

  const unpaid = openBalance(draft.total, settled.paid);
  let room = unpaid;
  // Runs oldest payment first and uses up the room as it goes. For a new total of 500 with 100
  // settled, 400 is unpaid: shares of 300 and 200 become 300 and 100, and allocated is 400. If the
  // draft names another supplier than the payment, its share becomes 0.
  const allocations = supplierPayments.map(({ depositId, supplierId, share, others }) => {
    const amt = supplierId === draft.partyId ? Math.min(share, room) : 0;
    room -= amt;
    return { depositId, shares: amt > ALLOCATION_TOLERANCE ? [...others, { id: THIS_PURCHASE, amt }] : others };
  });
  return { ...settled, allocated: unpaid - room, allocations };
}

/** The payments to a supplier that have a share in the purchase, oldest first, and what else they are set against. */
async function supplierPaymentsFor(exec: ErpExecutor, purchaseId: number) {
  const payments = await exec.query<Pick<Row<'deposits'>, 'id' | 'company_id' | 'note'>>(
    `SELECT id, company_id, note FROM deposits
      WHERE company_id = (SELECT supplier_id FROM purchases WHERE id = ?) AND type = 1 AND note IS NOT NULL ORDER BY id`,
    [purchaseId],
  );
  return payments.flatMap(({ id, company_id, note }) => {
    const shares = decodePurchaseAllocations(note);
    const others = shares.filter((share) => share.id !== purchaseId);
    // A payment may name the purchase more than once, so its amounts are added up. One that
    // doesn't name it has as many others as shares and is left out.
    const share = sum(shares.map(({ id, amt }) => (id === purchaseId ? amt : 0)));
    return others.length < shares.length ? [{ depositId: id, supplierId: company_id, share, others }] : [];
  });
}

/** Sets a payment against other purchases. */
function setAllocations(depositId: number, shares: readonly PurchaseAllocation[], purchaseId: Computed): SqlStatement {
  // With a new id of 57, "id":0, becomes "id":57, in the note. That needs the exact text that
  // encodePurchaseAllocations writes, and the purchase in place: a lookup that finds none gives
  // NULL, and replace then makes the whole note NULL. The mark only_shares_moved goes back to 0
  // when the payment itself is edited.
  return {
    sql: `UPDATE deposits SET
        note = replace(?, '"id":${THIS_PURCHASE},', '"id":' || (${purchaseId.sql}) || ','),
        updated_at = ?,
        only_shares_moved = 1
      WHERE id = ?`,
    params: [encodePurchaseAllocations(shares), ...purchaseId.params, new Date().toISOString(), depositId],
  };
}
