/*
 * Writes a small demonstration shop through the books actions, one record after another, so that
 * later records can use the ids of earlier ones. A run object carries the shared summary, the date
 * and two helpers: `post` awaits a write and counts it, `create` also finds the new record's id.
 * Items and parties come first, because documents and cheques look them up by name. A refused
 * record is counted and the run goes on, while its dependants are skipped without being counted.
 */
import * as books from '#data/books';
import type { ToastMessage } from '#kit';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import {
  SAMPLE_BANK_ACCOUNTS,
  SAMPLE_BILLS,
  SAMPLE_CASH,
  SAMPLE_CATEGORIES,
  SAMPLE_CHEQUES,
  SAMPLE_EXPENSES,
  SAMPLE_ITEMS,
  SAMPLE_PARTIES,
  SAMPLE_PAYMENTS,
  SAMPLE_UNITS,
} from './sampleRecords';

/**
 * Both the starting values and the source of the summary type, so a new counter is added here
 * alone.
 */
const NOTHING_YET = {
  units: 0,
  categories: 0,
  items: 0,
  parties: 0,
  documents: 0,
  expenses: 0,
  bankAccounts: 0,
  cashTxns: 0,
  loanAccounts: 0,
  cheques: 0,
  /** How many records of any kind could not be stored. */
  refused: 0,
};

export type SampleDataSummary = typeof NOTHING_YET;
/**
 * Leaves out `refused`, which `post` raises by itself and no caller may name.
 */
type Count = Exclude<keyof SampleDataSummary, 'refused'>;
type Rows = readonly { id: number }[];
/**
 * A sample item with the ids it received in the database, which document lines need.
 */
type SampleItem = (typeof SAMPLE_ITEMS)[number] & { itemId: number; unitId: number };

/** Adds demonstration records as the screens do. If one is refused, those that refer to it are left out. */
export async function insertSampleData(): Promise<SampleDataSummary> {
  // Has to come before the documents, whose next reference is worked out from `books.SAMPLE_TXNS`.
  await books.ensureHistory();
  const run = startRun();
  const items = await addItems(run);
  // A refused party is kept with an undefined id, and whoever looks it up skips its own record.
  const parties = new Map<string, number | undefined>();
  for (const party of SAMPLE_PARTIES)
    parties.set(
      party.name,
      await run.create(books.PARTIES, `party ${party.name}`, () => books.createPartyAction(party), 'parties'),
    );
  await addDocuments(run, items, parties);
  await addMoney(run);
  for (const { party, direction, amount } of SAMPLE_CHEQUES) {
    const partyId = parties.get(party);
    if (partyId) await run.post(books.createChequeAction(run.date, partyId, direction, amount), 'cheques');
  }
  return run.summary;
}

export function sampleDataNotice({ items, parties, documents, refused }: SampleDataSummary): ToastMessage {
  // Names only three of the ten counters; with nothing refused the body reads, for example, "6
  // items, 5 parties, 4 documents and more added."
  const counts = `${items} items, ${parties} parties, ${documents} documents`;
  return refused > 0
    ? {
        title: 'Some sample data could not be inserted',
        body: `${counts} added; ${refused} refused.`,
        intent: 'warning',
      }
    : { title: 'Sample data inserted', body: `${counts} and more added.` };
}

type Run = ReturnType<typeof startRun>;

/**
 * Each run gets its own copy of the counters, so a second run does not add to the first one's
 * summary. The date is read once, which gives the records of a run one date even if it passes
 * midnight.
 */
function startRun() {
  const summary = { ...NOTHING_YET };
  // Takes a write that has already started. Without `count` a success leaves no trace in the
  // summary, but a refusal is still counted. A rejected promise is not caught and ends the run.
  const post = async (write: Promise<boolean>, count?: Count): Promise<boolean> => {
    const isDone = await write;
    if (!isDone) summary.refused++;
    else if (count) summary[count]++;
    return isDone;
  };
  /** Resolves with the id of the new record, to which others may refer. */
  const create = async (list: Rows, label: string, write: () => Promise<boolean>, count?: Count) => {
    // The ids are noted before the write begins, which is why `write` is a function and not a
    // promise. Started earlier, the new record might already be among them and would not be
    // recognised as new.
    const before = idsOf(list);
    return (await post(write(), count)) ? appended(list, before, label).id : undefined;
  };
  return { summary, post, create, date: books.todayStr() };
}

const idsOf = (list: Rows): Set<number> => new Set(list.map(({ id }) => id));

/**
 * The actions report only success, so the id is found by comparison: with 1 and 2 before and 1, 2
 * and 5 now, the record is 5. If several are new, the highest id wins. This relies on the action
 * having added to this same array by the time it resolves; if nothing is new, the error ends the
 * run.
 */
function appended(list: Rows, before: ReadonlySet<number>, label: string): Rows[number] {
  const [newest] = list.filter(({ id }) => !before.has(id)).sort((a, b) => b.id - a.id);
  if (!newest) throw new Error(`Sample data: could not insert ${label}`);
  return newest;
}

/**
 * Creates units and categories first, then the items that point to them. The returned map holds
 * only items that were stored, keyed by name.
 */
async function addItems({ create }: Run): Promise<Map<string, SampleItem>> {
  const units = new Map<string, number | undefined>();
  for (const [full, short] of SAMPLE_UNITS)
    units.set(short, await create(books.UNITS, `unit ${short}`, () => books.createUnitAction(full, short), 'units'));
  const categories = new Map<string, number | undefined>();
  for (const name of SAMPLE_CATEGORIES)
    categories.set(
      name,
      await create(books.ITEM_CATEGORIES, `category ${name}`, () => books.createCategoryAction(name), 'categories'),
    );

  // Goes into the item codes, so that those of a second run differ.
  const tag = Math.random().toString(36).slice(2, 6).toUpperCase();
  const add = (label: string, form: books.ItemInput) =>
    create(books.ITEMS, label, () => books.createItemAction(form), 'items');
  const items = new Map<string, SampleItem>();
  for (const [index, item] of SAMPLE_ITEMS.entries()) {
    const { category, unit, ...fields } = item;
    // Numbers start at 1: with the tag 7F3A the first item gets the code SKU-7F3A-001 and the
    // barcode 27F3A0001.
    const number = String(index + 1);
    // A refused unit or category does not hold the item back; the form then carries undefined in
    // its place.
    const unitId = units.get(unit);
    const itemId = await add(`item ${item.name}`, {
      ...fields,
      kind: 'product',
      categoryId: categories.get(category),
      unitId,
      itemCode: `SKU-${tag}-${number.padStart(3, '0')}`,
      barcode: `2${tag}${number.padStart(4, '0')}`,
    });
    if (itemId) items.set(item.name, { ...item, itemId, unitId: unitId ?? 0 });
  }
  // Counts as the sixth item but stays out of the map, since no sample document sells it.
  await add('service item', {
    name: 'Home Delivery',
    kind: 'service',
    salePrice: 150,
    purchasePrice: 0,
    itemCode: `SVC-${tag}-001`,
  });
  return items;
}

async function addDocuments(
  { post, date }: Run,
  items: ReadonlyMap<string, SampleItem>,
  parties: ReadonlyMap<string, number | undefined>,
): Promise<void> {
  type Fields = Omit<books.LedgerDraft, 'type' | 'ref' | 'date' | 'partyId' | 'paymentMethod'>;
  const add = async (prefix: string, party: string, fields: Fields): Promise<void> => {
    const partyId = parties.get(party);
    // Skipped and not counted, because the refused party was counted already.
    if (!partyId) return;
    // The reference is taken right before its own write, and the writes run one at a time, so each
    // sees the documents posted before it.
    const [type, ref] = [DOC_KINDS[fields.docKey].txnTitle, books.nextRef(prefix, books.SAMPLE_TXNS)];
    const draft = { ...fields, type, ref, date, partyId, paymentMethod: 'cash' } as const;
    await post(books.postLedgerTxnAction(draft, { isImported: true }), 'documents');
  };

  for (const { docKey, prefix, party, lines, priced, unpaidShare, note } of SAMPLE_BILLS) {
    // Drops the lines whose item was not stored. The length check below then leaves out the entire
    // bill, so none is posted with a partial total.
    const found = lines.flatMap(([name, qty]) => {
      const item = items.get(name);
      return item ? [{ itemId: item.itemId, qty, unitId: item.unitId, price: item[priced] }] : [];
    });
    if (found.length < lines.length) continue;
    // For the invoice: 4 × 350 + 12 × 120 = 2840, and a share of 0.5 leaves a balance of 1420. The
    // balance is rounded to a whole number.
    const total = found.reduce((sum, { qty, price }) => sum + qty * price, 0);
    const balance = Math.round(total * unpaidShare);
    await add(prefix, party, {
      docKey,
      items: found,
      total,
      balance,
      subtotal: total,
      discount: 0,
      tax: 0,
      taxRate: 0,
      note,
    });
  }
  // Payments have no lines and nothing left open, so the balance is 0.
  for (const { docKey, prefix, party, total } of SAMPLE_PAYMENTS)
    await add(prefix, party, { docKey, items: [], total, balance: 0 });
}

async function addMoney({ create, post, date }: Run): Promise<void> {
  for (const { category, ...expense } of SAMPLE_EXPENSES) {
    // Created without a counter, so expense categories show up in the summary only when refused.
    const categoryId = await create(books.EXPENSE_CATEGORIES, `expense category ${category}`, () =>
      books.createExpenseCategoryAction(category),
    );
    if (categoryId)
      await post(books.createExpenseAction({ ...expense, categoryId, date, paymentMethod: 'cash' }), 'expenses');
  }
  for (const { name, accountNo, opening, entries } of SAMPLE_BANK_ACCOUNTS) {
    const accountId = await create(
      books.BANK_ACCOUNTS,
      `bank account ${name}`,
      () => books.createBankAccountAction(name, accountNo, opening),
      'bankAccounts',
    );
    if (!accountId) continue;
    // These entries are not counted either; the summary speaks of accounts. They need the
    // account's id, so a refused account takes its entries with it.
    for (const [amount, direction, ref] of entries)
      await post(books.postBankTxnAction(accountId, amount, direction, ref));
  }
  for (const [amount, direction, description] of SAMPLE_CASH)
    await post(books.postCashTxnAction(amount, direction, description), 'cashTxns');
  const loanId = await create(
    books.LOAN_ACCOUNTS,
    'loan account',
    () => books.createLoanAccountAction('Bank Term Loan', 300_000),
    'loanAccounts',
  );
  // The payment needs the stored loan and adds to no counter.
  if (loanId) await post(books.postLoanTxnAction(loanId, 'payment', 'Payment', 25_000, date, 'cash'));
}
