/*
 * Checks the figures of a bill from its typed rows to the balance: which discount and tax count
 * under which rules, how amounts are rounded, and which row objects are kept from one calculation
 * to the next. Small builders fill in plain defaults, so a case names only what it is about. The
 * bills are worked out without stored items, so the typed prices are what is charged.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULTS } from '../settings/defaults';
import { billFigures, type BillRules } from './bill';
import type { EntryRow } from './billRows';

const row = (qty: string, price: string, rest: Partial<EntryRow> = {}): EntryRow => ({
  itemId: null,
  item: '',
  qty,
  unit: 'Pcs',
  price,
  priceEdited: false,
  boxPack: null,
  taxId: 'none',
  discountPct: '',
  ...rest,
});
const rules = (rest: Partial<BillRules> = {}): BillRules => ({
  itemWiseDiscount: false,
  itemWiseTax: false,
  taxRates: DEFAULTS.taxRates,
  taxRate: 0,
  ...rest,
});
const bill = (rows: EntryRow[], discountPct = '', received = '', roundOff = false) => ({
  rows,
  discountPct,
  received,
  roundOff,
});
const noItem = (): undefined => undefined;

describe('a bill', () => {
  // The first row costs 200, or 180 after its own 10 per cent, and 17 per cent of that is 30.6.
  // The second costs 50 and has no tax. A bill's discount of 10 per cent also leaves the first row
  // at 180, hence the same tax in two cases.
  const taxed = [row('2', '100', { taxId: 'gst17', discountPct: '10' }), row('1', '50')];
  // Each worked out by hand: subtotal, discount, tax, total, balance.
  it.each<[string, Parameters<typeof bill>, Partial<BillRules>, number[]]>([
    ['with one discount and one tax', [[row('10', '100')], '10'], { taxRate: 17 }, [1000, 100, 153, 1053, 1053]],
    [
      'with discounts and taxes of its own for each row',
      [taxed, '50'],
      { itemWiseDiscount: true, itemWiseTax: true, taxRate: 13 },
      [250, 20, 30.6, 260.6, 260.6],
    ],
    ['with one discount and a tax for each row', [taxed, '10'], { itemWiseTax: true }, [250, 25, 30.6, 255.6, 255.6]],
    [
      'with a discount for each row and one tax',
      [taxed],
      { itemWiseDiscount: true, taxRate: 5 },
      [250, 20, 11.5, 241.5, 241.5],
    ],
    ['rounded up from the half', [[row('1', '52.5')], '', '', true], {}, [52.5, 0, 0, 53, 53]],
    ['rounded down below it', [[row('1', '52.49')], '', '', true], {}, [52.49, 0, 0, 52, 52]],
    [
      'rounded up from a half that fractions blur',
      [[row('3', '0.1'), row('1', '0.2')], '', '', true],
      {},
      [0.5, 0, 0, 1, 1],
    ],
    ['with more received than it comes to', [[row('1', '10')], '', '12'], {}, [10, 0, 0, 10, -2]],
    ['with parts of a paisa in a price', [[row('1', '10.004')], '', '10'], {}, [10, 0, 0, 10, 0]],
    ['with half a paisa in the discount', [[row('1', '349.5')], '7', '325'], {}, [349.5, 24.47, 0, 325.03, 0.03]],
    ['with half a paisa in the tax', [[row('1', '10.1')], ''], { taxRate: 5 }, [10.1, 0, 0.51, 10.61, 10.61]],
    ['that gives everything away', [[row('1', '10')], '100'], { taxRate: 17 }, [10, 10, 0, 0, 0]],
    ['with a discount that was meant in rupees', [[row('1', '10')], '250'], { taxRate: 10 }, [10, 0, 1, 11, 11]],
    ['with texts that are no numbers', [[row('.', '10'), row('2', '')]], {}, [0, 0, 0, 0, 0]],
  ])('%s', (_name, entered, by, figures) => {
    const { subtotal, discountRs, taxRs, grandTotal, balance } = billFigures(bill(...entered), rules(by), noItem);
    // A case with too few figures fails, as nothing is close to NaN.
    [subtotal, discountRs, taxRs, grandTotal, balance].forEach((figure, place) =>
      expect(figure).toBeCloseTo(figures[place] ?? NaN, 9),
    );
  });

  it('comes to whole paisas, however much went off it', () => {
    // The rows cost 65,487.27 and 11.78. What goes off is 65,487.27 + 3.9266, rounded to
    // 65,491.20, which leaves 7.85 of 65,499.05. A difference of such large numbers can carry
    // rounding errors, so the total is rounded once more.
    const rows = [row('1.14', '57444.97', { discountPct: '100' }), row('0.001', '11775', { discountPct: '33.333' })];
    expect(billFigures(bill(rows), rules({ itemWiseDiscount: true }), noItem).grandTotal).toBe(7.85);
  });

  it('adds up the paisas that its rows show', () => {
    // Unrounded, these would cost 48.4515 and 16.1505.
    const weighed = [row('0.333', '145.5'), row('0.111', '145.5')];
    const { rows, subtotal, taxRs, grandTotal } = billFigures(bill(weighed), rules(), noItem);
    expect([...rows.map(({ amount }) => amount), subtotal, taxRs, grandTotal]).toEqual([48.45, 16.15, 64.6, 0, 64.6]);
    // Else the bill would say that a wholesale price took Rs 0 off.
    expect(billFigures(bill([row('1.1', '110')]), rules(), noItem).wholesaleSavings).toBe(0);
  });

  it('works out again only the rows that changed, and none for the bill’s discount', () => {
    // One object serves all calls, because rows are kept only while `rules` is the very same
    // object.
    const by = rules({ itemWiseTax: true });
    const before = billFigures(bill(taxed, '10'), by, noItem);
    const longer = billFigures(bill([...taxed, row('1', '1')], '10'), by, noItem, before);
    expect(longer.rows[0]).toBe(before.rows[0]);
    expect(longer.subtotal).toBe(251);
    const undiscounted = billFigures(bill(taxed, '0'), by, noItem, longer);
    expect(undiscounted.rows[0]).toBe(before.rows[0]);
    // Rows have no discount of their own under these rules, so the tax is 17 per cent of the full
    // 200.
    expect(undiscounted.taxRs).toBeCloseTo(34, 9);
  });
});
