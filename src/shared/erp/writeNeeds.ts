import { isNameIn } from '#basics/isNameIn';
import type { DraftPlace } from '../drafts/drafts';
import type { Need } from '../permissions/needs';
import type { DocKey, LedgerSource } from '../records/documents';
import { DOC_KINDS } from '../rules/documentKinds';
import { isOfList } from './write/soundDocument';
import type { ErpWriteKind, ErpWriteOp } from './writeOp';

type Action = 'view' | 'add' | 'edit' | 'delete';
/** Answers which kind of document is stored there. None when it is gone. */
type KindOfStored = (source: LedgerSource) => Promise<DocKey | undefined>;
type Needs = readonly Need[];
type NeedsOfOp<Kind extends ErpWriteKind> = (op: ErpWriteOp<Kind>, kindOf: KindOfStored) => Needs | Promise<Needs>;

/** What a role must allow to edit later what another till may have made as well. */
const TO_EDIT = {
  createParty: ['parties.edit', 'utilities.edit'],
  createItem: ['items.edit', 'utilities.edit'],
  createBankAccount: ['cashbank.edit'],
  // It can only be deleted, and made anew.
  createUnitConversion: ['items.delete'],
} as const satisfies Partial<Record<ErpWriteKind, Need>>;

/** Undefined where nothing new is made that another till may have, too. */
export const needToEdit = (kind: ErpWriteKind): Need | undefined =>
  isNameIn(TO_EDIT, kind) ? TO_EDIT[kind] : undefined;

/** What a role must allow for each kind of write: what the screens that offer it ask for. */
const NEEDS: { readonly [Kind in ErpWriteKind]: Need | NeedsOfOp<Kind> } = {
  postLedgerTxn: needsOfDocument,
  removeLedgerTxn: needsOfRemoval,
  postNonLedgerDoc: needsOfDocument,
  removeNonLedgerDoc: needsOfRemoval,
  // The books themselves store what the tax authority answers.
  setSaleTaxAuthorityStatus: 'owner',
  closeFiscalYear: ['utilities.edit'],

  // Utilities import and change records of many kinds. Samples are for the owner alone, as they hold money of all kinds.
  createParty: needsOfParty,
  updateParty: TO_EDIT.createParty,
  deleteParty: ['parties.delete'],

  createItem: ['items.add', 'utilities.edit'],
  updateItem: TO_EDIT.createItem,
  deleteItem: ['items.delete'],
  adjustStock: ['items.edit', 'utilities.edit'],
  setItemFigures: ['items.edit', 'utilities.edit'],
  setItemCategory: ['items.edit'],
  setItemPrice: ['items.edit'],
  setItemBrand: ['items.edit'],

  createCategory: ['items.add', 'utilities.edit'],
  updateCategory: ['items.edit', 'utilities.edit'],
  deleteCategory: ['items.delete'],
  createUnit: ['items.add', 'utilities.edit'],
  updateUnit: ['items.edit', 'utilities.edit'],
  // Giving an item a second unit also links the two units.
  createUnitConversion: ['items.add', 'items.edit', 'utilities.edit'],
  deleteUnitConversion: TO_EDIT.createUnitConversion,
  createBrand: ['items.add', 'utilities.edit'],
  updateBrand: ['items.edit', 'utilities.edit'],
  deleteBrand: ['items.delete'],

  createExpense: ['purchase.add'],
  updateExpense: ['purchase.edit'],
  deleteExpense: ['purchase.delete'],
  createExpenseCategory: ['purchase.add'],
  updateExpenseCategory: ['purchase.edit'],
  clearExpenseCategory: ['purchase.delete'],
  deleteExpenseCategory: ['purchase.delete'],
  // The screens store and delete them as payments.
  createDeposit: 'owner',
  deleteDeposit: 'owner',

  createBankAccount: needsOfAccount,
  updateBankAccount: TO_EDIT.createBankAccount,
  deleteBankAccount: ['cashbank.delete'],
  postBankTxn: ['cashbank.add'],
  postCashTxn: ['cashbank.add'],
  removeMoneyTxn: ['cashbank.delete'],
  moneyTransfer: ['cashbank.add'],

  createLoanAccount: ['cashbank.add'],
  postLoanTxn: ['cashbank.add'],
  removeLoanTxn: ['cashbank.delete'],
  createCheque: ['cashbank.add'],
  settleCheque: ['cashbank.edit'],
  removeCheque: ['cashbank.delete'],
};

/** All that somebody must meet. Without a look at the books it is the least that the write may need. */
export async function needsOfWrite<Kind extends ErpWriteKind>(
  op: ErpWriteOp<Kind> & { kind: Kind },
  kindOf: KindOfStored = async () => undefined,
): Promise<Needs> {
  const need = NEEDS[op.kind];
  return typeof need === 'function' ? need(op, kindOf) : [need];
}

/** What an edit replaces, or a new document is made from, is of the same module: the books refuse all else. */
function needsOfDocument(op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>): Needs {
  // Samples are imported, too.
  if (isImport(op)) return [isOfList(op.draft) ? ['utilities.edit'] : 'owner'];
  return [toDocuments(op.source ? 'edit' : 'add', DOC_KINDS[op.draft.docKey].isSale)];
}

/** What the shop owes somebody pays for goods, so whoever may only add parties adds none with a balance. */
function needsOfParty({ form }: { form?: { openingBalance?: unknown } }): Needs {
  const toAdd: Need = ['parties.add', 'utilities.edit'];
  return form?.openingBalance ? [toAdd, ['parties.edit', 'utilities.edit']] : [toAdd];
}

/** What is missing in a new account would take up the money that is paid into it. */
function needsOfAccount({ opening = 0 }: { opening?: number }): Needs {
  return opening < 0 ? [['cashbank.add'], ['cashbank.edit']] : [['cashbank.add']];
}

/** Only new documents are imported. */
export const isImport = (op: ErpWriteOp): boolean =>
  'isImported' in op && op.isImported === true && !op.source && !op.converts;

/** What a role must allow to enter a new document there, and so to go on with one that somebody has left open. */
export const needOfDraft = (place: DraftPlace): Need =>
  toDocuments('add', place === 'checkout' || DOC_KINDS[place].isSale);

/** To print one of them. Others may put it on paper later, where anybody can read it. */
export const needOfReceipt = (docKey: DocKey): Need =>
  (['view', 'add', 'edit'] as const).flatMap((action) => toDocuments(action, DOC_KINDS[docKey].isSale));

const toDocuments = (action: Action, isSale: boolean) => [`${isSale ? 'sale' : 'purchase'}.${action}`] as const;

/** Some tables hold both sides, so the document itself tells its own. For one that is gone either right will do. */
async function needsOfRemoval(
  { source }: ErpWriteOp<'removeLedgerTxn' | 'removeNonLedgerDoc'>,
  kindOf: KindOfStored,
): Promise<Needs> {
  const stored = await kindOf(source);
  if (stored) return [toDocuments('delete', DOC_KINDS[stored].isSale)];
  const kinds = Object.values<(typeof DOC_KINDS)[DocKey]>(DOC_KINDS).filter(({ table }) => table === source.table);
  return [kinds.flatMap(({ isSale }) => toDocuments('delete', isSale))];
}
