import type { SqlStatement, SqlValue } from '../../db/executor';
import { encodeMoneyNotes, isLoanLeg, type MoneyNotes } from '../../erp/notes';
import { LEG_TYPE, moveBalance } from '../../erp/write/moneyBook';
import { num, str } from '../../records/values';
import { localIdOf } from '../ids';
import { LEG_OF } from '../unsent';
import { cloudId, isCloudRow, valuesOf, type CloudRow, type Values } from './cloudRows';
import { isToCome, type Intake } from './references';
import { deleteRow, putRow, storedRows, type RowKey, type StoredRow } from './rowWriter';

/** The payment, deposit or expense that a leg belongs to. */
interface LegOwner {
  table: keyof typeof LEG_OF;
  key: RowKey;
  /**
   * 1 where it brings money in. A service without the protocol extensions has the price as it was sent, signed or not.
   */
  sign: 1 | -1;
  /** The entry's name when the cloud has none for it. */
  label: MoneyNotes;
  /** The note of its sale, which goes up in place of the leg's own. */
  documentNote?: SqlValue;
}

/** Whether one of these payments moved money in an account that is yet to be pulled. */
export async function isAccountToCome(intake: Intake, payments: readonly CloudRow[]): Promise<boolean> {
  for (const { bank_go: leg } of payments) {
    const id = isCloudRow(leg) ? cloudId(leg.a_id) : null;
    if (
      id !== null &&
      (await localIdOf(intake.exec, 'accounts', id)) === null &&
      (await isToCome(intake, 'accounts', id))
    )
      return true;
  }
  return false;
}

/** Stores the money leg of a pulled row. Legs are found by their owner, since they have no cloud id of their own. */
export async function upsertPulledBankGoLeg(intake: Intake, owner: LegOwner, row: CloudRow): Promise<SqlStatement[]> {
  const { exec, run } = intake;
  const [stored] = await legsOfOwner(intake, owner.table, owner.key);
  const leg = isCloudRow(row.bank_go) ? row.bank_go : {};
  const accountId = cloudId(leg.a_id);
  // Only a service with the protocol extensions knows of every leg, so only there null means that there is none.
  if (accountId === null) return stored && run.knowsExtensions && row.bank_go === null ? dropLeg(intake, stored) : [];
  const account = await localIdOf(exec, 'accounts', accountId);
  if (account === null) {
    run.log.warn(`sync: upsertPulledBankGoLeg — bank_go.a_id ${accountId} has no local account yet, skipping leg`);
    intake.provisional = true;
    return [];
  }
  const { timestamp, notes, created_by = null } = valuesOf('bank_go', leg);
  const price = run.knowsExtensions ? num(leg.price) : owner.sign * Math.abs(num(leg.price ?? row.amount));
  const isOwnNote = notes && notes !== owner.documentNote && !isLoanLeg(notes);
  const values: Values = {
    a_id: account,
    price,
    sync: 1,
    ...((!stored || run.knowsExtensions) && {
      timestamp: timestamp ?? stored?.values.timestamp ?? str(row.date),
      notes: isOwnNote ? notes : (stored?.values.notes ?? encodeMoneyNotes(owner.label)),
    }),
  };
  return [
    ...putRow(
      'bank_go',
      stored,
      stored ? values : { ...values, created_by, type: LEG_TYPE[owner.table], item_id: owner.key },
    ),
    ...followEntry(intake, stored?.values, values),
  ];
}

/** A row that is yet to be inserted has none. */
export const legsOfOwner = async ({ exec }: Intake, table: LegOwner['table'], key: RowKey): Promise<StoredRow[]> =>
  typeof key === 'number' ? storedRows(exec, 'bank_go', `item_id = ? AND ${LEG_OF[table]}`, key) : [];

export const dropLeg = (intake: Intake, leg: StoredRow): SqlStatement[] => [
  deleteRow('bank_go', leg.key),
  ...followEntry(intake, leg.values, undefined),
];

/**
 * Keeps a balance at its opening plus its entries when one of those comes, changes or goes. A service without the
 * protocol extensions tells no opening: there the balance comes with the account, as a total.
 */
export function followEntry({ run }: Intake, before: Values | undefined, after: Values | undefined): SqlStatement[] {
  if (!run.knowsExtensions || (before?.a_id === after?.a_id && num(before?.price) === num(after?.price))) return [];
  return [
    ...(before ? [moveBalance(num(before.a_id), -num(before.price), '')] : []),
    ...(after ? [moveBalance(num(after.a_id), num(after.price), '')] : []),
  ];
}
