/*
 * Runs the real books of a filled shop behind a stubbed bridge and sign-in, and compares what a
 * page can read under different roles. `openHost` builds the shop and switches roles, and `seenBy`
 * turns everything a page can fetch into a sorted list of labels. Roles of the trade are checked
 * by what is missing from the owner's list, others by the exact list they get. The last test
 * follows one page through changes of role and a write.
 */
import { expect, it } from 'vitest';
import type { Caller } from '#bridge/server';
import { openBusyShop } from '#shared/erp/checks/testWrites';
import type { ErpDelta } from '#shared/erp/delta';
import { HISTORY_TABLES } from '#shared/erp/history';
import { HISTORY_READINGS } from '#shared/erp/read/history';
import { unpack } from '#shared/erp/read/reading';
import { draftOf } from '#shared/erp/write/testShop';
import { fullGrid, makeGrid, type PermissionGrid } from '#shared/permissions/permissions';
import { resolveRole } from '#shared/permissions/roles';
import { ErpService } from '../erp/erpService';
import { followRole } from './readableBooks';
import type { Rights } from './signedIn';

/**
 * Stands for the window that asks. What the books push is collected by the bridge below, not here.
 */
const page: Caller = { id: 'page', windowId: 'page', push() {}, onGone() {} };

/** The host of a shop that has one of everything. */
async function openHost() {
  const { shop, sound } = await openBusyShop();
  await shop.write({ kind: 'adjustStock', ...sound.adjustStock });
  // The opening balance, like the account number and the 700 below, gives `seenBy` a value to
  // find. A field that is blank for the owner too could not show that a role has it hidden.
  await shop.write({ kind: 'createParty', form: { name: 'Karim', phone: '0300 1234567', openingBalance: 5000 } });
  await shop.write({ kind: 'createBankAccount', name: 'Savings', accountNo: 'PK12', opening: 700 });
  await shop.write({ kind: 'postCashTxn', amount: 50, direction: 'out', desc: 'School fees' });
  // Bills without a party owe nobody anything, so roles that get other bills for the balances may
  // have these withheld. They get a label of their own for that.
  const inCash = { ref: 'CASH-1', partyId: null, partyPhone: '+923001234567', note: 'Call when the next come' };
  for (const docKey of ['sale-invoices', 'purchase-bills'] as const) await shop.post(draftOf(docKey, inCash));
  const pushed: ErpDelta[] = [];
  const log = { info() {}, warn() {}, error() {} };
  const bridge = {
    pushExcept: (_page: unknown, _channel: string, delta: unknown) => pushed.push(delta as ErpDelta),
    isLoadedFor: () => true,
  };
  const erp = new ErpService(() => shop.db, bridge as never, log);
  let rights: Rights = { kind: 'signedOut', why: '' };
  // Does nothing until `followRole` subscribes and puts its listener here, so a sign-in has to
  // come after that.
  let tell = (): void => undefined;
  await followRole(erp, {
    rights: async () => rights,
    onChange: (listener) => (tell = () => listener({ shift: '', isSomebodyIn: true })),
  });
  return {
    erp: erp.handlers,
    pushed,
    async signIn(grid: PermissionGrid | 'owner') {
      // Must be set before `tell`, because the listener is told only that somebody is in and has
      // to ask `rights` for the grid.
      rights = grid === 'owner' ? { kind: 'owner' } : { kind: 'limited', grid, why: '' };
      tell();
      // Gives promises that the listener started time to settle, so that the turn they ask for is
      // queued before the one below.
      await new Promise(setImmediate);
      // Comes after the turn in which the books follow.
      await erp.inTurn(async () => undefined);
    },
  };
}

/** All that a page gets to see, whatever it asks for. */
async function seenBy({ erp }: Awaited<ReturnType<typeof openHost>>): Promise<string[]> {
  const { changes } = await erp.hydrate(page);
  const lists = Object.entries(changes).filter(([, change]) => change && 'put' in change && change.put?.length);
  const seen = lists.map(([name]) => name);
  // A list can arrive with some fields blanked, which its name alone would not show. These labels
  // tell the two apart: a role that gets Karim without his 5000 has "parties" but not "opening
  // balances".
  if (changes.parties?.put?.some(({ openingBalance }) => openingBalance)) seen.push('opening balances');
  if (changes.bankAccounts?.put?.some(({ balance }) => balance !== 0)) seen.push('bank balances');
  if (changes.bankAccounts?.put?.some(({ accountNo }) => accountNo)) seen.push('account numbers');
  if (changes.items?.put?.some(({ purchasePrice }) => purchasePrice)) seen.push('purchase prices');
  const offered = await erp.historyKeys(page, { kind: 'all' });
  for (const table of HISTORY_TABLES) {
    const ask = async () => erp.historySlice(page, table, { from: 1, to: 9999 });
    const slice = await ask().catch(() => undefined);
    // The keys on offer and the slices must agree for every table. A table offered but refused
    // would leave the page asking in vain, and one readable but not offered would be a way around
    // the role.
    expect([table, offered[table] !== undefined]).toEqual([table, slice !== undefined]);
    if (!slice) continue;
    if (slice.rows[0]?.rows.length) seen.push(table);
    const {
      sales = [],
      purchases = [],
      proformas = [],
      quotes = [],
      expenses = [],
      cashTxns = [],
    } = HISTORY_READINGS[table].build(slice.rows.map(unpack));
    if (expenses.some(({ row }) => row.item)) seen.push('what was spent on');
    if (cashTxns.some(({ desc }) => desc)) seen.push('words of the money');
    for (const doc of [...sales, ...purchases, ...proformas, ...quotes]) {
      // One document can give two labels: that it exists, and that it says something. A bill with
      // a party but with no items, note or phone gives only "purchase-bills".
      seen.push(doc.partyId ? doc.docKey : `${doc.docKey} without a party`);
      if (doc.items.length > 0 || doc.note || doc.partyPhone) seen.push(`what ${doc.docKey} say`);
    }
  }
  // Many documents give the same label, and the comparisons below depend on one fixed order.
  return [...new Set(seen)].sort();
}

const role = (name: string): PermissionGrid => resolveRole(name).permissions;
const WORDS = ['account numbers', 'payments', 'words of the money'];
const MONEY = ['bank balances', 'bank_go', 'loanAccounts', ...WORDS];
const ORDERED = ['purchase-order', 'what purchase-order say'];
/**
 * The plain "purchase-bills" is left out on purpose: a cashier, from whom all of these are hidden,
 * is still expected to get bills that name a party, emptied of what they say.
 */
const BOUGHT = [...ORDERED, 'what purchase-bills say', 'purchase-bills without a party'];
const COSTS = ['purchase prices', ...BOUGHT, 'expenseCategories', 'expenses', 'what was spent on'];
const OFFERED = ['proforma', 'sale-order', 'what proforma say', 'what sale-order say'];
const SOLD = [...OFFERED, 'what sale-invoices say', 'sale-invoices without a party'];

it.each<[string, PermissionGrid, hidden: string[]]>([
  ['a manager', role('manager'), []],
  // Their reports add up all the money, and name none of it.
  ['a stock keeper', role('stockkeeper'), WORDS],
  ['who only reads reports', makeGrid({ reports: { view: true } }), [...WORDS, 'what was spent on']],
  ['a cashier', role('cashier'), [...COSTS, 'adjustment_items']],
  ['a salesman', role('salesman'), [...MONEY, ...COSTS, 'adjustment_items']],
  // What a party owes, or is owed, follows from the bills, but not from what stands on them.
  // They are told how many documents name what they delete, and no more.
  [
    'who clears the lists out',
    makeGrid({ items: { view: true, delete: true }, parties: { view: true, delete: true } }),
    [...MONEY, ...COSTS, ...SOLD, 'bankAccounts', 'quotes', 'adjustment_items'],
  ],
  ['who only sells', makeGrid({ sale: { view: true, add: true } }), [...MONEY, ...COSTS, 'adjustment_items']],
  ['who only buys', makeGrid({ purchase: { view: true, add: true } }), [...MONEY, ...SOLD, 'adjustment_items']],
])('%s gets the records that the pages of the role need, and no others', async (_who, grid, hidden) => {
  const host = await openHost();
  // While nobody is in, pages hear of what changes as well.
  const open = await seenBy(host);
  expect(open).toEqual([]);
  await host.signIn('owner');
  // The owner's list is the measure for the role below. A hidden label that is missing from it
  // would take nothing away and prove nothing, so the next line makes sure that the money and the
  // costs are there.
  const all = await seenBy(host);
  expect(all).toEqual(expect.arrayContaining([...MONEY, ...COSTS]));
  await host.signIn(grid);
  // Compares for equality, so a record that the role needs and does not get fails the test just as
  // one too many does.
  expect(await seenBy(host)).toEqual(all.filter((one) => !hidden.includes(one)));
});

/**
 * Keeps every other right of the full grid, to show that adding, editing or deleting brings no
 * records without viewing.
 */
const ALL_BUT_VIEW: PermissionGrid = Object.fromEntries(
  Object.entries(fullGrid()).map(([module, rights]) => [module, { ...rights, view: false }]),
);

it.each<[string, PermissionGrid, seen: string[]]>([
  // A cheque names its party, and tells nothing of what that owes.
  ['who keeps the money', makeGrid({ cashbank: { view: true, add: true } }), ['bankAccounts', 'parties', ...MONEY]],
  ['who writes to customers', makeGrid({ grow: { view: true, edit: true } }), []],
  // No page opens for them.
  ['who may do everything but view it', ALL_BUT_VIEW, []],
])('%s gets nothing of the trade', async (_who, grid, seen) => {
  const host = await openHost();
  await host.signIn(grid);
  expect(await seenBy(host)).toEqual(seen.toSorted());
  const { changes } = await host.erp.hydrate(page);
  // Whoever keeps the money does get parties, so their names may arrive but no way to reach them.
  // The empty list stands in when no parties come at all.
  expect(changes.parties?.put?.filter(({ phone, email, address }) => phone || email || address) ?? []).toEqual([]);
});

it('tells a page of no change that the role may not see, and shows all of it to the next who may', async () => {
  const host = await openHost();
  await host.signIn('owner');
  const { revision } = await host.erp.hydrate(page);
  // Empties the array in place, since the bridge goes on pushing into this same one.
  host.pushed.length = 0;
  await host.signIn(role('salesman'));
  const [missed] = host.pushed.splice(0);
  // The page then sees that it missed something, and asks with the revision that it has.
  expect(missed?.follows).toBeGreaterThan(revision);
  // The page names a revision, yet the answer follows none: changes since then could not take back
  // what the owner's page had already been given.
  expect((await host.erp.hydrate(page, revision)).follows).toBeNull();

  const bill = draftOf('purchase-bills', { ref: 'BILL-9', note: 'Cheaper than last time' });
  const answer = await host.erp.write(page, { kind: 'postLedgerTxn', draft: bill }, 1);
  // The answer to a page's own write is cut to the role as well. The new bill comes back without
  // its items and note, though this page has just sent them.
  expect(answer.history?.records).toMatchObject({ purchases: [{ ref: 'BILL-9', items: [], note: '' }], cashTxns: [] });
  expect(answer.history?.keys).not.toHaveProperty('bank_go');

  await host.signIn(role('salesman'));
  // Signing in again with the same rights pushes nothing. All that may be here is the delta of the
  // write itself, which follows the same revision as its answer.
  expect(host.pushed.filter(({ follows }) => follows !== answer.follows)).toEqual([]);
  await host.signIn('owner');
  expect((await host.erp.hydrate(page, answer.revision)).changes.expenseCategories?.put).not.toEqual([]);
});
