import { beforeEach, describe, expect, it } from 'vitest';
import { applyHydration, bump } from '#data/books';
import { testItem, testParty } from '#data/books/testRows';
import { moduleForNavKey } from '#data/rights/navRights';
import { noBooks } from '#shared/erp/books';
import type { ErpSnapshot } from '#shared/erp/snapshot';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { getSuggestedPages, searchEverything } from './searchEverything';
import { SETTINGS_SEARCH_INDEX, searchSettings } from './searchSettings';
import { createTextIndex, matchScore } from './textIndex';

const fill = (books: Partial<ErpSnapshot> = {}): void => {
  applyHydration({ ...noBooks().data, ...books });
  bump();
};
const party = (id: number, name: string, rest: Partial<PartyRow> = {}): PartyRow => testParty({ id, name, ...rest });
const item = (id: number, name: string): ItemRow =>
  testItem({ id, name, categoryId: 1, unitId: 1, salePrice: 1250, stock: 100 });
const found = (query: string, limit?: number): string[] =>
  searchEverything(query, limit).map(({ score, group, label }) => `${score} ${group}: ${label}`);

beforeEach(() => fill());

it.each([
  ['sale', 70],
  ['voice', 45],
  ['sale invoices', 100],
  ['invoices sale', 0],
])('"%s" matches "Sale Invoices" with %d', (query, score) => expect(matchScore(query, 'Sale Invoices')).toBe(score));

it('finds all texts that match, each once, whatever stands beside them', () => {
  const found: string[] = [];
  const texts = ['İzmir', '', 'tea', 'Tea tea', 'green tea', 'te', 'a'];
  createTextIndex(texts).find('tea', (place, score) => found.push(`${texts[place]} ${score}`));
  expect(found).toEqual(['tea 100', 'Tea tea 70', 'green tea 45']);
});

describe('settings', () => {
  it('knows every setting', () => expect(SETTINGS_SEARCH_INDEX).toHaveLength(101));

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
    expect([labels[0], ...labels.slice(9)]).toEqual([
      'Print Acknowledgement',
      'Printing Type',
      'Auto Cut Paper After Printing',
      'Make Regular Printer Default',
    ]);
  });
});

describe('everything', () => {
  it('finds pages, reports and settings in an empty shop', () => {
    expect(found('backup')).toEqual([
      '78 Pages: Backup To Computer',
      '78 Pages: Backup To Drive',
      '53 Pages: Auto Backup',
      '53 Pages: Restore Backup',
      '34 Settings: Go to Sync, Share & Backup',
    ]);
    expect(found('sale')).toEqual([
      '78 Pages: Sale Invoices',
      '78 Pages: Sale Order',
      '78 Pages: Sale Return/ Credit Note',
      '70 Reports: Sale Report',
      '34 Settings: Allow Choosing Sale Date',
      '34 Settings: Go to Sale',
      '31 Settings: Enable Due Date on Invoices',
      '31 Settings: Send Automatic Message for:',
      '25 Reports: Item Report by Party',
    ]);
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
      ledger: [{ ...sale, total: 900, balance: 0, paymentMethod: 'cash', __src: { table: 'sales', pk: 1 } }],
      cheques: [{ id: 4, date: '01/01/2024', partyId: 1, ref: 'CHQ-1', amount: 50, status: 'open', direction: 'in' }],
    });
    expect(found('lawn')).toEqual([
      '70 Items: Lawn Suit',
      '68 Sale Invoices: INV-7 — Noor Fabrics',
      '40 Items: Unstitched Lawn',
    ]);
    expect(found('noor')).toEqual([
      '70 Parties: Noor Fabrics',
      '68 Sale Invoices: INV-7 — Noor Fabrics',
      '56 Cash & Bank: CHQ-1 — Noor Fabrics',
    ]);
    expect(searchEverything('300123')[0]).toMatchObject({
      label: 'Noor Fabrics',
      sub: 'Supplier · Rs 500',
      intent: { type: 'party', id: 1 },
    });
    expect(searchEverything('inv-7')[0]).toMatchObject({
      sub: 'Sale Invoice · Rs 900',
      intent: { type: 'doc', docKey: 'sale-invoices', ref: 'INV-7' },
    });
    fill({ items: [item(2, 'Cotton Suit')] });
    expect([found('lawn'), found('cotton')]).toEqual([[], ['70 Items: Cotton Suit']]);
  });

  it('keeps the best of many, equal ones in the order of the alphabet', () => {
    fill({
      items: Array.from({ length: 500 }, (_, place) => item(place + 1, `Soap ${String(499 - place).padStart(3, '0')}`)),
    });
    expect(found('soap', 3)).toEqual(['70 Items: Soap 000', '70 Items: Soap 001', '70 Items: Soap 002']);
    expect(found('soap 4', 500)).toHaveLength(100);
  });

  it('leaves out what the user may not view', () => {
    fill({ parties: [party(1, 'Sale & Sons')], items: [item(2, 'Sale tag')] });
    const mayOpen = (key: string): boolean => moduleForNavKey(key) === 'items';
    expect(searchEverything('sale', 14, mayOpen).map(({ label }) => label)).toEqual(['Sale tag']);
    expect(getSuggestedPages(8, mayOpen).map(({ label }) => label)).toEqual(['Items']);
  });
});
