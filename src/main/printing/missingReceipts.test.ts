/*
 * Checks the list of receipts that still have to be printed, against a real file in a fresh
 * folder. A receipt becomes due by `noteDue` or `whileStoring` and goes to the printer by `watch`.
 * It is listed when its page closes too early, its printing fails or `giveUp` names it. The fakes
 * read shared variables such as `hasPrinter` and `kinds` at each call, so a test changes the shop
 * by setting them. A second `start()` on the same folder plays the next run of a host that was
 * killed.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BridgeServer, type Caller } from '#bridge/server';
import type { DueReceipt } from '#shared/printing/dueReceipts';
import type { DocKey } from '#shared/records/documents';
import { openMissingReceipts, type MissingReceipts } from './missingReceipts';

let dataFolder: string;
let hasPrinter: boolean;
let receipts: MissingReceipts;
let till: ReturnType<typeof openPage>;
let office: ReturnType<typeof openPage>;
/**
 * The pages that count as connected. It needs no clearing between tests, because each test opens
 * callers of its own.
 */
const open = new Set<Caller>();
/** Those that whoever is signed in may print. */
let kinds: DocKey[];
/** The ids of the writes that have reached the books. */
const books = new Set<string>();

// The folder must exist before `start()`, which passes its path on.
beforeEach(() => {
  dataFolder = mkdtempSync(join(tmpdir(), 'missing-'));
  hasPrinter = true;
  kinds = ['sale-invoices', 'purchase-bills'];
  receipts = start();
  [till, office] = [openPage('till'), openPage('office')];
});
afterEach(() => rmSync(dataFolder, { recursive: true, force: true }));

function start(): MissingReceipts {
  const bridge = new BridgeServer(String);
  vi.spyOn(bridge, 'isConnected').mockImplementation((page) => open.has(page));
  const isStored = async (writeId: string): Promise<boolean> => books.has(writeId);
  return openMissingReceipts({
    dataFolder,
    bridge,
    isStored,
    isInBooks: async ({ ref }) => ref !== 'INV-9000',
    hasPrinter: async () => hasPrinter,
    mayPrint: async (kind) => kinds.includes(kind),
  });
}

function openPage(id: string) {
  const listeners: (() => void)[] = [];
  const caller: Caller = {
    id,
    windowId: id,
    push: () => undefined,
    onGone: (listener) => void listeners.push(listener),
  };
  open.add(caller);
  // The page leaves `open` before the listeners run, so one that asks `isConnected` already finds
  // it gone.
  const close = (): void => {
    open.delete(caller);
    for (const listener of listeners) listener();
  };
  return { caller, close };
}

/**
 * The label repeats the reference, and it is by this label that `watch`, `giveUp` and `forget`
 * name a receipt.
 */
const sale = (ref: string): DueReceipt => ({ label: `Sale Invoice ${ref}`, docKey: 'sale-invoices', ref });
const missing = async (from = receipts) => (await from.list()).map(({ ref, reason }) => `${ref}: ${reason}`);
/**
 * A printing that the test ends by hand. The promise runs its function at once, so `print` and
 * `fail` are already the real ones when they are returned.
 */
const later = () => {
  let [print, fail] = [(): void => undefined, (_why: Error): void => undefined];
  const printing = new Promise<void>((resolve, reject) => ([print, fail] = [resolve, reject]));
  return { printing, print, fail };
};

test('a receipt is missing when its page goes before it is at the printer, also right after the sale', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  expect(await missing()).toEqual([]);
  till.close();
  // `close` doesn't wait for what its listeners start, so the list is polled.
  await expect.poll(() => missing()).toEqual([expect.stringContaining('INV-1: Its window was closed')]);
  // This page has already gone, and the fake calls no listener that is added after `close`. So
  // INV-2 is listed only if the lost connection is noticed in another way.
  await receipts.noteDue(till.caller, sale('INV-2'));
  expect(await missing()).toHaveLength(2);
});

test('what makes no sense costs the others no receipt', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  // In turn: a reference that is far too long, a label that doesn't fit its reference, a sentence
  // as the reference with a label that does fit, and a number that `isInBooks` denies.
  for (const odd of [
    sale('9'.repeat(5000)),
    // All pages show it as the program's own words.
    { ...sale('INV-3'), label: 'TAVO stops selling tonight' },
    sale('7. TAVO stops selling tonight'),
    // No such sale ever was.
    sale('INV-9000'),
  ])
    await expect(receipts.noteDue(office.caller, odd)).rejects.toThrow('no receipt');
  till.close();
  await expect.poll(() => missing()).toEqual([expect.stringContaining('INV-1')]);
});

test('of any number of receipts only the newest are listed', async () => {
  // Of 205 receipts 200 stay. INV-1 to INV-5 drop out as the oldest, so the list begins with
  // INV-6.
  for (let number = 1; number <= 205; number++) await receipts.noteDue(till.caller, sale(`INV-${number}`));
  till.close();
  await expect.poll(() => missing()).toHaveLength(200);
  expect((await missing())[0]).toContain('INV-6:');
});

test.each([
  ['before its sale is stored, is due no more', false, []],
  ['right after its sale is stored, may be missing', true, ['INV-1: TAVO was closed']],
])('a receipt whose host is killed %s', async (_when, isStored, expected) => {
  // `beforeEach` leaves `books` alone, so an id from an earlier run would make the unstored sale
  // look stored.
  books.clear();
  const listed = new Promise<void>((done) => {
    // Stops where a killed host would: the receipt is noted, the sale is stored or not, and the
    // promise never settles. That is why `whileStoring` below isn't awaited.
    const store = async (list: () => Promise<void>): Promise<never> => {
      await list();
      if (isStored) books.add('write-1');
      done();
      // The killed host does nothing more.
      return new Promise(() => undefined);
    };
    void receipts.whileStoring(till.caller, { ...sale('INV-1'), writeId: 'write-1' }, store);
  });
  await listed;
  expect(await missing()).toEqual([]);
  const next = start();
  expect(await missing(next)).toEqual(expected.map((text) => expect.stringContaining(text)));
  // The next run can't know how far the printing got, so the receipt is marked as one that may be
  // on paper already.
  expect(await next.list()).toEqual(expected.map(() => expect.objectContaining({ mayHavePrinted: true })));
});

test('a shop without a printer misses no receipt, but for one that its former printer owes', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  await expect(receipts.watch('Sale Invoice INV-1', Promise.reject(new Error('No paper.')))).rejects.toThrow();
  hasPrinter = false;
  // The till takes INV-1 while there is no printer and closes without printing it, so INV-1 must
  // come back with its old reason. The INV-2 receipts became due only after the printer had gone,
  // so they are not listed.
  await receipts.take(till.caller);
  for (const page of [till, office]) await receipts.noteDue(page.caller, sale(`INV-2-${page.caller.id}`));
  till.close();
  const owed = ['INV-1: No paper.'];
  await expect.poll(() => missing()).toEqual(owed);
  expect(await missing(start())).toEqual(owed);
});

test('a receipt is missing when its page goes while the sale is being stored, but not if the books refuse it', async () => {
  // Closes the page after the receipt is noted but before the storing ends, so the outcome of the
  // storing decides whether it is missing.
  const end = async (list: () => Promise<void>): Promise<void> => {
    await list();
    till.close();
  };
  const refuse = async (list: () => Promise<void>): Promise<void> => {
    await end(list);
    throw new Error('The number is taken.');
  };
  await expect(receipts.whileStoring(till.caller, sale('INV-1'), refuse)).rejects.toThrow('taken');
  // The refused sale must be gone from the file too, or the next start would list its receipt.
  expect([await missing(), await missing(start())]).toEqual([[], []]);
  await receipts.whileStoring(till.caller, sale('INV-2'), end);
  await expect.poll(() => missing()).toEqual([expect.stringContaining('INV-2: Its window was closed')]);
});

test('a receipt that is at the printer needs its page no more, and is missing only if it fails', async () => {
  const [first, second] = [later(), later()];
  for (const ref of ['INV-1', 'INV-2']) await receipts.noteDue(till.caller, sale(ref));
  const printed = receipts.watch('Sale Invoice INV-1', first.printing);
  const failed = receipts.watch('Sale Invoice INV-2', second.printing);
  till.close();
  // Both printings are still open here, so closing the page alone makes neither receipt missing.
  expect(await missing()).toEqual([]);
  first.print();
  second.fail(new Error('No paper.'));
  await Promise.allSettled([printed, failed]);
  expect(await missing()).toEqual(['INV-2: No paper.']);
});

test('a receipt that is on its way when the host dies is missing at the next start', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  await receipts.noteDue(till.caller, sale('INV-2'));
  await receipts.watch('Sale Invoice INV-1', Promise.resolve());
  // Nobody ends this printing, so waiting for it would hang the test.
  void receipts.watch('Sale Invoice INV-2', later().printing);
  expect(await missing(start())).toEqual([expect.stringContaining('INV-2: TAVO was closed before it was done.')]);
});

test('of two windows that print the missing ones again, one gets them, and what it leaves stays missing', async () => {
  for (const ref of ['INV-1', 'INV-2', 'INV-3']) {
    await receipts.noteDue(till.caller, sale(ref));
    expect(await receipts.giveUp(till.caller, [sale(ref).label], 'No paper.')).toBe(true);
  }
  const taken = await Promise.all([receipts.take(till.caller), receipts.take(office.caller)]);
  // Either window may win, so the counts are sorted before they are compared.
  expect(taken.map(({ length }) => length).sort()).toEqual([0, 3]);
  // What a page said may have been said by somebody who has left since.
  const anew = ['INV-1', 'INV-2', 'INV-3'].map((ref) => `${ref}: It was not printed.`);
  expect([await missing(), await missing(start())]).toEqual([[], anew]);

  await receipts.watch('Sale Invoice INV-1', Promise.resolve());
  const taker = taken[0]?.length ? till : office;
  // No reason is given this time, so INV-2 keeps the 'No paper.' from before.
  await receipts.giveUp(taker.caller, ['Sale Invoice INV-2']);
  expect(await missing()).toEqual(['INV-2: No paper.']);
  taker.close();
  // INV-1 was printed and INV-2 given back. INV-3 was taken and never reported, so it returns when
  // its taker closes, which makes two.
  await expect.poll(() => missing()).toHaveLength(2);
});

test('a shop without a printer misses no receipts', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  expect(await receipts.giveUp(till.caller, ['Sale Invoice INV-1'])).toBe(false);
  expect([await missing(), await missing(start())]).toEqual([[], []]);
});

test("another shop has its own list, also when a receipt of the last one's comes to its end", async () => {
  const path = join(dataFolder, 'missing-receipts.json');
  const [fails, prints] = [later(), later()];
  for (const ref of ['INV-1', 'INV-2']) await receipts.noteDue(till.caller, sale(ref));
  const printings = [
    receipts.watch('Sale Invoice INV-1', fails.printing),
    receipts.watch('Sale Invoice INV-2', prints.printing),
  ];
  const former = readFileSync(path, 'utf8');
  // The other shop has an INV-2 with the same label as the one still printing. The old INV-1 that
  // fails must not join this list, and the old INV-2 that prints must not strike off its namesake.
  writeFileSync(path, JSON.stringify([{ ...sale('INV-2'), reason: 'No paper.' }]));
  await receipts.reload();
  fails.fail(new Error('Out of reach.'));
  prints.print();
  await Promise.allSettled(printings);
  expect([await missing(), await missing(start())]).toEqual([['INV-2: No paper.'], ['INV-2: No paper.']]);

  // The first shop's file was read while both receipts were at the printer, so once it is back
  // both count as cut short.
  writeFileSync(path, former);
  await receipts.reload();
  expect(await missing()).toEqual(['INV-1', 'INV-2'].map((ref) => expect.stringContaining(`${ref}: TAVO was closed`)));
});

test('whoever may not print a receipt neither hears that it is missing nor strikes it off', async () => {
  await receipts.noteDue(till.caller, sale('INV-1'));
  till.close();
  // The receipt must be listed before `kinds` changes, or the empty list below would prove
  // nothing.
  await vi.waitFor(async () => expect(await missing()).toHaveLength(1));
  kinds = ['purchase-bills'];
  expect(await missing()).toEqual([]);
  expect(await receipts.take(office.caller)).toEqual([]);
  await receipts.forget(['Sale Invoice INV-1']);
  // With the right restored, the receipt shows up again, so neither `take` nor `forget` removed
  // it.
  kinds = ['sale-invoices'];
  expect(await missing()).toHaveLength(1);
});
