/*
 * Runs the renderer's data layer against a fake host that holds a list of brands and a revision
 * number. Each test opens a page with fresh modules, and changes reach it as the answer to its own
 * write, as a pushed delta, or by a full read when a delta doesn't follow the revision that the
 * page has. Counted redraws, host calls and toasts show which way was taken.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import type { ToastMessage } from '#kit/toasts/notify';
import type { ErpDelta } from '#shared/erp/delta';
import type { ErpWriteOp } from '#shared/erp/writeOp';

const toasts: ToastMessage[] = [];
// Vitest hoists this call above the imports, so the factory may touch `toasts` only inside the
// function, which runs later.
vi.mock('#kit/toasts/notify', () => ({ notify: (message: ToastMessage) => toasts.push(message) }));

/** A host that keeps nothing but brands, and answers as the real one does. */
function startHost() {
  let revision = 100;
  let stored = [{ id: 1, name: 'Lux' }];
  const pages = new Set<(delta: ErpDelta) => void>();
  // `follows: null` marks a full state, which needs no earlier revision.
  const whole = (): ErpDelta => ({ revision, follows: null, changes: { brands: { put: stored } } });
  const add = (name: string): ErpDelta => {
    const brand = { id: stored.length + 1, name };
    stored = [...stored, brand];
    // `follows` is read before the increment: the first brand added follows 100 and makes 101.
    return { follows: revision, revision: ++revision, changes: { brands: { put: [brand] } } };
  };
  const erp = {
    hydrate: vi.fn(async () => whole()),
    write: vi.fn(async (op: ErpWriteOp, _createdBy?: number) => {
      if (op.kind === 'createBrand' && stored.some(({ name }) => name === op.name))
        throw new Error('A brand with this name already exists');
      // Other writes are accepted but change nothing, so the revision stays where it is.
      return op.kind === 'createBrand' ? add(op.name) : { revision, follows: revision, changes: {} };
    }),
    reset: vi.fn(async () => {
      stored = [];
      revision++;
      return whole();
    }),
    // Without keys the history is empty, and no slice is ever asked for.
    historyKeys: async () => ({}),
    onChanged: (listener: (delta: ErpDelta) => void) => {
      pages.add(listener);
      return () => void pages.delete(listener);
    },
  } satisfies Partial<HostApi['erp']>;
  // `add` only stores and `push` only tells, so a test makes a page miss a change by leaving out
  // the push.
  return { erp, add, push: (delta: ErpDelta) => pages.forEach((page) => page(delta)) };
}

/** A page that has just opened, with nothing loaded. */
async function openPage() {
  // The mirror lives in module state, which would otherwise carry over from the test before.
  vi.resetModules();
  // Emptied in place, as the mock keeps pushing to this same array.
  toasts.length = 0;
  const data = await import('./index');
  const redrawn = vi.fn();
  data.subscribe(redrawn);
  const sent = () => host.erp.write.mock.calls.map(([op]) => op);
  return { ...data, redrawn, sent, brands: () => data.ITEM_BRANDS.map(({ name }) => name) };
}

let host: ReturnType<typeof startHost>;
beforeEach(() => {
  host = startHost();
  // The rest of the host isn't asked for here.
  globalThis.api = { erp: host.erp } as unknown as HostApi;
});
afterEach(() => {
  globalThis.api = undefined;
});

it('loads once, and then follows what other windows change', async () => {
  const page = await openPage();
  expect(page.isHydrated()).toBe(false);
  await Promise.all([page.ensureHydrated(), page.ensureHydrated()]);
  expect([page.isHydrated(), page.brands(), host.erp.hydrate.mock.calls.length]).toEqual([true, ['Lux'], 1]);
  host.push(host.add('Dove'));
  // One redraw is for the load and one for Dove.
  expect([page.brands(), page.redrawn.mock.calls.length]).toEqual([['Lux', 'Dove'], 2]);
});

it('reads everything again when it missed a change', async () => {
  const page = await openPage();
  await page.ensureHydrated();
  host.add('missed');
  // Dove follows 101, but the page is still at 100, and this gap sets off the full read.
  host.push(host.add('Dove'));
  await vi.waitFor(() => expect(page.brands()).toEqual(['Lux', 'missed', 'Dove']));
  host.add('missed too');
  // The answer to a write can reveal a gap too. The action resolves after the reading, so the next
  // line needn't wait.
  expect(await page.createBrandAction('Pears')).toBe(true);
  expect(page.brands()).toEqual(['Lux', 'missed', 'Dove', 'missed too', 'Pears']);
});

it('reads what it missed once, however many changes come meanwhile', async () => {
  const page = await openPage();
  await page.ensureHydrated();
  host.add('missed');
  for (let n = 1; n <= 50; n++) host.push(host.add(`Brand ${n}`));
  // Lux, the missed one and the 50 pushed make 52.
  await vi.waitFor(() => expect(page.brands()).toHaveLength(52));
  // The first load, and what was missed.
  expect(host.erp.hydrate).toHaveBeenCalledTimes(2);
});

it('opens on an empty mirror when the first load fails, and says why', async () => {
  host.erp.hydrate.mockRejectedValueOnce(new Error('disk I/O error'));
  const page = await openPage();
  await page.ensureHydrated();
  // A failed load still counts as hydrated, so the page opens and redraws once.
  expect([page.isHydrated(), page.brands(), page.redrawn.mock.calls.length]).toEqual([true, [], 1]);
  expect(toasts).toEqual([{ title: 'Database error', body: 'disk I/O error', intent: 'error' }]);
});

it('shows the outcome of a write when it answers', async () => {
  const page = await openPage();
  await page.ensureHydrated();
  page.setWriter(() => 0);
  expect(await page.createBrandAction('Dove')).toBe(true);
  expect(page.brands()).toEqual(['Lux', 'Dove']);
  // The writer 0 must arrive as it is, though it is falsy.
  expect(host.erp.write).toHaveBeenCalledWith({ kind: 'createBrand', name: 'Dove' }, 0, expect.any(String));
});

it('tells the reason of a refused write, and shows what is stored', async () => {
  const page = await openPage();
  await page.ensureHydrated();
  host.add('Dove');
  expect(await page.createBrandAction('Lux')).toBe(false);
  expect(toasts).toEqual([
    { title: 'Could not add the brand', body: 'A brand with this name already exists', intent: 'error' },
  ]);
  // Dove was never pushed, so it can only come from the reading that follows the refusal.
  expect([page.brands(), page.redrawn.mock.calls.length]).toEqual([['Lux', 'Dove'], 2]);
  host.erp.hydrate.mockRejectedValueOnce(new Error('gone'));
  expect(await page.createBrandAction('Lux')).toBe(false);
  // When that reading fails as well, only the refusal is told, and nothing is redrawn.
  expect([toasts.length, page.redrawn.mock.calls.length]).toEqual([2, 2]);
});

it('shows the books of another shop, and nothing of the last one', async () => {
  const page = await openPage();
  await page.showOtherBooks();
  // With nothing loaded yet, there is nothing to read again.
  expect(host.erp.hydrate).not.toHaveBeenCalled();
  await page.ensureHydrated();
  await host.erp.reset();
  await page.showOtherBooks();
  expect(page.brands()).toEqual([]);
});

it('numbers what it writes', async () => {
  const page = await openPage();
  await page.ensureHistory();
  const entry = { date: '', type: '', amount: 1 };
  const loan = (id: number, ref: string) => ({ ...entry, id, ref, kind: 'payment' as const });
  page.applyHydration({
    expenseTxns: { 1: [{ id: 1, date: '', ref: 'EXP-4', item: '', total: 1, paymentMethod: 'cash' }], 2: [] },
    loanTxns: { 1: [loan(2, 'PMT-1'), loan(1, 'LN-1')], 2: [loan(3, 'LN-6')] },
    cheques: [{ id: 1, date: '', partyId: 0, ref: 'CHQ-2', amount: 1, status: 'open', direction: 'in' }],
  });
  await page.createExpenseAction({ categoryId: 2, date: '', total: 5, ref: 'mine' });
  await page.postLoanTxnAction(1, 'payment', 'Paid', 5);
  await page.postLoanTxnAction(2, 'payment', 'Paid', 5);
  await page.postLoanTxnAction(1, 'disbursement', 'More', 5);
  await page.createLoanAccountAction('New', 5);
  await page.createChequeAction('', 0, 'in', 5, ' 77 ');
  await page.createChequeAction('', 0, 'in', 5, '  ');
  // The caller's `mine` gives way to EXP-5. Payments are numbered within their loan account, hence
  // PMT-2 and PMT-1, but LN numbers run across all accounts. LN-7 comes twice because this host's
  // answers add no loan to the mirror. A typed cheque number is trimmed, and a blank one gets the
  // next CHQ.
  expect(page.sent().map((op) => ('form' in op ? op.form : op))).toMatchObject(
    ['EXP-5', 'PMT-2', 'PMT-1', 'LN-7', 'LN-7', '77', 'CHQ-3'].map((ref) => ({ ref })),
  );
});
