/*
 * Checks countNaming against a count made in memory. The whole books of a busy shop are hydrated
 * once, filtered for each item and each party, and the lengths compared with what the SQL counts.
 */
import { expect, it } from 'vitest';
import { openBusyShop } from '../checks/testWrites';
import { countNaming } from './naming';
import { hydrateAll } from './testSnapshot';

it('counts the documents and cheques that name an item or a party as the screens show them', async () => {
  const { shop } = await openBusyShop();
  const { items, parties, ledger, cheques, nonLedgerDocs } = await hydrateAll(shop.exec);
  const counts: [string, number, number][] = [];
  for (const { id, name } of items) {
    const naming = ledger.filter((txn) => txn.items.some(({ itemId }) => itemId === id));
    counts.push([name, await countNaming(shop.exec, 'item', id), naming.length]);
  }
  for (const { id, name } of parties) {
    const naming = [ledger, cheques, ...Object.values(nonLedgerDocs)].flat().filter(({ partyId }) => partyId === id);
    counts.push([name, await countNaming(shop.exec, 'party', id), naming.length]);
  }
  // Pairs with the name, so that a failure shows whose count is off.
  expect(counts.map(([name, count]) => [name, count])).toEqual(counts.map(([name, , expected]) => [name, expected]));
  // Zeros on both sides would also agree, so this demands that there was something to count.
  expect(Math.max(...counts.map(([, count]) => count))).toBeGreaterThan(4);
});
