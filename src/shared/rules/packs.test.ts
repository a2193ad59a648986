import { expect, it } from 'vitest';
import { packOfItem, packOfRate } from './packs';

const CARTON = { base: 'pcs', second: 'Ctn' };

it.each([
  // Typed either way round, a carton of 12 is a carton of 12.
  [CARTON, 0.0833, { kind: 'second unit', size: 12 }],
  [CARTON, 12, { kind: 'box', size: 12, isSecondUnit: true }],
  [{ base: 'pcs', second: 'Box' }, 0.0833, { kind: 'box', size: 12, isSecondUnit: true }],
  [{ base: 'kg', second: 'Box' }, 12, { kind: 'box', size: 12, isSecondUnit: true }],
  [{ base: 'g', second: 'kg' }, 0.001, { kind: 'second unit', size: 1000 }],
  // Counted in the bigger unit, the item has no pack of 12 cartons or of 1000 kilos.
  [{ base: 'ctn', second: 'pcs' }, 12, { kind: 'base unit', size: 1 }],
  [{ base: 'ctn', second: 'Box' }, 12, { kind: 'base unit', size: 1 }],
  [{ base: 'kg', second: 'g' }, 1000, { kind: 'base unit', size: 1 }],
  [{ base: 'Box', second: 'pcs' }, 12, { kind: 'base unit', size: 1 }],
  [{ base: 'Box', second: '' }, 12, { kind: 'base unit', size: 1 }],
  // Boxes come in cartons, too.
  [{ base: 'Box', second: 'Ctn' }, 10, { kind: 'box', size: 10, isSecondUnit: true }],
  [{ base: 'Box', second: 'Ctn' }, 0.1, { kind: 'second unit', size: 10 }],
  [{ base: 'Box', second: 'Tray' }, 0.1, { kind: 'second unit', size: 10 }],
  // What could be true means what it says, whether the names are known or the shop's own.
  [{ base: 'pcs', second: 'Strip' }, 10, { kind: 'base unit', size: 1 }],
  [{ base: 'Gatta', second: 'Dana' }, 24, { kind: 'base unit', size: 1 }],
  [{ base: 'کارٹن', second: 'دانہ' }, 24, { kind: 'base unit', size: 1 }],
  [{ base: 'دانہ', second: 'کارٹن' }, 0.0417, { kind: 'second unit', size: 24 }],
  [{ base: 'pcs', second: '' }, 24, { kind: 'box', size: 24, isSecondUnit: false }],
])('takes the units %j at a rate of %d for the pack %j', (names, conversionRate, pack) => {
  expect(packOfItem({ conversionRate, packQty: packOfRate(conversionRate) }, names)).toEqual(pack);
});

it('keeps a pack that has nothing to do with the second unit', () => {
  expect(packOfItem({ conversionRate: 1000, packQty: 25 }, { base: 'kg', second: 'g' })).toEqual({
    kind: 'box',
    size: 25,
    isSecondUnit: false,
  });
  expect(packOfItem({ conversionRate: null, packQty: null }, CARTON)).toBeUndefined();
  // A tray of ten boxes isn't sold in boxes of 25 trays.
  const boxes = packOfItem({ conversionRate: 10, packQty: 25 }, { base: 'Tray', second: 'Box' });
  expect(boxes).toEqual({ kind: 'base unit', size: 1 });
});
