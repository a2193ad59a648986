/*
 * Measures how long the search takes to answer what a user types in a large shop. Parties, items
 * and sales are made up from their numbers and put straight into the books in memory, without a
 * database. Each typed text then gets a median time, and the slowest is divided by the length of a
 * frame.
 */
import { searchEverything } from '#app/search/searchEverything';
import { applyHydration, bump } from '#data/books';
import { testItem, testParty } from '#data/books/testRows';
import { noBooks } from '#shared/erp/books';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { PartyRow } from '#shared/records/parties';
import { medianTime, type Benchmark } from './benchmark';

const FRAME_MS = 1000 / 60;
const ITEMS = 10_000;
const PARTIES = 2_000;
const SALES = 50_000;

const WORDS = ['Basmati', 'Soap', 'Lawn', 'Tea', 'Sugar', 'Copper', 'Ghee', 'Notebook', 'Charger', 'Honey', 'Lemon'];
/**
 * Number 3 gives Tea, and so do 14 and 25, since the 11 words repeat. So 909 of the items are
 * named Tea.
 */
const wordFor = (id: number): string => WORDS[id % WORDS.length] ?? '';
const upTo = <Row>(count: number, make: (id: number) => Row): Row[] =>
  Array.from({ length: count }, (_, index) => make(index + 1));

const party = (id: number): PartyRow =>
  testParty({ id, name: `${wordFor(id)} Traders ${id}`, phone: `+92300${1_000_000 + id}` });
const item = (id: number): ItemRow =>
  testItem({ id, name: `${wordFor(id)} No. ${id}`, categoryId: 1, unitId: 1, salePrice: 10, stock: 100 });
/**
 * Party and item numbers wrap round within 1 to their count, so a sale points at rows that exist:
 * sale 2,000 belongs to party 1, sale 2,001 to party 2.
 */
const sale = (id: number): LedgerTxnRow => ({
  id,
  docKey: 'sale-invoices',
  type: 'Sale Invoice',
  ref: `INV-${id}`,
  date: '01/01/2024',
  partyId: 1 + (id % PARTIES),
  itemId: 1 + (id % ITEMS),
  items: [],
  total: 30,
  balance: 0,
  paymentMethod: 'cash',
  __src: { table: 'sales', pk: id },
});

function openShop(): void {
  applyHydration({
    ...noBooks().data,
    parties: upTo(PARTIES, party),
    items: upTo(ITEMS, item),
    ledger: upTo(SALES, sale),
  });
  bump();
}

/** From a single letter, which nearly everything answers, to a text that nothing does. */
const TYPED = ['e', 'te', 'tea', 'tea 1', 'tea trader', 'inv-49', 'no match at all'];

export const benchmarks: Benchmark[] = [
  {
    name: 'search: the slowest key among 10,000 items, 2,000 parties and 50,000 sales, in frames',
    limit: 2,
    measure: async () => {
      openShop();
      const times: number[] = [];
      for (const query of TYPED) times.push(await medianTime(() => searchEverything(query)));
      // A slowest key of 25 ms makes 1.5 frames; the limit of 2 is about 33 ms.
      return Math.max(...times) / FRAME_MS;
    },
  },
];
