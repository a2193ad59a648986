import { expect, it, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { startTestHost } from '#data/books/testHost';
import { openTestDatabase } from '#main/db/testDatabase';
import type { ErpWriteOp } from '#shared/erp/writeOp';

/** A page on an empty shop whose host refuses some writes. */
async function openShop(isRefused: (op: ErpWriteOp) => boolean = () => false) {
  // The books module keeps its lists in memory, so it is loaded anew for each shop. The global
  // `api` is stubbed before the imports, and `insertSampleData` is imported after the reset so
  // that it shares this same books instance.
  vi.resetModules();
  const { db } = openTestDatabase();
  const { erp } = startTestHost(() => db);
  // A refused write rejects here, yet the tests expect it in the `refused` count and not as an
  // error.
  const write: HostApi['erp']['write'] = (op, ...rest) =>
    isRefused(op) ? Promise.reject(new Error('No')) : erp.write(op, ...rest);
  vi.stubGlobal('api', { erp: { ...erp, write }, analytics: { track: async () => undefined } });
  const books = await import('#data/books');
  await books.ensureHydrated();
  await books.ensureHistory();
  const documents = () => books.SAMPLE_TXNS.map(({ ref, total, paid }) => `${ref} ${total} ${paid}`).sort();
  return { books, documents, ...(await import('./insertSampleData')) };
}

it('fills an empty shop, and adds a second set beside the first', async () => {
  const { books, documents, insertSampleData, sampleDataNotice } = await openShop();
  const first = await insertSampleData();
  expect(first).toEqual({
    units: 4,
    categories: 4,
    items: 6,
    parties: 5,
    documents: 4,
    expenses: 3,
    bankAccounts: 2,
    cashTxns: 2,
    loanAccounts: 1,
    cheques: 2,
    refused: 0,
  });
  expect(sampleDataNotice(first).title).toBe('Sample data inserted');
  // The bill is 50 × 118 + 10 × 720 = 13100 with nothing paid; the invoice is 4 × 350 + 12 × 120 =
  // 2840 with half paid.
  expect(documents()).toEqual(['BILL-1 13100 0', 'DEP-1 5000 5000', 'DEP-2 8000 8000', 'INV-1 2840 1420']);
  // 150 in stock at the start plus 50 bought.
  expect(books.ITEMS.find(({ name }) => name === 'Sugar 1kg')?.stock).toBe(200);

  expect(await insertSampleData()).toEqual(first);
  expect(documents()).toContain('INV-2 2840 1420');
});

it('goes on without a refused record and all that needs it, and warns', async () => {
  const { documents, insertSampleData, sampleDataNotice } = await openShop(
    (op) => op.kind === 'createParty' && op.form.name === 'Metro Distributors',
  );
  const summary = await insertSampleData();
  // Losing the supplier also drops its purchase bill and its cheque, but only the party itself
  // counts as refused.
  expect(summary).toMatchObject({ parties: 4, documents: 3, cheques: 1, loanAccounts: 1 });
  expect(documents().join()).not.toContain('BILL');
  expect(sampleDataNotice(summary)).toEqual({
    title: 'Some sample data could not be inserted',
    body: '6 items, 4 parties, 3 documents added; 1 refused.',
    intent: 'warning',
  });
});
