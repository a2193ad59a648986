import type { DraftPlace } from '../drafts/drafts';
import type { Need } from '../permissions/needs';
import type { DocKey, LedgerSource } from '../records/documents';
import { DOC_KINDS } from '../rules/documentKinds';
import type { ErpWriteKind, ErpWriteOp } from './writeOp';

type Action = 'view' | 'add' | 'edit' | 'delete';
/** Answers which kind of document is stored there. None when it is gone. */
type KindOfStored = (source: LedgerSource) => Promise<DocKey | undefined>;
type NeedsOfOp<Kind extends ErpWriteKind> = (
  op: ErpWriteOp<Kind>,
  kindOf: KindOfStored,
) => readonly Need[] | Promise<readonly Need[]>;

/** What a role must allow for each kind of write: what the screens that offer it ask for. */
const NEEDS: { readonly [Kind in ErpWriteKind]: Need | NeedsOfOp<Kind> } = {
  postLedgerTxn: needsOfDocument,
  removeLedgerTxn: async ({ source }, kindOf) => [await toStored('delete', source, kindOf)],
  postNonLedgerDoc: needsOfDocument,
  removeNonLedgerDoc: async ({ source }, kindOf) => [await toStored('delete', source, kindOf)],
  // The books themselves store what the tax authority answers.
  setSaleTaxAuthorityStatus: 'owner',
  closeFiscalYear: ['utilities.edit'],

  // Utilities import and change records of many kinds. Samples are for the owner alone, as they hold money of all kinds.
  createParty: ['parties.add', 'utilities.edit'],
  updateParty: ['parties.edit', 'utilities.edit'],
  deleteParty: ['parties.delete'],

  createItem: ['items.add', 'utilities.edit'],
  updateItem: ['items.edit', 'utilities.edit'],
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
  deleteUnitConversion: ['items.delete'],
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

  createBankAccount: ['cashbank.add'],
  updateBankAccount: ['cashbank.edit'],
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

/** All of these must be met. Without a look at the books they are the least that the write may need. */
export async function needsOfWrite<Kind extends ErpWriteKind>(
  op: ErpWriteOp<Kind> & { kind: Kind },
  kindOf: KindOfStored = async () => undefined,
): Promise<readonly Need[]> {
  const needs = NEEDS[op.kind];
  return typeof needs === 'function' ? needs(op, kindOf) : [needs];
}

/** An edit replaces the stored document, and a conversion closes it: that needs a right to its own module as well. */
async function needsOfDocument(
  op: ErpWriteOp<'postLedgerTxn' | 'postNonLedgerDoc'>,
  kindOf: KindOfStored,
): Promise<Need[]> {
  const { draft, source, converts } = op;
  return [
    isImport(op) ? ['utilities.edit'] : toDocuments(source ? 'edit' : 'add', DOC_KINDS[draft.docKey].isSale),
    ...(source ? [await toStored('edit', source, kindOf)] : []),
    ...(converts ? [await toStored('add', converts, kindOf)] : []),
  ];
}

export const isImport = (op: ErpWriteOp): boolean => 'isImported' in op && op.isImported === true;

/** What a role must allow to enter a new document there, and so to go on with one that somebody has left open. */
export const needOfDraft = (place: DraftPlace): Need =>
  toDocuments('add', place === 'checkout' || DOC_KINDS[place].isSale);

/** To print one of them. Others may put it on paper later, where anybody can read it. */
export const needOfReceipt = (docKey: DocKey): Need =>
  (['view', 'add', 'edit'] as const).flatMap((action) => toDocuments(action, DOC_KINDS[docKey].isSale));

const toDocuments = (action: Action, isSale: boolean) => [`${isSale ? 'sale' : 'purchase'}.${action}`] as const;

/** Some tables hold both sides, so the document itself tells its own. For one that is gone either right will do. */
async function toStored(action: Action, source: LedgerSource, kindOf: KindOfStored): Promise<Need> {
  const stored = await kindOf(source);
  if (stored) return toDocuments(action, DOC_KINDS[stored].isSale);
  const { table } = source;
  const kinds = Object.values<(typeof DOC_KINDS)[DocKey]>(DOC_KINDS).filter((kind) => kind.table === table);
  return kinds.flatMap(({ isSale }) => toDocuments(action, isSale));
}
