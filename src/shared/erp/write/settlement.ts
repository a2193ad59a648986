import type { ErpExecutor, SqlStatement } from '../../db/executor';
import type { Row } from '../../db/rows';
import type { LedgerDocKey, LedgerDraft, LedgerSource } from '../../records/documents';
import type { StoredPaymentMethod } from '../../records/money';
import { openBalance } from '../../rules/balances';
import { isPayment } from '../../rules/documentKinds';
import { goesThroughBank } from '../../rules/paymentMethods';
import { accountPaidBy, moneyLegStatements, reverseMoneyLegs, type MoneyAccount } from './moneyBook';

/** The payment made with a document: how much, how, and through which account if any. */
export interface Settlement {
  paid: number;
  method: StoredPaymentMethod;
  account: MoneyAccount | null;
}

export const settlementOf = (draft: LedgerDraft): Settlement => ({
  paid: isPayment(draft.docKey) ? draft.total : Math.max(0, draft.total - openBalance(draft.balance ?? 0, 0)),
  method: draft.paymentMethod,
  account: accountPaidBy(draft.paymentMethod, draft.bankAccountId),
});

/**
 * Whether a payment is stored with the document. An unpaid document for which a bank account was chosen gets a payment
 * of 0, as only the money entry of a payment can name that account.
 */
export const needsPaymentRow = ({ paid, method, account }: Settlement): boolean =>
  paid > 0 || (goesThroughBank(method) && account !== null);

/** 1 where a document brings money in, -1 where it takes money out. Any other kind moves none. */
const MONEY_LEG_SIGN: Partial<Record<string, 1 | -1>> = {
  'sale-invoices': 1,
  'payment-in': 1,
  'purchase-return': 1,
  'purchase-bills': -1,
  'payment-out': -1,
  'sale-return': -1,
} satisfies Record<LedgerDocKey, 1 | -1>;

/** The money entry of a document whose payment the same write has just stored. */
export function buildDocumentMoneyLeg(
  { docKey, type, ref }: LedgerDraft,
  settlement: Settlement,
  createdBy: number,
): SqlStatement[] {
  const { paid, account } = settlement;
  const sign = MONEY_LEG_SIGN[docKey];
  if (!sign || account === null || !needsPaymentRow(settlement)) return [];
  return moneyLegStatements(isPayment(docKey) ? 'deposits' : 'payments', {
    account,
    signedPrice: sign * paid,
    notes: { t: type, r: ref },
    createdBy,
  });
}

/** A document that payments are made with. */
type PaidDocument = LedgerSource & { table: 'sales' | 'purchases' };

const PAID_DOCUMENT = { sales: 'sale_id', purchases: 'purchase_id' } as const;

/** Takes back the payments made with a document, with their money entries and those of cleared cheques. */
export async function removePayments(exec: ErpExecutor, document: PaidDocument): Promise<SqlStatement[]> {
  const ids = (await paymentsOf(exec, document)).map((payment) => payment.id);
  return [
    ...(await reverseMoneyLegs(exec, 'payments', ids)),
    { sql: `DELETE FROM payments WHERE ${PAID_DOCUMENT[document.table]} = ?`, params: [document.pk] },
  ];
}

export type StoredPayment = Pick<Row<'payments'>, 'id' | 'paid_by' | 'amount'>;

/** The payments made with a document, oldest first. */
export const paymentsOf = (exec: ErpExecutor, { table, pk }: PaidDocument): Promise<StoredPayment[]> =>
  exec.query(`SELECT id, paid_by, amount FROM payments WHERE ${PAID_DOCUMENT[table]} = ? ORDER BY id`, [pk]);
