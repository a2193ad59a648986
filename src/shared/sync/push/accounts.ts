// Bank, cash and loan accounts, and the entries in them that no document owns.
import type { Row } from '../../db/rows';
import { A_TYPE_LOAN } from '../../erp/codes';
import { balanceOrNothing } from '../../rules/balances';
import { remoteIdOf } from '../ids';
import { BANK_ENTRY_STANDALONE, LEG_OF, LOAN_SETTLEMENT_PENDING } from '../unsent';
import { cloudTime, pick, stripLocalCols, type BookFields } from './fields';
import { bulk, creates, editsOf, notBuilt, nth, type Answer, type Building } from './task';

export const ACCOUNTS = [
  creates({
    name: 'Accounts',
    notBuilt: notBuilt('/api/sync/accounts-bulk', 'accounts'),
    table: 'accounts',
    editFollows: true,
    record: async (account, building) =>
      ({
        ...pick(account, 'a_title a_description a_account a_phone a_name a_url a_default warehouse_id a_type'),
        ...pick(account, 'acc_code card_type card_limit due_date'),
        a_balance: await openingOf(account, building),
      }) satisfies BookFields<'accounts', 'a_id'>,
  }),
  editsOf('Account', 'accounts', async (account, { exec }) => ({
    ...stripLocalCols(account, 'a_id', 'edited_at'),
    created_at: cloudTime(account.created_at),
    updated_at: cloudTime(account.updated_at),
    biller_id: await remoteIdOf(exec, 'billers', account.biller_id),
  })),
];

/** The money legs of expenses, sales and purchases go up without their account. */
const NAMES_ITS_ACCOUNT = `NOT ${LEG_OF.expenses} AND NOT (${LEG_OF.payments} AND EXISTS (
  SELECT 1 FROM payments WHERE payments.id = bank_go.item_id AND coalesce(sale_id, purchase_id) IS NOT NULL))`;

/** The account's balance before all entries that are sent by themselves. The cloud adds those to it. */
async function openingOf(account: Row<'accounts'>, { exec }: Building): Promise<number> {
  const [movements] = await exec.query<{ count: number; sum: number }>(
    `SELECT count(*) AS count, total(price) AS sum FROM bank_go WHERE a_id = ? AND ${NAMES_ITS_ACCOUNT}`,
    [account.a_id],
  );
  if (!movements?.count) return account.a_balance;
  // The balance of a loan is the sum of its entries alone.
  return account.a_type === A_TYPE_LOAN ? 0 : balanceOrNothing(account.a_balance - movements.sum);
}

const ENTRIES = {
  name: 'Bank & Cash Entries',
  logAs: 'syncbankentries',
  notBuilt: "/api/sync/bank-entries-bulk isn't implemented on the backend yet (404), skipping",
  table: 'bank_go',
  route: bulk('bank-entries', 'entries'),
  wholePage: true,
  idIn: (answer: Answer, position: number) => nth(answer.inserted_ids, position),
} as const;

const entryRecord = async (entry: Row<'bank_go'>, { refs }: Building) => ({
  ...pick(entry, 'type timestamp price source created_by notes'),
  a_id: await refs.of('accounts', entry, 'a_id'),
});

export const BANK_ENTRIES = [
  creates({ ...ENTRIES, only: BANK_ENTRY_STANDALONE, record: entryRecord }),
  // Sent after the entries, whose cloud ids they need.
  creates({
    ...ENTRIES,
    only: LOAN_SETTLEMENT_PENDING,
    record: async (leg, building) => ({
      ...(await entryRecord(leg, building)),
      source: LOAN_SETTLEMENT_SOURCE,
      item_id: await building.refs.of('bank_go', leg, 'item_id'),
    }),
  }),
];

const LOAN_SETTLEMENT_SOURCE = 10;
