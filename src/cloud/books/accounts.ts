// Money accounts, their entries, and the legs by which other records move them.
import {
  A_TYPE_CASH,
  A_TYPE_LOAN,
  DEPOSIT_LEG_TYPE,
  EXPENSE_LEG_TYPE,
  LOAN_ENTRY_TYPE,
  MONEY_LEG_TYPE,
} from '#shared/erp/codes';
import { decodeMoneyNotes, encodeMoneyNotes, type MoneyNotes } from '#shared/erp/notes';
import { num, str, word } from '#shared/records/values';
import { isInCash } from '#shared/rules/paymentMethods';
import { isPlainObject } from '#shared/settings/merge';
import type { PulledLeg } from '#shared/sync/protocolExtensions';
import { record } from '../endpoint';
import type { Books, Row } from './books';
import { withFields, type Arrival, type Kind } from './kind';
import { remove } from './records';

export const ACCOUNTS: Kind = {
  name: 'accounts',
  needs: ['a_title'],
  complete(row, { sent, before }) {
    // An update sends a balance that contains entries which are sent by themselves, so the opening balance stays.
    const balance = before && !sent.client_uid ? before.fields.opening : sent.a_balance;
    const opening = row.fields.a_type === A_TYPE_LOAN ? 0 : num(sent.opening ?? balance);
    return withFields(row, { opening, biller_id: null });
  },
  // Each till deletes the entries of a deleted account itself, so the feed doesn't list them.
  removed: (books, { id }) =>
    books.run("UPDATE records SET gone = 1, list = NULL, parent = NULL WHERE account = ? AND kind = 'entries'", id),
  show(_books, { id, fields, tally }) {
    const balance = num(fields.opening) + tally;
    return { a_id: id, a_balance: fields.a_type === A_TYPE_LOAN ? Math.max(0, balance) : balance };
  },
};

export function moveMoney(books: Books, { account, price }: Row, sign: 1 | -1): void {
  if (account !== null) books.count(account, sign * price);
}

/**
 * Entries that no document owns: cash and bank entries, loan entries, and the movements in cash or bank that belong to
 * loan entries.
 */
export const ENTRIES: Kind = {
  name: 'entries',
  needs: ['a_id', 'price'],
  references: { a_id: 'accounts', item_id: 'entries' },
  complete(row) {
    const { type, a_id, item_id, price, notes } = row.fields;
    // A loan's entries all hold a positive amount.
    const isRepayment = type === LOAN_ENTRY_TYPE && decodeMoneyNotes(notes).k === 'payment';
    const parent = (type === MONEY_LEG_TYPE && num(item_id)) || null;
    return { ...row, parent, account: num(a_id), price: isRepayment ? -num(price) : num(price) };
  },
  book: moveMoney,
  stored(row, { books }) {
    const isOrphan = row.parent !== null && !books.has('entries', row.parent);
    if (isOrphan || !books.has('accounts', row.account)) remove(books, ENTRIES, row);
  },
  removed(books, row) {
    for (const leg of books.childrenOf(row)) remove(books, ENTRIES, leg);
  },
  // On a till, an entry with a `source` is one side of a transfer.
  show: (_books, { parent }) => (parent === null ? { item_id: null } : { owner: 'bank_go', source: null }),
};

/** The money that a payment, a deposit or an expense moves if it has an account. */
interface Movement {
  price: number;
  /** The notes of the leg when a till sends none. */
  notes: MoneyNotes;
  /** Whether the cash account moves when no account is named. */
  impliesCash: boolean;
}

/** Gives the row the leg that its `bank_detail` names. An update without one keeps its account. */
export function withLeg(row: Row, { books, sent, before }: Arrival, { price, notes, impliesCash }: Movement): Row {
  const detail = record(sent.bank_detail);
  // A repeated create holds all fields of the record, so nothing of the stored one is kept.
  const kept = sent.client_uid ? undefined : before;
  const isNamed = sent.bank_detail === null || 'a_id' in detail;
  // A record that doesn't say how it was paid implies no account.
  const method = word(row.fields.paid_by, 'credit');
  const implied = () => (impliesCash && isInCash(method) ? cashAccountOf(books) : null);
  const named = () => (detail.a_id ? books.issued('accounts', detail.a_id).id : null);
  const account = isNamed ? named() : (kept?.account ?? implied());

  const earlier = record(kept?.fields.leg);
  const leg = {
    timestamp: str(detail.leg_timestamp ?? earlier.timestamp ?? detail.timestamp ?? row.fields.date) || null,
    notes: str(detail.leg_notes ?? earlier.notes) || encodeMoneyNotes(notes),
  };
  return { ...withFields(row, { leg: account === null ? null : leg }), account, price };
}

const cashAccountOf = (books: Books): number | null =>
  books.where("list = 'accounts' AND fields ->> 'a_type' = ? ORDER BY id", A_TYPE_CASH)[0]?.id ?? null;

const LEG_TYPES = { payments: MONEY_LEG_TYPE, expenses: EXPENSE_LEG_TYPE, deposits: DEPOSIT_LEG_TYPE } as const;

/** The money leg as it is sent to tills with its record. The leg of a deleted account is gone. */
export const showLeg =
  (owner: keyof typeof LEG_TYPES) =>
  (books: Books, { id, account, price, fields }: Row): { bank_go: PulledLeg | null } => {
    const { leg, created_by } = fields;
    if (account === null || !isPlainObject(leg) || !books.has('accounts', account)) return { bank_go: null };
    return {
      bank_go: {
        owner,
        item_id: id,
        type: LEG_TYPES[owner],
        a_id: account,
        price,
        timestamp: str(leg.timestamp) || null,
        notes: str(leg.notes),
        created_by: num(created_by) || null,
        source: null,
      },
    };
  };
