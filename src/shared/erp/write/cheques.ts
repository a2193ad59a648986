/*
 * Builds the statements that enter, settle and remove cheques; a cheque is a row of `payments`
 * whose note holds its status. `settleCheque` and `removeCheque` first read it with `storedCheque`
 * and do nothing if it is gone. Clearing takes one of two ways: a cheque with a known party
 * becomes a payment in `deposits`, tied to it by its `uid`, and any other moves money directly
 * under its own id. Removal therefore has to undo both kinds.
 */
import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import { displayDateToDb, todayStr } from '../../rules/dates';
import { HAS_PAID, IS_CHEQUE, IS_REFUND } from '../codes';
import { encodeChequeStatus, parseChequeStatus } from '../notes';
import { deleteRecord } from './deletions';
import { todayIso } from './closedYear';
import { ledgerSourceDateIso } from './documentRows';
import type { SomeWrites } from './handler';
import { accountPaidBy, moneyLegStatements, reverseMoneyLegs } from './moneyBook';
import { buildPayment, buildPaymentDelete } from './payments';
import { insertRow, updateRow } from './rowStatements';

/** Writes of cheques, whose money moves when they clear. One that pays no document then becomes a payment. */
export const chequeWrites = {
  // Adds no money entry. Without a party, 0 is stored in the column of its direction.
  createCheque: ({ date, ref, amount, direction, partyId }, { createdBy }) => [
    insertRow('payments', {
      date: displayDateToDb(date),
      reference_no: ref,
      cheque_no: ref,
      paid_by: 'cheque',
      amount,
      created_by: createdBy,
      note: encodeChequeStatus('open'),
      ...(direction === 'out' ? { type: 'out', supplier_id: partyId || 0 } : { type: 'in', customer_id: partyId || 0 }),
    }),
  ],

  async settleCheque({ id, result, destination, bankAccountId }, { exec, createdBy, assertOpen }) {
    const cheque = await storedCheque(exec, id);
    if (!cheque) return [];
    // Another window may have been first. No money comes in twice, nor from a cheque that the bank sent back.
    const status = parseChequeStatus(cheque.note);
    // Checked whatever the `result`, so a cleared cheque can't be bounced or reopened by this
    // write either.
    if (cheque.paid || status === 'cleared') throw new Error('This cheque has already been cleared.');
    if (result === 'cleared' && status === 'bounced')
      throw new Error('This cheque has been marked as bounced. Reopen it if it can be withdrawn after all.');
    const settled = updateRow('payments', id, {
      note: encodeChequeStatus(result),
      last_updated: new Date().toISOString(),
    });
    // Bouncing and reopening change only the status.
    if (result !== 'cleared') return [settled];
    const { amount, party: partyId, ref, uid } = cheque;
    const [type, paymentMethod] = ['Cheque Cleared', destination ?? 'cash'];
    if (partyId && amount > 0) {
      // The payment is dated today, not with the date of the cheque, so it is today that must be
      // open.
      assertOpen(todayIso());
      const docKey = cheque.type === 'out' ? 'payment-out' : 'payment-in';
      const draft = { docKey, type, ref, date: todayStr(), partyId, total: amount } as const;
      const payment = { ...draft, items: [], balance: 0, paymentMethod, bankAccountId };
      // The `uid` ties the payment to the cheque; `removeCheque` finds it by that.
      return [settled, ...(await buildPayment(exec, payment, createdBy, { cheque: uid }))];
    }
    const account = accountPaidBy(paymentMethod, bankAccountId);
    const signedPrice = bringsMoneyIn(cheque) ? amount : -amount;
    const entry = { signedPrice, notes: { t: type }, createdBy };
    // Without an account only the status is written.
    return [settled, ...(account ? moneyLegStatements('payments', { ...entry, account }, id) : [])];
  },

  async removeCheque({ id }, { exec, createdBy, assertOpen }) {
    const cheque = await storedCheque(exec, id);
    if (!cheque) return [];
    const payments: SqlStatement[] = [];
    // A cheque without a `uid` matches no row here, since nothing equals NULL in SQL.
    for (const { pk } of await exec.query<{ pk: number }>('SELECT id AS pk FROM deposits WHERE made_from = ?', [
      cheque.uid,
    ])) {
      const source = { table: 'deposits', pk } as const;
      // The date of the payment counts, not that of the cheque. If its year is closed, this throws
      // before any statement is handed back.
      assertOpen(await ledgerSourceDateIso(exec, source));
      payments.push(...(await buildPaymentDelete(exec, source, createdBy)));
    }
    return [
      ...payments,
      ...(await reverseMoneyLegs(exec, 'payments', [id])),
      ...(await deleteRecord(exec, 'payment', id, createdBy)),
    ];
  },
} satisfies SomeWrites;

/**
 * `refund` and `paid` are numbers because SQLite gives 0 or 1 for a condition.
 */
interface StoredCheque extends Pick<Row<'payments'>, 'type' | 'amount' | 'note'> {
  refund: 0 | 1;
  paid: 0 | 1;
  ref: string;
  /** Its lasting name, and whom it is from or for, if they are still here. One that was given with a document has neither. */
  uid: string | null;
  party: number | null;
}

/**
 * The left join keeps cheques that have no entry in `records`; their `uid` and `party` are null.
 * `party` is also null when the company has been deleted. The id of a payment that is no cheque
 * finds nothing.
 */
async function storedCheque(exec: ErpExecutor, id: number): Promise<StoredCheque | undefined> {
  const [cheque] = await exec.query<StoredCheque>(
    `SELECT type, amount, note, ${IS_REFUND} AS refund, ${HAS_PAID} AS paid, reference_no AS ref, uid,
        iif(uid IS NULL, NULL, (SELECT id FROM companies WHERE id = coalesce(customer_id, supplier_id))) AS party
      FROM payments LEFT JOIN records ON record_table = 'payments' AND key = id WHERE id = ? AND ${IS_CHEQUE}`,
    [id],
  );
  return cheque;
}

/**
 * A refund turns the direction round: "out" takes money away, but an "out" that is a refund brings
 * it in.
 */
const bringsMoneyIn = ({ type, refund }: StoredCheque): boolean => (type !== 'out') !== (refund === 1);
