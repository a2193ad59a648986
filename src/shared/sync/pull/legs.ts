import type { ErpExecutor, SqlStatement, SqlValue } from '../../db/executor';
import { encodeMoneyNotes, isLoanLeg, type MoneyNotes } from '../../erp/notes';
import { LEG_TYPE } from '../../erp/write/moneyBook';
import { num, str } from '../../records/values';
import { isPlainObject } from '../../settings/merge';
import { cloudId, localIdOf } from '../ids';
import { LEG_OF } from '../unsent';
import { valuesOf, type CloudRow, type Values } from './cloudRows';
import type { Intake } from './references';
import { putRow, storedRows, type RowKey, type StoredRow } from './rowWriter';

/** The payment, deposit or expense that a leg belongs to. */
interface LegOwner {
  table: keyof typeof LEG_OF;
  key: RowKey;
  /** 1 where it brings money in. The cloud has the price as it was sent, signed or not. */
  sign: 1 | -1;
  /** The entry's name when the cloud has none for it. */
  label: MoneyNotes;
  /** The note of its sale, which goes up in place of the leg's own. */
  documentNote?: SqlValue;
}

/** Stores the money leg of a pulled row. Legs are found by their owner, since they have no cloud id of their own. */
export async function upsertPulledBankGoLeg(intake: Intake, owner: LegOwner, row: CloudRow): Promise<SqlStatement[]> {
  const { exec, run } = intake;
  const leg = isPlainObject(row.bank_go) ? row.bank_go : {};
  const accountId = cloudId(leg.a_id);
  if (accountId === null) return [];
  const account = await localIdOf(exec, 'accounts', accountId);
  if (account === null) {
    run.log.warn(`sync: upsertPulledBankGoLeg — bank_go.a_id ${accountId} has no local account yet, skipping leg`);
    intake.provisional = true;
    return [];
  }
  const values: Values = { a_id: account, price: owner.sign * Math.abs(num(leg.price ?? row.amount)), sync: 1 };
  const [stored] = await legsOfOwner(exec, owner.table, owner.key);
  if (stored) return putRow('bank_go', stored, values);
  const { timestamp, notes, created_by = null } = valuesOf('bank_go', leg);
  const isOwnNote = notes && notes !== owner.documentNote && !isLoanLeg(notes);
  return putRow('bank_go', undefined, {
    ...values,
    ...{ created_by, type: LEG_TYPE[owner.table], item_id: owner.key },
    timestamp: timestamp ?? str(row.date),
    notes: isOwnNote ? notes : encodeMoneyNotes(owner.label),
  });
}

/** A row that is yet to be inserted has none. */
export const legsOfOwner = async (exec: ErpExecutor, table: LegOwner['table'], key: RowKey): Promise<StoredRow[]> =>
  typeof key === 'number' ? storedRows(exec, 'bank_go', `item_id = ? AND ${LEG_OF[table]}`, key) : [];
