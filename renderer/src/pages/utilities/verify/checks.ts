/*
 * Recomputes balances from their entries and reports where they differ from the stored ones, and
 * which products have negative stock. runChecks gathers the live books and passes them to
 * checkBooks, which takes them as an argument so that other books can be checked the same way.
 * Each check builds its sentences for both cases, and outcome picks one. The money checks share
 * tiesOut, so they allow the same difference.
 */
import {
  BANK_ACCOUNTS,
  BANK_TXNS,
  CASH_TXNS,
  ITEMS,
  PARTIES,
  SAMPLE_TXNS,
  getCashInHand,
  listedName,
} from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { BankAccountRow, BankTxnRow, CashTxnRow } from '#shared/records/money';
import type { PartyRow } from '#shared/records/parties';
import { moneyDelta, partyLedgerDelta } from '#shared/rules/balances';
import { counted } from '#shared/rules/counted';
import { ExactSum, sumBy } from '#shared/rules/exactSum';

/** Balances that differ by this much are wrong. */
const EPSILON = 0.01;

export interface VerifyCheck {
  /**
   * Serves as the key of the row in the list on the page, so no two checks may share one.
   */
  key: 'cash' | 'bank' | 'party' | 'stock';
  label: string;
  ok: boolean;
  detail: string;
}

/** The part of the books that the checks read. */
export interface CheckedBooks {
  cashInHand: number;
  cashTxns: readonly CashTxnRow[];
  bankAccounts: readonly BankAccountRow[];
  /** By bank account. */
  bankTxns: Readonly<Record<number, readonly BankTxnRow[]>>;
  parties: readonly PartyRow[];
  /**
   * Entries whose party is not among the parties are passed over.
   */
  ledger: readonly LedgerTxnRow[];
  items: readonly ItemRow[];
}

/** Compares the balances that the screens show with their entries, counted afresh, and looks for negative stock. */
export const runChecks = (): VerifyCheck[] =>
  checkBooks({
    cashInHand: getCashInHand(),
    cashTxns: CASH_TXNS,
    bankAccounts: BANK_ACCOUNTS,
    bankTxns: BANK_TXNS,
    parties: PARTIES,
    ledger: SAMPLE_TXNS,
    // A shop that doesn't count its stock sells what it never had.
    items: getSettings().checks.it_stock ? ITEMS : [],
  });

/**
 * The page lists the checks in this order.
 */
export const checkBooks = (books: CheckedBooks): VerifyCheck[] => [
  checkCash(books),
  checkBanks(books),
  checkParties(books),
  checkStock(books),
];

function checkCash({ cashInHand, cashTxns }: CheckedBooks): VerifyCheck {
  const computed = sumBy(cashTxns, moneyDelta);
  // Built even when the balances agree, but used only when they don't. It shows both figures, such
  // as 70 against 59.5.
  const failed = `Cash balance (${cashInHand}) does not match the sum of recorded transactions (${computed}).`;
  return {
    key: 'cash',
    label: 'Cash in hand',
    ...outcome(
      'Cash balance reconciles with recorded transactions.',
      tiesOut(computed, cashInHand) ? undefined : failed,
    ),
  };
}

function checkBanks({ bankAccounts, bankTxns }: CheckedBooks): VerifyCheck {
  // An account without entries may be missing from bankTxns. Its opening balance alone must then
  // equal its balance.
  const flagged = bankAccounts.filter(
    ({ id, opening, balance }) => !tiesOut(opening + sumBy(bankTxns[id] ?? [], moneyDelta), balance),
  );
  return {
    key: 'bank',
    label: 'Bank accounts',
    ...outcome(
      `All ${counted(bankAccounts.length, 'bank account')} match their opening + transaction totals.`,
      flagged.length > 0 && `${namesOf(flagged)} do not tie out with their opening + transaction totals.`,
    ),
  };
}

function checkParties({ parties, ledger }: CheckedBooks): VerifyCheck {
  // Each party gets its sum before the entries are read, so one pass over the ledger is enough for
  // all parties.
  const activity = new Map(parties.map(({ id }) => [id, new ExactSum()]));
  for (const txn of ledger) activity.get(txn.partyId)?.add(partyLedgerDelta(txn));
  // A party without entries has to show its opening balance unchanged. With 10 at the opening and
  // bills of 20 and 5, it has to show 35.
  const flagged = parties.filter(
    ({ id, openingBalance, balance }) => !tiesOut(openingBalance + (activity.get(id)?.value ?? 0), balance),
  );
  const verb = flagged.length === 1 ? 'does' : 'do';
  return {
    key: 'party',
    label: 'Party balances',
    ...outcome(
      `All ${counted(parties.length, 'party balance')} reconcile.`,
      flagged.length > 0 && `${namesOf(flagged)} ${verb} not tie out — review opening balance and ledger activity.`,
    ),
  };
}

function checkStock({ items }: CheckedBooks): VerifyCheck {
  const products = items.filter(({ kind }) => kind === 'product');
  // Unknown stock counts as 0 and passes. There is no tolerance as with money, so −0.5 is
  // reported.
  const flagged = products.filter(({ stock }) => (stock ?? 0) < 0);
  // When the shop doesn't count stock the list is empty, and the check passes with 0 items.
  return {
    key: 'stock',
    label: 'Stock levels',
    ...outcome(
      `No negative stock detected across ${products.length} tracked items.`,
      flagged.length > 0 && `Negative stock: ${flagged.map(listedName).join(', ')}.`,
    ),
  };
}

/**
 * The callers pass false or undefined when nothing is wrong. An empty sentence would count as
 * passed too.
 */
const outcome = (passed: string, failed: string | false | undefined): Pick<VerifyCheck, 'ok' | 'detail'> =>
  failed ? { ok: false, detail: failed } : { ok: true, detail: passed };

/** Whether two balances agree. The difference is rounded first, because 5.01 less 5 comes out a little below 0.01. */
const tiesOut = (computed: number, shown: number): boolean =>
  Math.round(Math.abs(computed - shown) * 1e6) / 1e6 < EPSILON;

const namesOf = (records: readonly { name: string }[]): string => records.map(({ name }) => name).join(', ');
