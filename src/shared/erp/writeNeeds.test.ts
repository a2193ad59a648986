/*
 * Checks which rights a write asks for, by trying writes against permission grids and seeing which
 * get through. `needsOfWrite` turns a write into needs, and `may` lets it pass if the grid meets
 * them all. No database is involved: a stored document is just a table and a key, and `kindOf`
 * finds its kind from that key. The built-in roles are compared with lists written out here, and
 * grids with a few rights show what each right gives by itself.
 */
import { expect, it } from 'vitest';
import { isMet } from '../permissions/needs';
import { makeGrid, type PermissionGrid } from '../permissions/permissions';
import { BUILT_IN_ROLES } from '../permissions/roles';
import type { DocKey, LedgerSource } from '../records/documents';
import { DOC_KINDS } from '../rules/documentKinds';
import { needsOfWrite } from './writeNeeds';
import type { ErpWriteKind, ErpWriteOp } from './writeOp';

/**
 * Kept out of the lists per role, because the kind of write alone doesn't decide about these: it
 * also matters which document it is and whether it is new. They have tests of their own below.
 */
type Documents = 'postLedgerTxn' | 'removeLedgerTxn' | 'postNonLedgerDoc' | 'removeNonLedgerDoc';

/**
 * `as const` keeps the names as literals, so `ALLOWED` accepts them only if they are real kinds of
 * write.
 */
const ADDS_ITEMS = ['createItem', 'createCategory', 'createUnit', 'createUnitConversion', 'createBrand'] as const;
const EDITS_ITEMS = [
  ...(['updateItem', 'adjustStock', 'setItemFigures', 'setItemCategory', 'setItemPrice', 'setItemBrand'] as const),
  ...(['updateCategory', 'updateUnit', 'updateBrand'] as const),
];
const DELETES_ITEMS = ['deleteItem', 'deleteCategory', 'deleteUnitConversion', 'deleteBrand'] as const;
const ADDS_EXPENSES = ['createExpense', 'createExpenseCategory'] as const;
const EDITS_EXPENSES = ['updateExpense', 'updateExpenseCategory'] as const;
const DELETES_EXPENSES = ['deleteExpense', 'clearExpenseCategory', 'deleteExpenseCategory'] as const;
const ADDS_MONEY = [
  ...(['createBankAccount', 'postBankTxn', 'postCashTxn', 'moneyTransfer'] as const),
  ...(['createLoanAccount', 'postLoanTxn', 'createCheque'] as const),
];
const EDITS_MONEY = ['updateBankAccount', 'settleCheque'] as const;
/**
 * Left out of `MANAGER`. Together with closing the fiscal year, these are what the admin may do
 * beyond a manager.
 */
const DELETES_MONEY = ['deleteBankAccount', 'removeMoneyTxn', 'removeLoanTxn', 'removeCheque'] as const;

const ITEMS = [...ADDS_ITEMS, ...EDITS_ITEMS, ...DELETES_ITEMS];
const MANAGER = [
  ...(['createParty', 'updateParty', 'deleteParty'] as const),
  ...[...ITEMS, ...ADDS_EXPENSES, ...EDITS_EXPENSES, ...DELETES_EXPENSES, ...ADDS_MONEY, ...EDITS_MONEY],
];

/** Which writes each built-in role may send, besides documents. */
const ALLOWED: Record<string, readonly Exclude<ErpWriteKind, Documents>[]> = {
  admin: [...MANAGER, ...DELETES_MONEY, 'closeFiscalYear'],
  manager: MANAGER,
  salesman: ['createParty'],
  cashier: ['createParty', ...ADDS_MONEY],
  stockkeeper: [...ITEMS, ...ADDS_EXPENSES, ...EDITS_EXPENSES],
  accountant: [...EDITS_EXPENSES, ...ADDS_MONEY, ...EDITS_MONEY],
};
/** They come from no screen. */
const OWNERS = ['setSaleTaxAuthorityStatus', 'createDeposit', 'deleteDeposit'] as const;
/**
 * The admin's list holds everything that the other roles have, so this covers all of `ALLOWED`.
 * The owners' kinds are in no role's list, which means that even the admin must be refused them.
 */
const OTHER_KINDS = [...(ALLOWED.admin ?? []), ...OWNERS];

const KINDS = Object.keys(DOC_KINDS) as DocKey[];
/** The shop has one document of each kind, with the place of the kind as its key. */
const stored = (docKey: DocKey): LedgerSource => ({ table: DOC_KINDS[docKey].table, pk: KINDS.indexOf(docKey) });
/**
 * The key is the place in `KINDS`, so the table isn't needed to find the kind. A key outside the
 * list gives undefined.
 */
const kindOf = async ({ pk }: LedgerSource): Promise<DocKey | undefined> => KINDS[pk];

/**
 * Every need has to be met, so a write that asks for two rights is refused to a grid with one of
 * them. A write without needs would pass for any grid.
 */
const may = async (grid: PermissionGrid, op: ErpWriteOp): Promise<boolean> =>
  (await needsOfWrite(op, kindOf)).every((need) => isMet(need, grid));

/**
 * `filter` can't wait for a promise, so the answers are collected first and matched by place. The
 * result keeps the order of `ops`, which the comparisons with whole lists rely on.
 */
async function allowedOf<Op>(ops: readonly Op[], grid: PermissionGrid, opOf: (one: Op) => ErpWriteOp): Promise<Op[]> {
  const answers = await Promise.all(ops.map((one) => may(grid, opOf(one))));
  return ops.filter((_, place) => answers[place]);
}

it.each(BUILT_IN_ROLES)('$name may write what its screens offer', async ({ id, permissions }) => {
  // Only the kind decides about these.
  const allowed = await allowedOf(OTHER_KINDS, permissions, (kind) => ({ kind }) as ErpWriteOp);
  // Filters the same list, so both sides have the same order. A role without an entry in `ALLOWED`
  // is expected to get nothing.
  expect(allowed).toEqual(OTHER_KINDS.filter((kind) => ALLOWED[id]?.includes(kind)));
});

/**
 * The total agrees with the line, 1 × 250, which matters for imports: the last test shows that a
 * total far from its lines is refused.
 */
const ONE_SOLD = { items: [{ qty: 1, price: 250 }], total: 250 };
/** Only the parts of a document that decide. */
const post = (docKey: DocKey, more: { source?: LedgerSource; converts?: LedgerSource; isImported?: true } = {}) =>
  ({ kind: 'postLedgerTxn', draft: { docKey, ...ONE_SOLD }, ...more }) as unknown as ErpWriteOp;

// The roles stand in the order of `BUILT_IN_ROLES`. A `source` makes a post a correction, which is
// why the accountant may correct a bill but not enter one, and why calling a correction imported
// changes nothing about who may make it. An opening balance below zero asks for more than the
// plain write: the salesman and the cashier may add a party, but not one that the shop owes, and
// the cashier may add a bank account, but not an overdrawn one.
it.each([
  { does: 'sells', op: post('sale-invoices'), roles: 'admin manager salesman cashier' },
  { does: 'imports', op: post('sale-invoices', { isImported: true }), roles: 'admin' },
  {
    does: 'turns an estimate into a sale',
    op: post('sale-invoices', { converts: stored('estimate') }),
    roles: 'admin manager salesman cashier',
  },
  {
    does: 'corrects a sale',
    op: post('sale-invoices', { source: stored('sale-invoices') }),
    roles: 'admin manager',
  },
  { does: 'buys', op: post('purchase-bills'), roles: 'admin manager stockkeeper' },
  {
    does: 'corrects a bill',
    op: post('purchase-bills', { source: stored('purchase-bills') }),
    roles: 'admin manager stockkeeper accountant',
  },
  {
    does: 'corrects a sale and calls it imported',
    op: post('sale-invoices', { source: stored('sale-invoices'), isImported: true }),
    roles: 'admin manager',
  },
  {
    does: 'adds a party that the shop owes something',
    op: { kind: 'createParty', form: { name: 'Kamran', openingBalance: -2000 } } as const,
    roles: 'admin manager',
  },
  {
    does: 'adds a bank account that is overdrawn',
    op: { kind: 'createBankAccount', name: 'HBL', accountNo: '', opening: -2000 } as const,
    roles: 'admin manager accountant',
  },
  {
    does: 'deletes a sale',
    op: { kind: 'removeLedgerTxn', source: stored('sale-invoices') } as const,
    roles: 'admin manager',
  },
])('$roles $does', async ({ op, roles }) => {
  const answers = await Promise.all(BUILT_IN_ROLES.map(({ permissions }) => may(permissions, op)));
  expect(BUILT_IN_ROLES.filter((_, place) => answers[place]).map(({ id }) => id)).toEqual(roles.split(' '));
});

it.each(['sale', 'purchase'] as const)('gives the right to the %s side no document of the other', async (side) => {
  // Every kind belongs to one of the two sides, so the purchase side is whatever isn't a sale.
  const own = KINDS.filter((kind) => DOC_KINDS[kind].isSale === (side === 'sale'));
  const tries: Record<'add' | 'edit' | 'delete', (docKey: DocKey) => ErpWriteOp> = {
    add: post,
    edit: (docKey) => post(docKey, { source: stored(docKey) }),
    // Used for ledger documents too: the right depends on the kind that `kindOf` finds for the
    // source, not on which of the two removing writes is sent.
    delete: (docKey) => ({ kind: 'removeNonLedgerDoc', source: stored(docKey) }),
  };
  for (const action of ['add', 'edit', 'delete'] as const) {
    const grid = makeGrid({ [side]: { view: true, [action]: true } });
    // The action is part of the compared value, so that a failure tells which of the three it was.
    expect([action, await allowedOf(KINDS, grid, tries[action])]).toEqual([action, own]);
  }
});

it('adds nothing for a role that may only edit, whatever the balance is', async () => {
  const grid = makeGrid({ parties: { view: true, edit: true }, cashbank: { view: true, edit: true } });
  // Six writes, two for each sign of the balance. A negative one asks for more than adding does,
  // and this shows that the right to edit can't stand in for the right to add.
  const tries = [-1, 0, 1].flatMap((balance): ErpWriteOp[] => [
    { kind: 'createParty', form: { name: 'Kamran', openingBalance: balance } },
    { kind: 'createBankAccount', name: 'HBL', accountNo: '', opening: balance },
  ]);
  expect(await allowedOf(tries, grid, (op) => op)).toEqual([]);
});

it('lets a role of the utilities import whatever a file may hold', async () => {
  const utilities = makeGrid({ utilities: { view: true, edit: true } });
  const imported = ['createCategory', 'updateUnit', 'createItem', 'updateItem', 'createParty', 'updateParty'] as const;
  // Utilities is the only area granted, so these pass without any right to items or parties.
  expect(await allowedOf(imported, utilities, (kind) => ({ kind }) as ErpWriteOp)).toEqual(imported);
  // Of all the kinds of documents, an import may bring in only these two.
  expect(await allowedOf(KINDS, utilities, (docKey) => post(docKey, { isImported: true }))).toEqual([
    'sale-invoices',
    'purchase-bills',
  ]);
  const bill = post('purchase-bills', { isImported: true }) as ErpWriteOp<'postLedgerTxn'>;
  // Each of these replaces parts of a bill whose one line comes to 250. A total of 249.5 is near
  // enough to pass. A bill without lines, a total of 19,000 and a draft with a balance, whether
  // 250 or -19,000, are refused.
  const bills = [
    { total: 249.5 },
    { items: [] },
    { total: 19_000 },
    { balance: 250 },
    { balance: -19_000, partyId: 1 },
  ];
  const listed = await allowedOf(bills, utilities, (odd) => ({ ...bill, draft: { ...bill.draft, ...odd } }));
  expect(listed).toEqual(bills.slice(0, 1));
  // The same sale without the import mark is refused, and so is a delete, so the right to import
  // doesn't reach beyond importing.
  const others: ErpWriteOp[] = [post('sale-invoices'), { kind: 'deleteItem', id: 1 }];
  expect(await allowedOf(others, utilities, (op) => op)).toEqual([]);
});
