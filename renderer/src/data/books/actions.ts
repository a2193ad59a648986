import { UnansweredError } from '#bridge/client';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import type { DocKey, LedgerDraft, LedgerSource, NonLedgerDraft } from '#shared/records/documents';
import type { ItemEdit, ItemFigures, ItemInput } from '#shared/records/items';
import type { ChequeStatus, ExpenseForm, LoanKind, MoneyDirection } from '#shared/records/money';
import type { PartyChanges, PartyForm } from '#shared/records/parties';
import { nextRef } from '#shared/rules/numbering';
import type { TaxSubmitResult } from '#shared/tax/invoice';
import { nextSaleRef } from './documents';
import { erpRepository } from './erpRepository';
import { CHEQUES, EXPENSE_TXNS, LOAN_TXNS } from './mirror';
import { runWrite, runWriteOnHistory, tellingFailure, write } from './store';

// One action for each thing that people change. Each answers whether it was done, never fails, and has told the user
// when it was not. Dates are "DD/MM/YYYY", amounts rupees, stock counts in base units.

export const createPartyAction = (form: PartyForm) =>
  runWrite({ kind: 'createParty', form }, 'Could not save the party');
export const updatePartyAction = (id: number, changes: PartyChanges) =>
  runWrite({ kind: 'updateParty', id, changes }, 'Could not update the party');
export const deletePartyAction = (id: number) => runWrite({ kind: 'deleteParty', id }, 'Could not delete the party');

export const createItemAction = (form: ItemInput) => runWrite({ kind: 'createItem', form }, 'Could not save the item');
/** `itemEditOf(item, changes)` makes the edit. */
export const updateItemAction = (edit: ItemEdit) =>
  runWrite({ kind: 'updateItem', ...edit }, 'Could not update the item');
export const deleteItemAction = (id: number) => runWrite({ kind: 'deleteItem', id }, 'Could not delete the item');
export const adjustStockAction = (itemId: number, delta: number, reason?: string) =>
  runWrite({ kind: 'adjustStock', itemId, delta, reason }, 'Could not adjust stock');
export const countStockAction = (counted: ItemFigures) =>
  runWrite({ kind: 'setItemFigures', items: [counted] }, 'Could not adjust stock');
export const setItemFiguresAction = (items: ItemFigures[]) =>
  runWrite({ kind: 'setItemFigures', items }, 'Could not update the items');
export const setItemCategoryAction = (itemId: number, categoryId?: number | null) =>
  runWrite({ kind: 'setItemCategory', itemId, categoryId }, 'Could not move the item');
export const setItemBrandAction = (itemId: number, brandId?: number | null) =>
  runWrite({ kind: 'setItemBrand', itemId, brandId }, 'Could not move the item');
export const setItemPriceAction = (itemId: number, price: number, boxPrice?: number) =>
  runWrite({ kind: 'setItemPrice', itemId, price, boxPrice }, 'Could not update the item price');

export const createCategoryAction = (name: string) =>
  runWrite({ kind: 'createCategory', name }, 'Could not add the category');
export const updateCategoryAction = (id: number, name: string) =>
  runWrite({ kind: 'updateCategory', id, name }, 'Could not update the category');
export const deleteCategoryAction = (id: number) =>
  runWrite({ kind: 'deleteCategory', id }, 'Could not delete the category');
export const createUnitAction = (full: string, short: string) =>
  runWrite({ kind: 'createUnit', full, short }, 'Could not add the unit');
export const updateUnitAction = (id: number, changes: FieldsOf<'updateUnit'>['changes']) =>
  runWrite({ kind: 'updateUnit', id, changes }, 'Could not update the unit');
/** One big unit is `factor` small ones. */
export const createUnitConversionAction = (bigUnitId: number, factor: number, smallUnitId: number) =>
  runWrite({ kind: 'createUnitConversion', bigUnitId, factor, smallUnitId }, 'Could not add the conversion');
export const deleteUnitConversionAction = (id: number) =>
  runWrite({ kind: 'deleteUnitConversion', id }, 'Could not delete the conversion');
export const createBrandAction = (name: string) => runWrite({ kind: 'createBrand', name }, 'Could not add the brand');
export const updateBrandAction = (id: number, name: string) =>
  runWrite({ kind: 'updateBrand', id, name }, 'Could not update the brand');
export const deleteBrandAction = (id: number) => runWrite({ kind: 'deleteBrand', id }, 'Could not delete the brand');

const NOT_POSTED = 'Could not save the transaction';
const NOT_STORED = 'Could not save the document';
/** What a document to be posted comes from. */
interface Origin {
  /** The stored document that it replaces. */
  source?: LedgerSource | undefined;
  /** The stored document that it is made from. */
  converts?: LedgerSource | undefined;
  isImported?: true;
  /**
   * The draft of a new document, which outlives its page. By its id the document is stored once, also when it is posted
   * again.
   */
  draftId?: string | undefined;
}

export const postLedgerTxnAction = (draft: LedgerDraft, { draftId, ...origin }: Origin = {}) =>
  runWriteOnHistory(() => ({ kind: 'postLedgerTxn', draft, ...origin }), NOT_POSTED, draftId);

/** The references of sales whose last try had no answer, by their drafts. They may be in the books. */
const unanswered = new Map<string, string>();

/** Posts a sale or its return under the next free reference, and answers that, or nothing when it was refused. */
export const postNewSaleAction = (
  sale: Omit<LedgerDraft, 'ref'>,
  { converts, draftId }: Pick<Origin, 'converts' | 'draftId'>,
) =>
  postUnderNextRef(
    sale.docKey,
    (ref) => ({ kind: 'postLedgerTxn', draft: { ...sale, ref }, converts }),
    NOT_POSTED,
    draftId,
  );

/** Stores a proforma under the next free reference, and answers that, or nothing when it was refused. */
export const postNewProformaAction = (
  proforma: Omit<NonLedgerDraft, 'ref' | 'docKey'>,
  { converts, draftId }: Pick<Origin, 'converts' | 'draftId'>,
) =>
  postUnderNextRef(
    'proforma',
    (ref) => ({ kind: 'postNonLedgerDoc', draft: { ...proforma, docKey: 'proforma', ref }, converts }),
    NOT_STORED,
    draftId,
  );

async function postUnderNextRef(
  docKey: DocKey,
  opOf: (ref: string) => ErpWriteOp,
  failMsg: string,
  draftId?: string,
): Promise<string | undefined> {
  let storedAs: string | undefined;
  const post = async (ref: string): Promise<void> => {
    try {
      await write(opOf(ref), draftId);
      storedAs = ref;
    } catch (error) {
      if (error instanceof UnansweredError && draftId) unanswered.set(draftId, ref);
      // Another till may have been quicker to take the reference. Without an answer it may be this very sale.
      const next = error instanceof UnansweredError ? ref : await nextSaleRef(docKey);
      if (next === ref) throw error;
      await post(next);
    }
  };
  await tellingFailure(failMsg, async () => {
    const earlier = draftId && unanswered.get(draftId);
    if (earlier && (await erpRepository.isStored(draftId))) storedAs = earlier;
    else await post(await nextSaleRef(docKey));
  });
  return storedAs;
}
export const removeLedgerTxnAction = (source: LedgerSource) =>
  runWrite({ kind: 'removeLedgerTxn', source }, 'Could not delete the transaction');
/** Has a sale that was just stored reported to the tax authority, and answers what that said. */
export async function reportSaleAction(ref: string): Promise<TaxSubmitResult | null | undefined> {
  let answer: TaxSubmitResult | null | undefined;
  await tellingFailure('Could not save the tax authority sync result', async () => {
    answer = await erpRepository.reportSale(ref);
  });
  return answer;
}
export const postNonLedgerDocAction = (draft: NonLedgerDraft, { draftId, ...origin }: Origin = {}) =>
  runWriteOnHistory(() => ({ kind: 'postNonLedgerDoc', draft, ...origin }), NOT_STORED, draftId);
export const removeNonLedgerDocAction = (source: LedgerSource) =>
  runWrite({ kind: 'removeNonLedgerDoc', source }, 'Could not delete the document');

export const createExpenseAction = (form: ExpenseForm) =>
  runWriteOnHistory(
    () => ({ kind: 'createExpense', form: { ...form, ref: nextRef('EXP', ...Object.values(EXPENSE_TXNS)) } }),
    'Could not save the expense',
  );
export const updateExpenseAction = (id: number, changes: Partial<ExpenseForm>) =>
  runWrite({ kind: 'updateExpense', id, changes }, 'Could not update the expense');
export const deleteExpenseAction = (id: number) =>
  runWrite({ kind: 'deleteExpense', id }, 'Could not delete the expense');
export const createExpenseCategoryAction = (name: string) =>
  runWrite({ kind: 'createExpenseCategory', name }, 'Could not add the category');
export const updateExpenseCategoryAction = (id: number, name: string) =>
  runWrite({ kind: 'updateExpenseCategory', id, name }, 'Could not update the category');
/** Deletes the expenses of a category, which stays. */
export const clearExpenseCategoryAction = (id: number) =>
  runWrite({ kind: 'clearExpenseCategory', id }, 'Could not delete the expenses');
/** With `cascade` the expenses go too; without it a category that has some is kept. */
export const deleteExpenseCategoryAction = (id: number, cascade?: boolean) =>
  runWrite({ kind: 'deleteExpenseCategory', id, cascade }, 'Could not delete the category');

export const createBankAccountAction = (name: string, accountNo: string, opening: number) =>
  runWrite({ kind: 'createBankAccount', name, accountNo, opening }, 'Could not save the account');
export const updateBankAccountAction = (id: number, changes: FieldsOf<'updateBankAccount'>['changes']) =>
  runWrite({ kind: 'updateBankAccount', id, changes }, 'Could not update the account');
export const deleteBankAccountAction = (id: number) =>
  runWrite({ kind: 'deleteBankAccount', id }, 'Could not delete the account');
export const postBankTxnAction = (accountId: number, amount: number, direction: MoneyDirection, ref: string) =>
  runWrite({ kind: 'postBankTxn', accountId, amount, direction, ref }, 'Could not save the transaction');
export const postCashTxnAction = (amount: number, direction: MoneyDirection, desc: string) =>
  runWrite({ kind: 'postCashTxn', amount, direction, desc }, 'Could not save the adjustment');
export const removeMoneyTxnAction = (id: number) =>
  runWrite({ kind: 'removeMoneyTxn', id }, 'Could not delete the transaction');
export const moneyTransferAction = (
  bankAccountId: number,
  direction: FieldsOf<'moneyTransfer'>['direction'],
  amount: number,
) => runWrite({ kind: 'moneyTransfer', bankAccountId, direction, amount }, 'Could not complete the transfer');

const nextLoanRef = (): string => nextRef('LN', ...Object.values(LOAN_TXNS));
export const createLoanAccountAction = (name: string, amount: number) =>
  runWriteOnHistory(
    () => ({ kind: 'createLoanAccount', name, amount, ref: nextLoanRef() }),
    'Could not create the loan account',
  );
const OWN_LOAN_PREFIXES: Partial<Record<LoanKind, string>> = { payment: 'PMT', charge: 'CHG' };
/** Payments and charges are numbered within their loan, everything else over all loans. */
export function postLoanTxnAction(
  loanId: number,
  loanKind: LoanKind,
  txnType: string,
  amount: number,
  date?: string,
  settlementMethod?: 'cash' | 'bank',
  settlementAccountId?: number,
): Promise<boolean> {
  const ownPrefix = OWN_LOAN_PREFIXES[loanKind];
  const nextEntryRef = () => (ownPrefix ? nextRef(ownPrefix, LOAN_TXNS[loanId] ?? []) : nextLoanRef());
  const entry = { loanId, loanKind, txnType, amount, date, settlementMethod, settlementAccountId };
  return runWriteOnHistory(
    () => ({ kind: 'postLoanTxn', ...entry, ref: nextEntryRef() }),
    'Could not save the transaction',
  );
}
export const removeLoanTxnAction = (id: number) =>
  runWrite({ kind: 'removeLoanTxn', id }, 'Could not delete the transaction');

/** Without a number of its own the cheque gets the next one. */
export const createChequeAction = (
  date: string,
  partyId: number,
  direction: MoneyDirection,
  amount: number,
  ref = '',
) =>
  runWriteOnHistory(
    () => ({ kind: 'createCheque', date, partyId, direction, ref: ref.trim() || nextRef('CHQ', CHEQUES), amount }),
    'Could not save the cheque',
  );
export const settleChequeAction = (
  id: number,
  result: ChequeStatus,
  destination?: 'bank' | 'cash',
  bankAccountId?: number,
) => runWrite({ kind: 'settleCheque', id, result, destination, bankAccountId }, 'Could not update the cheque');
export const removeChequeAction = (id: number) => runWrite({ kind: 'removeCheque', id }, 'Could not delete the cheque');

export const closeFiscalYearAction = (periodStart: string, periodEnd: string) =>
  runWrite({ kind: 'closeFiscalYear', periodStart, periodEnd }, 'Could not close the financial year');

type FieldsOf<Kind extends ErpWriteOp['kind']> = Omit<ErpWriteOp<Kind>, 'kind'>;
