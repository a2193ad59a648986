import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { displayDateToDb } from '../../rules/dates';
import { IS_CHEQUE, IS_REFUND } from '../codes';
import { encodeChequeStatus, parseChequeStatus } from '../notes';
import type { ErpWriteOp } from '../writeOp';
import { deleteRecord } from './deletions';
import type { WriteHandlers } from './handler';
import { accountPaidBy, moneyLegStatements, reverseMoneyLegs } from './moneyBook';
import { insertRow, updateRow } from './rowStatements';

/** Writes of cheques. Their money moves when they clear. */
export const chequeWrites: WriteHandlers<'createCheque' | 'settleCheque' | 'removeCheque'> = {
  createCheque: (op, { createdBy }) => [buildChequeInsert(op, createdBy)],

  async settleCheque({ id, result, destination, bankAccountId }, { exec, createdBy }) {
    const cheque = await storedCheque(exec, id);
    if (!cheque) return [];
    // Another window may have been first, and its money must not come in twice.
    if (parseChequeStatus(cheque.note) === 'cleared') throw new Error('This cheque has already been cleared.');
    const account = result === 'cleared' ? accountPaidBy(destination ?? 'cash', bankAccountId) : null;
    const signedPrice = bringsMoneyIn(cheque) ? cheque.amount : -cheque.amount;
    return [
      updateRow('payments', id, { note: encodeChequeStatus(result), last_updated: new Date().toISOString() }),
      ...(account
        ? moneyLegStatements('payments', { account, signedPrice, notes: { t: 'Cheque Cleared' }, createdBy }, id)
        : []),
    ];
  },

  async removeCheque({ id }, { exec, createdBy }) {
    if (!(await storedCheque(exec, id))) return [];
    return [
      ...(await reverseMoneyLegs(exec, 'payments', [id])),
      ...(await deleteRecord(exec, 'payment', id, createdBy)),
    ];
  },
};

const buildChequeInsert = (
  { date, ref, amount, direction, partyId }: ErpWriteOp<'createCheque'>,
  createdBy: number,
): SqlStatement =>
  insertRow('payments', {
    date: displayDateToDb(date),
    reference_no: ref,
    cheque_no: ref,
    paid_by: 'cheque',
    amount,
    created_by: createdBy,
    note: encodeChequeStatus('open'),
    ...(direction === 'out' ? { type: 'out', supplier_id: partyId || 0 } : { type: 'in', customer_id: partyId || 0 }),
  });

interface StoredCheque extends Pick<Row<'payments'>, 'type' | 'amount' | 'note'> {
  refund: 0 | 1;
}

async function storedCheque(exec: ErpExecutor, id: number): Promise<StoredCheque | undefined> {
  const [cheque] = await exec.query<StoredCheque>(
    `SELECT type, amount, note, ${IS_REFUND} AS refund FROM payments WHERE id = ? AND ${IS_CHEQUE}`,
    [id],
  );
  return cheque;
}

const bringsMoneyIn = ({ type, refund }: StoredCheque): boolean => (type !== 'out') !== (refund === 1);
