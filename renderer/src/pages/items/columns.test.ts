/*
 * Checks that the sale column shows the same price as the books work out for a quantity of one,
 * with rounding switched on.
 */
import { expect, it, onTestFinished } from 'vitest';
import { getUsualPrice } from '#data/books';
import { testItem } from '#data/books/testRows';
import { setSettings } from '#data/settings/settingsStore';
import { fullGrid } from '#shared/permissions/permissions';
import { productColumnsFor } from './columns';

it('lists what the till charges, also for a screw in a shop that rounds off', () => {
  setSettings({ toggles: { txn_auto_round: true } });
  // Registered before the expectations, so that the shared setting is switched back even when one
  // fails.
  onTestFinished(() => setSettings({ toggles: { txn_auto_round: false } }));
  const column = productColumnsFor(fullGrid()).find(({ key }) => key === 'sale');
  for (const salePrice of [0.4, 0.6, 312.5]) {
    const item = testItem({ id: 1, name: 'Screw', salePrice });
    expect(column?.value(item)).toBe(`Rs ${getUsualPrice(item, 1)}`);
  }
});
