import type { LedgerDocKey, LedgerDraft, LedgerTxnRow } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import type { TestTill } from './testTills';

/** A document of Bilal's for soap at 100 apiece, paid in cash unless told otherwise. */
export async function post(till: TestTill, docKey: LedgerDocKey, fields: Partial<LedgerDraft>, edited?: LedgerTxnRow) {
  const { items, parties } = await till.books();
  const total = fields.total ?? 100;
  const draft: LedgerDraft = {
    docKey,
    type: DOC_KINDS[docKey].txnTitle,
    ref: 'INV-1',
    date: '10/03/2025',
    partyId: parties[0]?.id ?? null,
    items: docKey === 'payment-out' ? [] : [{ itemId: items[0]?.id ?? 0, qty: total / 100, unitId: 0, price: 100 }],
    total,
    paymentMethod: 'cash',
    ...fields,
  };
  await till.write({ kind: 'postLedgerTxn', draft, source: edited?.__src });
}

export async function documentOf(till: TestTill, total: number): Promise<LedgerTxnRow> {
  const found = (await till.books()).ledger.find((one) => one.total === total);
  if (!found) throw new Error(`The till has no document of ${total}.`);
  return found;
}

/** A count names its millisecond. */
export const pause = () => new Promise((done) => setTimeout(done, 2));

/** Somebody counts as many packets as are on the shelf. */
export async function count(till: TestTill, shelf: number): Promise<void> {
  await pause();
  const [soap] = (await till.books()).items;
  await till.write({ kind: 'setItemFigures', items: [{ id: soap?.id ?? 0, stock: shelf }] });
  await pause();
}
