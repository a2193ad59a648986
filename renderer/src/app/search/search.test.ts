/*
 * Tests the search from the scoring of one text up to the whole answer, against books held in
 * memory. `fill` replaces those books, `change` alters them in place, and `found` turns the answer
 * into short strings of score, group and label. The first tests pin down scores and wording by
 * example. The last group checks the index itself: random runs of changes must give the same
 * answer as a plain reading of all records, and a counter shows how few rows are read again after
 * a change.
 */
import fc from 'fast-check';
import { beforeEach, describe, expect, it } from 'vitest';
import { withoutPunctuation } from '#basics/textSearch';
import {
  ITEMS,
  PARTIES,
  SAMPLE_TXNS,
  applyChanges,
  applyHydration,
  bump,
  getItemName,
  getPartyName,
} from '#data/books';
import { testItem, testParty, testTxn } from '#data/books/testRows';
import { moduleForNavKey } from '#data/rights/navRights';
import type { BookChanges } from '#shared/erp/delta';
import type { ErpSnapshot } from '#shared/erp/snapshot';
import { noBooks } from '#shared/erp/read/testSnapshot';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { getSuggestedPages, searchEverything } from './searchEverything';
import { searchSettings } from './searchSettings';
import { createTextIndex, matchScore } from './textIndex';

/**
 * Starts from empty books, so a table that isn't given ends up empty instead of keeping its
 * earlier rows.
 */
const fill = (books: Partial<ErpSnapshot> = {}): void => {
  applyHydration({ ...noBooks(), ...books });
  bump();
};
const change = (changes: BookChanges): void => {
  applyChanges(changes);
  bump();
};
const party = (id: number, name: string, rest: Partial<PartyRow> = {}): PartyRow => testParty({ id, name, ...rest });
const item = (id: number, name: string): ItemRow =>
  testItem({ id, name, categoryId: 1, unitId: 1, salePrice: 1250, stock: 100 });
/**
 * Rounds because a page loses a thousandth for each section of the menu above its own: a page in
 * the second section that scores 70 comes to 70 + 8 - 0.001, shown as 78.
 */
const found = (query: string, limit?: number): string[] =>
  searchEverything(query, limit).map(({ score, group, label }) => `${Math.round(score)} ${group}: ${label}`);

// The books are shared by the whole module, so without this a test would find the records of the
// one before.
beforeEach(() => fill());

// A whole match gives 100, the start of the text 70, a place inside a word 45. Words in another
// order give 0 here, since `matchScore` looks for the query as one piece; the search across
// everything adds its own check by words.
it.each([
  ['sale', 70],
  ['voice', 45],
  ['sale invoices', 100],
  ['invoices sale', 0],
])('"%s" matches "Sale Invoices" with %d', (query, score) => expect(matchScore(query, 'Sale Invoices')).toBe(score));

it('finds all texts that match, each once, whatever stands beside them', () => {
  const found: string[] = [];
  // Each text is a trap: "İ" grows to two code units in lower case, which could shift later
  // positions, "Tea tea" holds two matches but may be reported once, and "te" followed by "a"
  // mustn't join into a match.
  const texts = ['İzmir', '', 'tea', 'Tea tea', 'green tea', 'te', 'a'];
  createTextIndex(texts).find('tea', (place, score) => found.push(`${texts[place]} ${score}`));
  expect(found).toEqual(['tea 100', 'Tea tea 70', 'green tea 45']);
});

describe('settings', () => {
  // Two settings share the label "Allow Negative Stock", so both are expected. Spaces around the
  // query don't count, and a query of nothing but spaces finds nothing.
  it.each([
    ['theme', ['100 Theme', '60 Theme Colour']],
    ['  Negative ', ['40 Allow Negative Stock', '40 Allow Negative Stock']],
    ['sale date', ['40 Allow Choosing Sale Date', '10 Enable Due Date on Invoices']],
    [' ', []],
    ['no such thing', []],
  ])('"%s"', (query, expected) =>
    expect(searchSettings(query).map(({ score, label }) => `${score} ${label}`)).toEqual(expected),
  );

  it('puts labels that begin with the query first, and stops at twelve', () => {
    const labels = searchSettings('print').map(({ label }) => label);
    // Three labels from the tenth on mean exactly twelve in all, so this checks the limit along
    // with the order.
    expect([labels[0], ...labels.slice(9)]).toEqual([
      'Print Acknowledgement',
      'Printer Quick Setup',
      'Printer Scale',
      'Printers',
    ]);
  });
});

describe('everything', () => {
  it('finds pages, reports and settings in an empty shop', () => {
    // Pages get 8 on top of their match: 70 + 8 for a label that starts with the query, 45 + 8 for
    // one that has it further in. A setting gets 30 plus a tenth of its own score, here 30 + 40 /
    // 10 = 34, which keeps it below the pages.
    expect(found('backup')).toEqual([
      '78 Pages: Backup To Computer',
      '78 Pages: Backup To Drive',
      '53 Pages: Auto Backup',
      '53 Pages: Restore Backup',
      '34 Settings: Go to Sync, Share & Backup',
    ]);
    expect(found('sale').slice(0, 4)).toEqual([
      '78 Pages: Sale Invoices',
      '78 Pages: Sale Order',
      '78 Pages: Sale Return/ Credit Note',
      '70 Reports: Sale Report',
    ]);
  });

  it('finds items and parties without the marks in their names', () => {
    fill({ items: [item(1, 'Lay’s Masala'), item(2, 'Vitamin B-12')], parties: [party(1, 'Al-Shifa Clinic')] });
    for (const [typed, name] of Object.entries({
      lays: 'Lay’s Masala',
      b12: 'Vitamin B-12',
      alshifa: 'Al-Shifa Clinic',
    }))
      expect(found(typed)).toEqual([expect.stringContaining(name)]);
  });

  it.each([
    ['staff', 'Sync & Share'],
    ['user', 'Sync & Share'],
    ['cashier', 'Sync & Share'],
    ['customer', 'Party Details'],
    ['udhaar', 'Party Details'],
    ['opening balance', 'Party Details'],
    ['salary', 'Expenses'],
    ['day book', 'Reports'],
    ['excel', 'Export Data'],
    ['return', 'Sale Return/ Credit Note'],
    ['refund', 'Sale Return/ Credit Note'],
    ['printer', 'Printer Quick Setup'],
    ['hardware', 'Printer Quick Setup'],
    ['sales report', 'Sale Report'],
    ['tax rates', 'Tax Rates'],
    ['receive payment', 'Payment-In'],
    ['take payment', 'Payment-In'],
    ['add customer', 'Party Details'],
    ['add item', 'Items'],
    ['price list', 'Items'],
    ['wastage', 'Items'],
    ['new sale', 'Sale Invoices'],
    ['credit sale', 'Sale Invoices'],
    ['cash register', 'TAVO'],
    ['electricity bill', 'Expenses'],
    ['stock take', 'Items'],
    ['customer payment', 'Payment-In'],
    ['delivery note', 'Delivery Challan'],
    ['deposit', 'Bank Accounts'],
    ['google drive', 'Backup To Drive'],
    ['year end', 'Close Financial Year'],
    ['strn', 'TIN on Sale'],
    ['return policy', 'Print Terms and Conditions'],
    ['change password', 'Sync & Share'],
    ['urdu', 'Language'],
    ['invoice number', 'Document Number Format'],
    ['prefix', 'Document Number Format'],
    ['sample data', 'Insert Sample Data into DB'],
    ['reset', 'Reset to Defaults'],
    ['sign out', 'Lock / Logout'],
    ['bank details', 'Print Bank Details'],
    ["party's gstin", "Party's GSTIN"],
    ['sell without stock', 'Allow Negative Stock'],
    ['gmail', 'Reminder Message'],
    ['اشیاء', 'Items'],
    ['पार्टियां', 'Party Details'],
    ['فروخت', 'Sale Invoices'],
    ['زبان', 'Language'],
    ['گاہک', 'Party Details'],
    // An Arabic keyboard has another he.
    ['خرچه', 'Expenses'],
  ])('finds what people call "%s": %s', (query, label) => {
    // Only the first hit is checked, so a change of weights or of other words may reorder the rest
    // without failing here.
    expect(searchEverything(query)[0]?.label).toBe(label);
  });

  it('finds records by each of their texts, and follows the books', () => {
    const sale = {
      id: 1,
      docKey: 'sale-invoices' as const,
      type: 'Sale Invoice',
      ref: 'INV-7',
      date: '01/01/2024',
      partyId: 1,
      itemId: 2,
      items: [],
    };
    fill({
      parties: [party(1, 'Noor Fabrics', { phone: '+923001234567', type: 'supplier', openingBalance: 500 })],
      items: [item(2, 'Lawn Suit')],
      categories: [{ id: 3, name: 'Unstitched Lawn' }],
      ledger: [{ ...sale, total: 900, paid: 900, paymentMethod: 'cash', __src: { table: 'sales', pk: 1 } }],
      cheques: [{ id: 4, date: '01/01/2024', partyId: 1, ref: 'CHQ-1', amount: 50, status: 'open', direction: 'in' }],
    });
    // The sale is found through the name of its item, at 70 - 2. The category has the word further
    // in and weighs 5 less: 45 - 5 = 40.
    expect(found('lawn')).toEqual([
      '70 Items: Lawn Suit',
      '68 Sale Invoices: INV-7 — Noor Fabrics',
      '40 Items: Unstitched Lawn',
    ]);
    // Words in another order score 41 for the party itself. The sale loses 2 of that and the
    // cheque 14, so records that merely mention a party stay below it.
    expect(found('fab noor')).toEqual([
      '41 Parties: Noor Fabrics',
      '39 Sale Invoices: INV-7 — Noor Fabrics',
      '27 Cash & Bank: CHQ-1 — Noor Fabrics',
    ]);
    expect(found('noor')).toEqual([
      '70 Parties: Noor Fabrics',
      '68 Sale Invoices: INV-7 — Noor Fabrics',
      '56 Cash & Bank: CHQ-1 — Noor Fabrics',
    ]);
    for (const typed of ['300123', '0300 1234567'])
      expect(searchEverything(typed)[0]).toMatchObject({
        label: 'Noor Fabrics',
        sub: 'Supplier · Rs 500',
        intent: { type: 'party', id: 1 },
      });
    expect(searchEverything('inv-7')[0]).toMatchObject({
      sub: 'Sale Invoice · Rs 900',
      intent: { type: 'doc', docKey: 'sale-invoices', ref: 'INV-7' },
    });
    fill({ items: [{ ...item(2, 'Cotton Suit'), itemCode: 'PK-0042' }] });
    // The item keeps its id but has a new name, so a hit for "lawn" could only come from an index
    // that outlived the old books.
    expect([found('lawn'), found('cotton')]).toEqual([[], ['70 Items: Cotton Suit']]);
    expect(found('pk-0042'), 'a scanned code').toEqual(['100 Items: Cotton Suit']);
  });

  it('keeps the best of many, equal ones in the order of the alphabet', () => {
    // The names run backwards, from "Soap 499" at id 1 to "Soap 000" at id 500. The best labels
    // thus come last by id, and a ranking that stopped at its first three equal scores would fail.
    fill({
      items: Array.from({ length: 500 }, (_, place) => item(place + 1, `Soap ${String(499 - place).padStart(3, '0')}`)),
    });
    expect(found('soap', 3)).toEqual(['70 Items: Soap 000', '70 Items: Soap 001', '70 Items: Soap 002']);
    // The limit is far above the 100 names from "Soap 400" to "Soap 499", so none of them is cut
    // off.
    expect(found('soap 4', 500)).toHaveLength(100);
  });

  it('leaves out what the user may not view', () => {
    fill({ parties: [party(1, 'Sale & Sons')], items: [item(2, 'Sale tag')] });
    const mayOpen = (key: string): boolean => moduleForNavKey(key) === 'items';
    expect(searchEverything('sale', 14, mayOpen).map(({ label }) => label)).toEqual(['Sale tag']);
    expect(getSuggestedPages(8, mayOpen).map(({ label }) => label)).toEqual(['Items']);
  });
});

describe('the index', () => {
  // So few letters and such short texts make matches and equal scores frequent. The capital, the
  // hyphen and the space bring in case, punctuation and word edges.
  const text = fc.string({ unit: fc.constantFrom('q', 'Q', 'z', '1', '-', ' '), maxLength: 3 });
  const id = fc.integer({ min: 1, max: 3 });
  // Keys on both sides of the edges of blocks.
  const pk = fc.constantFrom(1, 2, 3, 1022, 1023, 1024, 1025, 2047, 2048, 2049, 9000);
  // Party 0 never exists, and parties 1 to 3 may be missing or deleted, so the name stored with
  // the sale gets used too.
  const sale = fc.record({ pk, ref: text, partyId: fc.nat(3), partyName: text, itemId: fc.option(id) });
  const named = fc.record({
    put: fc.array(fc.tuple(id, text), { maxLength: 1 }),
    gone: fc.array(id, { maxLength: 1 }),
  });
  const step = fc.record({
    sales: fc.uniqueArray(sale, { maxLength: 6, selector: (one) => one.pk }),
    gone: fc.array(pk, { maxLength: 2 }),
    parties: named,
    items: named,
    query: fc.constantFrom('q', 'z', 'qz', 'q1', 'qq', 'z-'),
    limit: fc.integer({ min: 1, max: 5 }),
  });

  // The yardstick: it scores every record afresh, with no index, blocks or cache. Its weights must
  // follow those of the sources, such as the 2 taken from a sale, or the comparison fails though
  // the search is right.
  function byReadingAll(query: string, limit: number): string[] {
    const sales = SAMPLE_TXNS.map(({ ref, partyId, partyName, itemId }) => {
      const who = getPartyName(partyId) || partyName || '';
      const scores = [ref, who, getItemName(itemId)].map((one) => matchScore(query, one));
      return { score: Math.max(...scores) - 2, label: `${ref} — ${who}` };
    });
    const others = [...PARTIES, ...ITEMS].map(({ name }) => ({
      score: Math.max(matchScore(query, name), matchScore(query, withoutPunctuation(name))),
      label: name,
    }));
    // A sale without any match stands at 0 - 2, so the filter drops it like the zeros of the
    // others.
    return [...others, ...sales]
      .filter(({ score }) => score > 0)
      .sort((a, b) => b.score - a.score || a.label.localeCompare(b.label))
      .slice(0, limit)
      .map(shown);
  }
  // Keeps reports, settings and other records out of the answer. The three pages stay allowed but
  // can't turn up: their labels have no "q" or "z", and a query under three letters isn't tried
  // against their other words.
  const mayOpen = (key: string): boolean => ['party-details', 'items', 'sale-invoices'].includes(key);
  // Records with the same score and label give the same string, so their order among themselves
  // doesn't matter.
  const shown = ({ score, label }: { score: number; label: string }): string => `${score} ${label}`;

  it('answers as a reading of every record would, through any run of changes', { retry: 0 }, () => {
    fc.assert(
      fc.property(fc.array(step, { maxLength: 12 }), (steps) => {
        // `beforeEach` runs once for the whole test, not for each of its 500 runs, so every run
        // has to empty the books itself.
        fill();
        for (const { sales, gone, parties, items, query, limit } of steps) {
          const put = sales.map(({ pk: key, ...rest }) => testTxn('sale-invoices', key, rest));
          change({
            ledger: { sales: { put, gone } },
            parties: { ...parties, put: parties.put.map((fields) => party(...fields)) },
            items: { ...items, put: items.put.map((fields) => item(...fields)) },
          });
          // Searching after every step fills the caches that the next change must then outdate
          // correctly.
          expect(searchEverything(query, limit, mayOpen).map(shown)).toEqual(byReadingAll(query, limit));
        }
      }),
      { numRuns: 500 },
    );
  });

  it('reads only the neighbours of a sale again', () => {
    let reads = 0;
    const counted = (key: number) => ({
      id: key,
      ...testTxn('sale-invoices', key),
      // Stands after the spread, so that it replaces any plain `ref` from there and each reading
      // is counted.
      get ref() {
        reads++;
        return `INV-${key}`;
      },
    });
    fill({ ledger: Array.from({ length: 50_000 }, (_, place) => counted(place + 1)) });
    // Without history the sales are left out, though all of them would match.
    expect(searchEverything('inv-4', 14, undefined, false)).toEqual([]);
    found('inv-');
    expect(reads).toBeGreaterThan(50_000);

    reads = 0;
    // Two blocks lose a row, and one of them its first row, by which it was cached. About 2,045
    // rows are indexed again; the bound leaves room for making labels.
    change({ ledger: { sales: { gone: [1, 40_000] } } });
    // INV-40000 would have come second, had it not just been deleted.
    expect(found('inv-4000', 2)).toEqual(['98 Sale Invoices: INV-4000 — ', '68 Sale Invoices: INV-40001 — ']);
    expect(reads).toBeLessThan(5000);

    change({ ledger: { sales: { put: [testTxn('sale-invoices', 50_001, { ref: 'INV-0' })] } } });
    reads = 0;
    expect(found('nothing like it')).toEqual([]);
    // Key 50,001 falls into the last block, which starts at 49,152 and holds 849 of the counted
    // rows. Indexing a second full block would break this bound.
    expect(reads).toBeLessThan(1100);
    // INV-1 was deleted above, so INV-10 follows INV-0. All sales match here, and the count, still
    // running since the last search, shows that labels aren't made for each of them.
    expect(found('inv-', 2)).toEqual(['68 Sale Invoices: INV-0 — ', '68 Sale Invoices: INV-10 — ']);
    expect(reads).toBeLessThan(5000);
  });
});
