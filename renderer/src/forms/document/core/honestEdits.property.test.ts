/*
 * Runs random histories of a shop against test books and checks that the host doesn't refuse the
 * sums of a document. A history mixes edits, bills that come from elsewhere and deletions, and
 * each step works on the books that the steps before it left. An edit sets the shop's switches,
 * opens a stored or a new document, does up to five deeds to it and saves. The deeds are functions
 * that take the editor, so that they look at its state when they run and not when they are drawn.
 */
import fc from 'fast-check';
import { afterEach, expect, it, vi } from 'vitest';
import { BANK_ACCOUNTS, DOC_CONFIG, getItemById, getPartyById } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import { BANK, CUSTOMER, EGGS, SOAP, SUPPLIER, TEA, draftOf } from '#shared/erp/write/testShop';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
import { word } from '#shared/records/values';
import { isOnCredit } from '#shared/rules/paymentMethods';
import { openEditor, type TestEditor } from './testEditor';

/** What the host of the test books says of sums that don't add up. */
const REFUSED = 'No host stores such sums.';
/**
 * Gets the body of every message, also of harmless ones. That is why the tests look for one text
 * in it and don't expect it to be empty.
 */
const refusals: string[] = [];
vi.mock('#kit/toasts/notify', () => ({ notify: ({ body }: { body: string }) => void refusals.push(body) }));
vi.stubGlobal('localStorage', { getItem: () => null, setItem() {}, removeItem() {} });
afterEach(() => resetSettings().catch(() => undefined));

const KINDS = [...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS];
const tax = fc.constantFrom('none', 'gst5', 'gst18');
const percent = fc.constantFrom('', '10', '33.3333', '100');

/** What somebody does to an open document. */
const deed = fc.oneof(
  fc
    .tuple(
      fc.constantFrom(SOAP, TEA, EGGS),
      fc.constantFrom('1', '0.5', '1.333', '7', '144'),
      fc.constantFrom('0.7', '33.33', '99.99', '1150'),
      fc.nat({ max: 2 }),
      percent,
      tax,
    )
    .map(([itemId, qty, price, unit, discountPct, taxId]) => (editor: TestEditor) => {
      // A payment has no rows, and an earlier step may have deleted the item.
      if (editor.kind.kind === 'payment' || !getItemById(itemId)) return;
      // An item that is on the document already is changed in its row, so two deeds with the same
      // item correct one line.
      if (!editor.keyOf(itemId)) editor.enter(itemId);
      const key = editor.keyOf(itemId);
      const row = editor.getState().draft.rows.find((one) => one.key === key);
      const units = row ? editor.getRowUnitOptions(row) : [];
      // The number drawn is folded into the units that the row has: 2 of two units is the first
      // one again. Without units the index is 0, nothing is found, and the unit stays.
      const chosen = units[unit % Math.max(1, units.length)];
      if (chosen) editor.setRowUnit(key, chosen);
      // Read after the item is entered. A discount or tax goes into the row only where the draft's
      // rules take it there; spreading `false` adds nothing.
      const { itemWiseDiscount, itemWiseTax } = editor.getState().figures.rules;
      editor.setRow(key, { qty, price, ...(itemWiseDiscount && { discountPct }), ...(itemWiseTax && { taxId }) });
    }),
  fc
    .record({ discountPct: percent, taxId: tax, roundOff: fc.boolean() }, { requiredKeys: [] })
    .map((charges) => (editor: TestEditor) => editor.update(charges)),
  fc.constantFrom(CUSTOMER, SUPPLIER, 0).map((id) => (editor: TestEditor) => {
    if (getPartyById(id)) editor.pick(id);
    else editor.typeParty('');
  }),
  fc.constantFrom('cash', 'credit', 'bank').map((method) => (editor: TestEditor) => {
    // The account may have been deleted by an earlier step, and then the method stays as it was.
    if (method !== 'bank') editor.choosePaymentMethod(method);
    else if (BANK_ACCOUNTS.length > 0) editor.chooseBankAccount(BANK);
  }),
  fc.constantFrom('', '50', '333.33', '999999').map((received) => (editor: TestEditor) => {
    if (!isOnCredit(editor.getState().draft.paymentMethod)) editor.typeReceived(received, true);
  }),
);

/** What the books may have from elsewhere: bills that add up in no way of ours, and paid in ways that the shop lacks. */
const imported = fc
  .record({
    docKey: fc.constantFrom('sale-invoices', 'purchase-bills', 'sale-return', 'purchase-return'),
    partyId: fc.constantFrom(CUSTOMER, 0),
    total: fc.constantFrom(0, 987.65, 1000, 1180),
    paid: fc.constantFrom(0, 0.4, 1),
    method: fc.constantFrom('cash', 'credit', 'cheque', 'CC', 'cash (old books)'),
    line: fc.constantFrom({ qty: 5, price: 200 }, { qty: 0.333, price: 33.333 }, { qty: 1, price: 1000, taxRate: 18 }),
  })
  .map(({ docKey, total, paid, method, line, partyId }): ErpWriteOp => ({
    kind: 'postLedgerTxn',
    isImported: true,
    draft: draftOf(docKey, {
      partyId,
      total,
      balance: total * (1 - paid),
      paymentMethod: word(method, 'cash'),
      items: [{ itemId: SOAP, unitId: 0, ...line }],
    }),
  }));
/**
 * Either can be drawn twice in one history. The second deletion may be rejected, which the loop
 * below lets pass.
 */
const gone = fc.constantFrom<ErpWriteOp>({ kind: 'deleteBankAccount', id: BANK }, { kind: 'deleteItem', id: TEA });

const shopsWay = fc
  .tuple(fc.boolean(), fc.boolean(), fc.boolean())
  .map(([itemWiseTax, itemWiseDiscount, txn_auto_round]) => ({
    toggles: { txn_negative_stock: true, txn_auto_round },
    txnEntry: { itemWiseTax, itemWiseDiscount },
  }));
/**
 * `which` has no bound here, as the number of stored documents isn't known until the step runs. It
 * is folded into range there.
 */
const edits = fc.record({ which: fc.nat(), isNew: fc.boolean(), deeds: fc.array(deed, { maxLength: 5 }), shopsWay });

// No retry, since another try would draw other histories and could hide a failure that was found.
it('has no honest document refused by the host, however it is corrected', { retry: 0, timeout: 120_000 }, () =>
  fc.assert(
    fc.asyncProperty(
      fc.array(fc.oneof({ weight: 5, arbitrary: edits }, imported, gone), { minLength: 2, maxLength: 8 }),
      async (steps) => {
        // New books for each history, made inside the property, because hooks such as `beforeEach`
        // run once for the whole test and not between its runs.
        const books = await openTestBooks(({ db }) => db.exec("UPDATE companies SET phone = '+923001234567'"));
        refusals.length = 0;
        for (const step of steps) {
          // Not every shop can have these.
          if ('kind' in step) await books.writeElsewhere(step).catch(() => undefined);
          else await edit(step);
          // Checked after each step, so that the last step of a failing history is the one that
          // was refused.
          expect(refusals).not.toContain(REFUSED);
        }
      },
    ),
    { numRuns: Number(process.env.HONEST_RUNS ?? 250) },
  ),
);

type Edit = typeof edits extends fc.Arbitrary<infer One> ? One : never;

/**
 * The settings change before the document is opened, so a stored one may meet switches other than
 * those it was saved under.
 */
async function edit({ which, isNew, deeds, shopsWay: settings }: Edit): Promise<void> {
  setSettings(settings);
  const stored = KINDS.flatMap((docKey) => DOC_CONFIG[docKey].records.map((record) => ({ docKey, record })));
  // With 3 documents stored, a `which` of 7 opens the one at index 1. With none stored, index 0
  // finds nothing and a new document is opened instead, of a kind chosen by the same number.
  const { docKey, record } = (!isNew && stored[which % Math.max(1, stored.length)]) || {
    docKey: KINDS[which % KINDS.length] ?? 'estimate',
    record: undefined,
  };
  const editor = openEditor(docKey, record);
  // A new document starts with a party and an amount or a row, so that it could be saved even if
  // no deed follows.
  if (!record) {
    editor.pick(CUSTOMER);
    if (editor.kind.kind === 'payment') editor.typeReceived('500');
    else editor.enter(SOAP, { qty: '3', price: '100' });
  }
  deeds.forEach((does) => does(editor));
  // Not awaited, because the save may be waiting for an answer that is given in the loop below.
  void editor.save(false);
  // Whoever is asked means it. A fault that the editor itself names can be put right there.
  await vi.waitUntil(
    () => {
      // Answered at every look, so that a question that comes late, or a second one, doesn't hold
      // up the save. The wait ends with a save, a fault or the refusal looked for. If none of them
      // comes within 5 seconds, the test fails.
      editor.answerDoubt(true);
      return editor.calls.saved > 0 || editor.fault() || refusals.includes(REFUSED);
    },
    { interval: 1, timeout: 5000 },
  );
  editor.stop();
}
