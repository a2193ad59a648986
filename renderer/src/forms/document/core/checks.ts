/*
 * Finds the first reason why an entered document can't be saved, as a fault with the field it
 * concerns and a message. The party is checked first, then how it was paid, then the date, and
 * last the rows or, for a payment, the amount. A check that finds nothing answers undefined, which
 * lets the next one run. A stored document is held against what it was when opened, so that an old
 * gap doesn't block it as long as nothing more is owed or paid.
 */
import { chargedRs, getItemName } from '#data/books';
import type { Rights } from '#data/rights/rights';
import {
  billDateProblem,
  findFaultyLine,
  lacksBankAccount,
  noBankAccount,
  orAddNew,
  paidWith,
  strayRowProblem,
  unpaidByNobody,
} from '../../bill';
import type { BillFault, CartRow, EnteredBill, LineFault } from '../../bill';
import { isLedgerDoc } from '#shared/records/documents';
import { PAYMENT_METHODS } from '#shared/records/money';
import { openBalance } from '#shared/rules/balances';
import { isByCheque, isOnCredit } from '#shared/rules/paymentMethods';
import { hasStoredParty, keepsGoneParty, partyIdOf, type DocumentDraft } from './draft';
import { receivedWith } from './reopening';

type Entered = EnteredBill<DocumentDraft>;

/** The first thing that stops a draft from being saved. */
export function validationError(entered: Entered, can: Rights['can']): BillFault | undefined {
  const { kind, draft, figures } = entered;
  const problem = partyProblem(entered, can) ?? methodProblem(entered, can) ?? billDateProblem(draft, kind);
  if (problem) return problem;
  if (kind.kind === 'doc') return rowProblem(draft.rows, kind.txnTitle.toLowerCase(), can);
  // A payment has no rows to check, so its amount decides. Zero is refused as well as anything
  // below.
  if (figures.grandTotal > 0) return undefined;
  return { field: 'received', message: `${kind.txnTitle} amount must be greater than zero` };
}

function partyProblem(entered: Entered, can: Rights['can']): BillFault | undefined {
  const { kind, draft, figures } = entered;
  const title = kind.txnTitle.toLowerCase();
  const typedName = draft.party.trim();
  const hasParty = partyIdOf(draft) !== null;
  // A party that is gone but kept by a stored document is settled without having an id. That is
  // enough for a typed name and for a payment, but not for credit beyond what was owed before,
  // which needs `hasParty`.
  const isSettled = hasParty || keepsGoneParty(draft);
  const lacksParty = (message: string): BillFault => ({ field: 'party', message });
  const notLinked = lacksParty(
    `Pick "${typedName}" from the party list, or ${orAddNew('Party', can)} — a typed name isn't linked to a party`,
  );
  if (typedName !== '' && !isSettled) return notLinked;
  if (kind.kind === 'payment') return isSettled ? undefined : lacksParty(`Select the party this ${title} is for`);
  // This must come before the rules on unpaid and credit documents, or a stored one that never
  // named a party could not be saved again.
  if (owesNoMore(entered)) return undefined;
  if (!kind.isCreditOnlyDoc && !isOnCredit(draft.paymentMethod)) return unpaidByNobody(draft, figures, kind);
  if (hasParty) return undefined;
  return typedName ? notLinked : lacksParty(`A credit ${title} must name the party who carries the balance`);
}

/** A stored document may name nobody who owes its rest. It must still save, as long as nobody owes more than before. */
function owesNoMore({ draft, figures }: Entered): boolean {
  const doc = draft.opened?.doc;
  if (!doc || !hasStoredParty(draft)) return false;
  // If the stored total is 1000 and receivedWith answers 400, the new balance is held against 600.
  return openBalance(figures.balance, doc.total - receivedWith(doc)) === 0;
}

/**
 * Money that comes now needs an account that gets it. What was paid before may have none: a proforma is stored without its bank
 * account, an account may have been deleted, and what old books or another program call "card" moves nothing here.
 */
function methodProblem(entered: Entered, can: Rights['can']): BillFault | undefined {
  const { kind, draft, figures } = entered;
  const { paymentMethod, opened } = draft;
  const lacksAccount = lacksBankAccount(draft);
  // A known method other than a cheque, with no account lacking, passes at once. A cheque, or a
  // method that isn't in the list, goes on to be compared with the stored document.
  if (!lacksAccount && PAYMENT_METHODS.some((method) => method === paymentMethod && !isByCheque(method)))
    return undefined;
  const doc = opened?.doc;
  // A new document has no `doc` and so never counts as before. Nor does a ledger document that was
  // stored with a bank account, if the draft now lacks one.
  const isAsBefore = doc?.paymentMethod === paymentMethod && !(lacksAccount && isLedgerDoc(doc) && doc.bankAccountId);
  const paid = kind.kind === 'payment' ? figures.grandTotal : paidWith(entered);
  // With 500 received before and 800 now, 800 is held against 500 if the method stayed, but
  // against 0 if it changed, as all of it then moves in the new way.
  const more = openBalance(paid, doc && isAsBefore ? receivedWith(doc) : 0);
  if (isAsBefore && more === 0) return undefined;
  if (lacksAccount) return noBankAccount(can);
  return { field: 'method', message: `Choose again how it was paid: ${chargedRs(more)} are new` };
}

/**
 * Each text ends a sentence that rowProblem begins, as in "Row 2: Sugar needs a valid price". The
 * Record type demands a text for each kind of fault.
 */
const LINE_PROBLEMS: Record<LineFault, string> = {
  gone: 'has been deleted — remove its row or pick another item',
  unit: 'has no unit — choose one in its item form, then add it again',
  price: 'needs a valid price',
};

function rowProblem(rows: readonly CartRow[], title: string, can: Rights['can']): BillFault | undefined {
  const stray = strayRowProblem(rows, can);
  if (stray) return stray;
  // `every` is also true of an empty list, so a document without any rows gets this message too.
  if (rows.every(({ itemId }) => itemId === null))
    return { field: 'search', message: `Add at least one item to this ${title}` };
  return findFaultyLine(rows, (row, fault) => {
    const name = row.item || getItemName(row.itemId) || 'this line';
    // `indexOf` compares by identity, so the row must be the very object from `rows`; a copy would
    // be reported as row 0.
    return `Row ${rows.indexOf(row) + 1}: ${name} ${LINE_PROBLEMS[fault]}`;
  });
}
