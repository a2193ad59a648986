/*
 * Lists, for each kind of write, what has to hold before it is carried out: a schema for each
 * field, where needed a condition across fields, and where needed the stored rows that must be
 * there. It is a table of data and functions; nothing in it queries the database. The rules and
 * listings are written for parsed fields, in which an id of 0 or null has often become undefined
 * already. The rows are returned in the form that `checkNamedRows` takes, which does the looking
 * up.
 */
import type { StoredPaymentMethod } from '../../records/money';
import { displayDateToDb } from '../../rules/dates';
import { goesThroughBank } from '../../rules/paymentMethods';
import type { ErpWriteKind, WriteFields } from '../writeOp';
import {
  LEDGER_SORTS,
  NON_LEDGER_SORTS,
  ledgerDraft,
  ledgerSource,
  nonLedgerDraft,
  nonLedgerSource,
  rowsNamedByDraft,
} from './documents';
import { depositForm, expenseChanges, newExpense, partyChanges, partyForm } from './forms';
import { STAYS_COUNTED, itemEdit, itemFigures, itemInput, rowsNamedByItem } from './items';
import { CHOOSE_BANK, mustExist, bankMustExist, removes, type NamedRows } from './namedRows';
import {
  aboveZero,
  amount,
  cashOrBank,
  choice,
  date,
  dateOrToday,
  filledName,
  flag,
  id,
  idOrNone,
  list,
  movedAmount,
  optionalId,
  optionalText,
  record,
  signed,
  storedText,
  text,
  type Fields,
} from './values';

/** The checks that a write of one kind has to pass before its handler sees it. */
export interface WriteCheck<Op> {
  /**
   * `Fields` asks for a schema for optional fields too, so a field added to a write doesn't
   * compile until it is checked here.
   */
  fields: Fields<Op>;
  /** A condition on several fields together. */
  rule?: { holds: (op: Op) => boolean; otherwise: string };
  /**
   * Only says what to look up. Each entry also carries whether the row is needed or may be gone
   * already.
   */
  namedRows?: (op: Op) => NamedRows[];
}

/**
 * Spread into both kinds of posting. What is converted comes from the non-ledger documents in
 * either case. `flag` is optional by itself, so it needs no `optional()`.
 */
const origin = { converts: nonLedgerSource.optional(), isImported: flag('import') };
/**
 * The amounts that go with it can't be negative, so this word alone tells which way the money
 * moves.
 */
const direction = choice('direction of the money', ['in', 'out']);
/**
 * `text` lets an empty text through, so either name may be blank as long as `UNIT_IS_NAMED` finds
 * something in the other.
 */
const unitNames = { full: text('unit’s name'), short: text('unit’s short name') };
const UNIT_IS_NAMED = {
  // Joins both names and looks for anything but blanks: '' with 'pc' holds, '' with two spaces
  // doesn't.
  holds: ({ full, short }: WriteFields['createUnit']) => (full + short).trim() !== '',
  otherwise: 'Enter the unit’s name.',
};
/**
 * Stricter than for a new unit: a name may be left out of an edit, but one that is sent has to be
 * filled. No rule on the pair is therefore needed.
 */
const unitChanges = record('unit', {
  full: filledName('unit’s name'),
  short: filledName('unit’s short name'),
}).partial();
/** Money that goes through a bank has to say through which, or it would move no account. */
const namesItsBank = (method: StoredPaymentMethod | undefined, accountId: number | undefined): boolean =>
  !goesThroughBank(method) || accountId !== undefined;
/**
 * A bare shape, because a new account takes these as its own fields and an edit wraps them in a
 * partial record. The opening balance may be negative, and the account number may be empty.
 */
const bankAccount = {
  name: filledName('account’s name'),
  accountNo: text('account number'),
  opening: signed('opening balance'),
};

/**
 * `satisfies` makes the compiler ask for every kind of write while each entry keeps its own exact
 * type. An entry without `namedRows` asks for no look-up, as with the deletion of a party or an
 * item.
 */
export const WRITE_CHECKS = {
  postLedgerTxn: {
    fields: { draft: ledgerDraft, source: ledgerSource.optional(), ...origin },
    namedRows: ({ draft, source }) => rowsNamedByDraft(draft, source, LEDGER_SORTS),
  },
  removeLedgerTxn: {
    fields: { source: ledgerSource },
    // A removal passes when the row is already gone, so sending it twice is no error. A row that
    // is there but of another sort is still refused, where its sort has a condition.
    namedRows: ({ source }) => [removes(LEDGER_SORTS[source.table], source.pk)],
  },
  postNonLedgerDoc: {
    fields: { draft: nonLedgerDraft, source: nonLedgerSource.optional(), ...origin },
    // The other table of sorts matters here: `sales` holds both sales and proformas, so the name
    // of the table alone doesn't tell which one is meant.
    namedRows: ({ draft, source }) => rowsNamedByDraft(draft, source, NON_LEDGER_SORTS),
  },
  removeNonLedgerDoc: {
    fields: { source: nonLedgerSource },
    namedRows: ({ source }) => [removes(NON_LEDGER_SORTS[source.table], source.pk)],
  },
  setSaleTaxAuthorityStatus: {
    fields: {
      saleRef: storedText('sale’s number'),
      status: choice('status with the tax authority', ['not_applicable', 'pending', 'synced', 'failed']),
      invoiceNo: optionalText('tax authority’s invoice number'),
      error: optionalText('tax authority’s answer'),
    },
  },
  closeFiscalYear: {
    fields: { periodStart: date('start of the year'), periodEnd: date('end of the year') },
    rule: {
      // As displayed, 31/12/2024 would come after 01/01/2025, because the day stands first. Both
      // are therefore turned into their stored form before they are compared. A year that starts
      // and ends on the same day holds.
      holds: ({ periodStart, periodEnd }) => displayDateToDb(periodStart) <= displayDateToDb(periodEnd),
      otherwise: 'The end of the year lies before its start. Check both dates.',
    },
  },

  createParty: { fields: { form: partyForm } },
  updateParty: {
    fields: { id: id('party'), changes: partyChanges },
    // No earlier names are given, so a party that has been deleted can't be edited.
    namedRows: ({ id }) => [mustExist('party', [id])],
  },
  deleteParty: { fields: { id: id('party') } },

  createItem: { fields: { form: itemInput }, namedRows: ({ form }) => rowsNamedByItem(form) },
  updateItem: {
    fields: itemEdit,
    rule: STAYS_COUNTED,
    // The id does two things: the item itself has to exist, and the category, brand and units it
    // names now stay allowed even if deleted. `createItem` passes no id, so it has neither.
    namedRows: ({ id, changes }) => rowsNamedByItem(changes, id),
  },
  deleteItem: { fields: { id: id('item') } },
  adjustStock: {
    fields: {
      itemId: id('item'),
      delta: signed('quantity'),
      reason: optionalText('reason'),
    },
    // The quantity may have either sign, so one write serves to add stock and to take it away.
    namedRows: ({ itemId }) => [mustExist('item', [itemId])],
  },
  setItemFigures: {
    fields: { items: list('list of items', itemFigures) },
    // All items go into one entry, which means one query however long the list is. `mustExist`
    // drops repeats, so 4, 4, 9 becomes 4, 9. The look-up compares the number of rows with the
    // number of ids and would otherwise come up short. An empty list asks nothing.
    namedRows: ({ items }) => [
      mustExist(
        'item',
        items.map(({ id }) => id),
      ),
    ],
  },
  setItemCategory: {
    fields: { itemId: id('item'), categoryId: optionalId('category') },
    // A category of 0 or null has become undefined and names no row, so only the item is looked
    // up. Unlike in the item's form, a deleted category is refused even if the item has it now.
    namedRows: ({ itemId, categoryId }) => [mustExist('item', [itemId]), mustExist('category', [categoryId])],
  },
  setItemPrice: {
    fields: { itemId: id('item'), price: amount('price'), boxPrice: amount('price').optional() },
    namedRows: ({ itemId }) => [mustExist('item', [itemId])],
  },
  setItemBrand: {
    fields: { itemId: id('item'), brandId: optionalId('brand') },
    // Follows the same rules as the category above.
    namedRows: ({ itemId, brandId }) => [mustExist('item', [itemId]), mustExist('brand', [brandId])],
  },

  createCategory: { fields: { name: filledName('category’s name') } },
  updateCategory: {
    fields: { id: id('category'), name: filledName('category’s name') },
    namedRows: ({ id }) => [mustExist('category', [id])],
  },
  deleteCategory: { fields: { id: id('category') } },
  createUnit: { fields: unitNames, rule: UNIT_IS_NAMED },
  updateUnit: {
    fields: { id: id('unit'), changes: unitChanges },
    namedRows: ({ id }) => [mustExist('unit', [id])],
  },
  createUnitConversion: {
    fields: { bigUnitId: id('big unit'), smallUnitId: id('small unit'), factor: aboveZero('conversion rate') },
    rule: {
      // Each id is valid by itself, so only a look at both can refuse a unit paired with itself.
      holds: ({ bigUnitId, smallUnitId }) => bigUnitId !== smallUnitId,
      otherwise: 'Choose two different units.',
    },
    // Both units go into one look-up, and it fails if either of them is missing.
    namedRows: ({ bigUnitId, smallUnitId }) => [mustExist('unit', [bigUnitId, smallUnitId])],
  },
  deleteUnitConversion: { fields: { id: id('conversion') } },
  createBrand: { fields: { name: filledName('brand’s name') } },
  updateBrand: {
    fields: { id: id('brand'), name: filledName('brand’s name') },
    namedRows: ({ id }) => [mustExist('brand', [id])],
  },
  deleteBrand: { fields: { id: id('brand') } },

  createExpense: {
    fields: { form: newExpense },
    rule: {
      // An expense of 0 moves no money, so it needs no bank. With a total of 50 paid through a
      // bank, the account has to be named.
      holds: ({ form }) => form.total === 0 || namesItsBank(form.paymentMethod, form.bankAccountId),
      otherwise: CHOOSE_BANK,
    },
    // For a method that doesn't go through a bank, `bankMustExist` names no row, and the account's
    // id is ignored.
    namedRows: ({ form }) => [
      mustExist('expenseCategory', [form.categoryId]),
      bankMustExist(form.paymentMethod, form.bankAccountId),
    ],
  },
  updateExpense: {
    fields: { id: id('expense'), changes: expenseChanges },
    // An expense may keep a category that was deleted since. If it names category 3, which is
    // gone, the look-up finds no row, the statement then returns 3, and the edit passes. Changing
    // it to another deleted category is refused.
    namedRows: ({ id, changes }) => [
      mustExist('expense', [id]),
      mustExist('expenseCategory', [changes.categoryId], {
        sql: 'SELECT category_id AS id FROM expenses WHERE id = ?',
        params: [id],
      }),
    ],
  },
  deleteExpense: { fields: { id: id('expense') } },
  createExpenseCategory: { fields: { name: filledName('category’s name') } },
  updateExpenseCategory: {
    fields: { id: id('expense category'), name: filledName('category’s name') },
    namedRows: ({ id }) => [mustExist('expenseCategory', [id])],
  },
  clearExpenseCategory: { fields: { id: id('expense category') } },
  deleteExpenseCategory: { fields: { id: id('expense category'), cascade: flag('choice to delete its expenses') } },
  createDeposit: {
    fields: { form: depositForm },
    // Party and bank account are listed apart because they lie in different tables and have
    // different refusals.
    namedRows: ({ form }) => [
      mustExist('party', [form.companyId]),
      bankMustExist(form.paymentMethod, form.bankAccountId),
    ],
  },
  deleteDeposit: { fields: { id: id('deposit') } },

  createBankAccount: { fields: bankAccount },
  updateBankAccount: {
    fields: { id: id('bank account'), changes: record('bank account', bankAccount).partial() },
    // Bank and loan accounts share a table, so the id of a loan account is refused here with a
    // message of its own.
    namedRows: ({ id }) => [mustExist('bankAccount', [id])],
  },
  deleteBankAccount: { fields: { id: id('bank account') }, namedRows: ({ id }) => [removes('bankAccount', id)] },
  postBankTxn: {
    fields: {
      accountId: id('bank account'),
      amount: movedAmount,
      direction,
      ref: text('reference'),
    },
    namedRows: ({ accountId }) => [mustExist('bankAccount', [accountId])],
  },
  postCashTxn: {
    fields: { amount: movedAmount, direction, desc: optionalText('description') },
  },
  removeMoneyTxn: { fields: { id: id('entry') }, namedRows: ({ id }) => [removes('moneyEntry', id)] },
  moneyTransfer: {
    fields: {
      bankAccountId: id('bank account'),
      direction: choice('direction of the transfer', ['bankToCash', 'cashToBank']),
      amount: movedAmount,
    },
    // Only the bank's side is named. The cash side has no id in this write.
    namedRows: ({ bankAccountId }) => [mustExist('bankAccount', [bankAccountId])],
  },

  createLoanAccount: {
    fields: {
      name: filledName('loan’s name'),
      amount: amount('amount'),
      ref: text('reference'),
    },
  },
  postLoanTxn: {
    fields: {
      loanId: id('loan account'),
      loanKind: choice('kind of entry', ['disbursement', 'payment', 'charge']),
      txnType: optionalText('kind of charge'),
      amount: movedAmount,
      ref: text('reference'),
      date: dateOrToday('date'),
      settlementMethod: cashOrBank('payment method'),
      settlementAccountId: optionalId('bank account'),
    },
    rule: {
      // A payment has to say how it is settled, while a disbursement or a charge gets past the
      // first half without that. The second half then asks for the account: 'bank' with an id of 0
      // is refused, because `optionalId` has turned the 0 into undefined.
      holds: ({ loanKind, settlementMethod, settlementAccountId }) =>
        (loanKind !== 'payment' || !!settlementMethod) && namesItsBank(settlementMethod, settlementAccountId),
      otherwise: CHOOSE_BANK,
    },
    // Both ids point into `accounts`, and each entry checks the type of its row. A loan account
    // given as the bank to settle from is therefore refused.
    namedRows: ({ loanId, settlementMethod, settlementAccountId }) => [
      mustExist('loanAccount', [loanId]),
      bankMustExist(settlementMethod, settlementAccountId),
    ],
  },
  removeLoanTxn: { fields: { id: id('entry') }, namedRows: ({ id }) => [removes('loanEntry', id)] },
  createCheque: {
    fields: {
      date: date('date'),
      ref: text('cheque number'),
      amount: amount('amount'),
      direction,
      partyId: idOrNone('party'),
    },
    // A cheque without a party arrives as 0, which `mustExist` takes for no row, so nothing is
    // looked up.
    namedRows: ({ partyId }) => [mustExist('party', [partyId])],
  },
  settleCheque: {
    fields: {
      id: id('cheque'),
      result: choice('cheque’s status', ['open', 'cleared', 'bounced']),
      destination: cashOrBank('account for the cheque'),
      bankAccountId: optionalId('bank account'),
    },
    rule: { holds: (op) => namesItsBank(op.destination, op.bankAccountId), otherwise: CHOOSE_BANK },
    // The destination decides whether the account counts: with 'cash' its id is ignored, with
    // 'bank' it must be a bank account. Cheques share their table with other payments, and the id
    // of one of those is refused.
    namedRows: ({ id, destination, bankAccountId }) => [
      mustExist('cheque', [id]),
      bankMustExist(destination, bankAccountId),
    ],
  },
  removeCheque: { fields: { id: id('cheque') }, namedRows: ({ id }) => [removes('cheque', id)] },
} satisfies { [Kind in ErpWriteKind]: WriteCheck<WriteFields[Kind]> };
