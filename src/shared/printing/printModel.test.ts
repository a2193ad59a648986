/*
 * Checks what prints on receipts and invoices, mostly by comparing the finished strings of the
 * model rather than raw figures. Settings start from the defaults and most documents from the
 * sample one, and each case overrides just the fields it is about. The build function turns both
 * into a model, whose totals are flattened to text such as "Total 730.50" for comparison. Some
 * cases go on to render the model as markup, while amounts in words and the tax code are tested by
 * calling their functions directly.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULTS } from '../settings/defaults';
import type { CheckKey, ScreenSettings } from '../settings/settings';
import { n2w } from './amountInWords';
import { sampleDoc, type PrintDoc, type PrintDocItem } from './document';
import { build, type TotalLine } from './printModel';
import { regularInvoice } from './regularInvoice';
import { taxQrValue } from './taxQr';
import { thermalReceipt } from './thermalReceipt';
import { genericDocToDoc } from './toPrintDoc';

/**
 * The print values are typed loosely on purpose, so that a case can pass a theme or paper that the
 * settings type would refuse.
 */
interface Changes {
  checks?: Partial<Record<CheckKey, boolean>>;
  vals?: Partial<ScreenSettings['vals']>;
  print?: Record<string, unknown>;
  taxIntegration?: Partial<ScreenSettings['taxIntegration']>;
}

/**
 * Merges one level down: a case that changes one check keeps the default of every other check, and
 * likewise for the other groups.
 */
function settings({ checks, vals, print, taxIntegration }: Changes = {}): ScreenSettings {
  const changed = { checks: { ...DEFAULTS.checks, ...checks }, vals: { ...DEFAULTS.vals, ...vals } };
  // Stored settings may hold values that no page offers.
  const stored = { ...DEFAULTS.print, ...print } as ScreenSettings['print'];
  return { ...DEFAULTS, ...changed, print: stored, taxIntegration: { ...DEFAULTS.taxIntegration, ...taxIntegration } };
}

const [cake] = sampleDoc().items as [PrintDocItem];
/**
 * Discount and tax are zeroed first, so amounts follow from price and quantity alone unless the
 * case sets them. The document's changes come last and could even replace the items.
 */
const saleOf = (item: Partial<PrintDocItem>, doc: Partial<PrintDoc> = {}): PrintDoc => ({
  ...sampleDoc(),
  items: [{ ...cake, discP: 0, taxP: 0, ...item }],
  ...doc,
});
const lines = (totals: TotalLine[]): string[] => totals.map(({ label, value }) => `${label} ${value}`);

// Cutting the lines must leave the totals alone, so the short model has to equal the whole one in
// everything but its two lists of lines.
it('lays out the first lines only for a preview, over the totals of all', () => {
  const statement = genericDocToDoc({ items: [10, 20, 30].map((amount) => ({ name: 'Sale', qty: 1, amount })) });
  const whole = build(settings(), statement);
  expect(build(settings(), statement, {}, { mostLines: 2 })).toEqual({
    ...whole,
    thItems: whole.thItems.slice(0, 2),
    regBodyRows: whole.regBodyRows.slice(0, 2),
  });
  // Without three lines to begin with, cutting to two would change nothing and the comparison
  // above would prove nothing.
  expect([whole.thItems.length, whole.regBodyRows.length]).toEqual([3, 3]);
});

describe('amounts in words', () => {
  // Amounts are rounded to whole rupees, halves upwards: 0.4 reads Zero and 0.5 reads One. Above a
  // crore or a million the leading count is itself spelled out, as in Two Thousand Crore.
  it.each([
    [0.4, 'Zero', 'Zero'],
    [0.5, 'One', 'One'],
    [730.5, 'Seven Hundred Thirty One', 'Seven Hundred Thirty One'],
    [19, 'Nineteen', 'Nineteen'],
    [20, 'Twenty', 'Twenty'],
    [110, 'One Hundred Ten', 'One Hundred Ten'],
    [1_000_001, 'Ten Lakh One', 'One Million One'],
    [
      1_234_567,
      'Twelve Lakh Thirty Four Thousand Five Hundred Sixty Seven',
      'One Million Two Hundred Thirty Four Thousand Five Hundred Sixty Seven',
    ],
    [10_000_000, 'One Crore', 'Ten Million'],
    [20_000_000_000, 'Two Thousand Crore', 'Twenty Thousand Million'],
    [-99, 'Minus Ninety Nine', 'Minus Ninety Nine'],
  ])('%d', (amount, indian, international) => {
    // The second argument chooses millions over lakhs and crores.
    expect([n2w(amount, false), n2w(amount, true)]).toEqual([indian, international]);
  });
});

describe('a document ready to print', () => {
  // The text "Sale Description" counts as nothing typed, just like an empty one, so neither layout
  // may print a heading for it.
  it.each([
    ['Sale Description', false],
    ['', false],
    ['No returns after a week', true],
  ])('has the description that the shop typed: "%s"', (description, isPrinted) => {
    const { thFooter, regPayModeDescr } = build(settings({ vals: { description } }), sampleDoc());
    expect(thFooter.includes(`Description: ${description}`)).toBe(isPrinted);
    expect(regPayModeDescr.some(({ h }) => h === 'Description')).toBe(isPrinted);
  });

  // Unrounded, the lines come to 442.26, 505.845 and about 311.2161, together 1,259.32. Rounding
  // each line half up before adding would give 1,259.33, so the total has to come from the exact
  // figures, and the item table and the summary must agree on it.
  it('has one total, however its lines are rounded', () => {
    const item = { ...cake, mrp: undefined, discP: 0, taxP: 17 };
    const medicines = [
      { ...item, qty: 120, price: 3.15 },
      { ...item, qty: 3, price: 187.35, discP: 10, taxP: 0 },
      { ...item, qty: 0.35, price: 799.99, discP: 5 },
    ];
    const { regItemsTotal, regSummary } = build(settings(), { ...sampleDoc(), items: medicines });
    expect(regItemsTotal.at(-1)?.v).toBe('1,259.32');
    expect(lines(regSummary)).toContain('Total 1,259.32');
  });

  // Three times 42.625 is 127.875, shown as 127.88, but three lines of 42.63 would add up to
  // 127.89. The middle line therefore shows 42.62. The expected figures match rounding the running
  // sum and printing the differences: 42.63, 85.25, 127.88. The amounts work the same way, with
  // 313.30 in the middle.
  it('has lines that add up to the total, in each column', () => {
    // Each book has 42.625 off, and 14.91875 of tax.
    const books = Array.from({ length: 3 }, () => ({ ...cake, qty: 1, price: 341, discP: 12.5, taxP: 5 }));
    const { regBodyRows, regItemsTotal } = build(settings(), { ...sampleDoc(), items: books });
    // The last three columns are discount, tax and amount. The total row is appended as one more
    // row so that all four are compared alike.
    const shown = [...regBodyRows, { cells: regItemsTotal }].map(({ cells }) => cells.slice(-3).map(({ v }) => v));
    expect(shown).toEqual([
      ['42.63', '14.92', '313.29'],
      ['42.62', '14.92', '313.30'],
      ['42.63', '14.92', '313.29'],
      ['127.88', '44.76', '939.88'],
    ]);
  });

  // The first line is 200.00 less 10.00, plus 5% tax on 190.00, which gives 199.50. The second is
  // 450.00 plus 18%, which gives 531.00. The 60.00 saved is the discount of 10.00 plus the gap to
  // the MRP: 2 × 10 and 3 × 10.
  it('reckons lines, totals and tax', () => {
    const model = build(settings(), sampleDoc());
    expect(model.thItems.map(({ amount, meta }) => `${amount} | ${meta}`)).toEqual([
      '199.50 | 2 Box   SrNo SN-0091   MRP 110.00   100.00',
      '531.00 | 3 Pac   SrNo SN-0102   MRP 160.00   150.00',
    ]);
    expect(lines(model.thTotals)).toEqual([
      'Sub Total 650.00',
      'Discount -10.00',
      'Tax 90.50',
      'Total 730.50',
      'Received 438.30',
      'Balance 292.20',
      'You Saved 60.00',
    ]);
    // The invoice shows the same totals after a quantity line, but writes the discount without its
    // minus sign.
    expect(lines(model.regSummary)).toEqual([
      'Total Qty 5',
      ...lines(model.thTotals).map((line) => line.replace('-', '')),
    ]);
    expect(model.regItemsTotal.map(({ v }) => v).filter(Boolean)).toEqual(['Total', '5', '10.00', '90.50', '730.50']);
    expect(model.regTaxBreakup).toEqual([
      { rate: 5, taxableFmt: '190.00', taxFmt: '9.50' },
      { rate: 18, taxableFmt: '450.00', taxFmt: '81.00' },
    ]);
    expect([model.thTotalQtyStr, model.amtWords]).toEqual([
      'Total Items: 2   Qty: 5',
      'Rupees Seven Hundred Thirty One only',
    ]);
  });

  // Switching decimals off rounds money, so 1,234,567.50 becomes 12,34,568, but a quantity keeps
  // its fraction: 1,234.5 stays as it is.
  it.each([
    [{ pr_amtDecimal: true, pr_grouping: true }, '12,34,567.50', '1,234.5'],
    [{ pr_amtDecimal: true, pr_grouping: false }, '1234567.50', '1234.5'],
    [{ pr_amtDecimal: false, pr_grouping: true }, '12,34,568', '1,234.5'],
    [{ pr_amtDecimal: false, pr_grouping: false }, '1234568', '1234.5'],
  ])('writes numbers as %o says', (checks, money, quantity) => {
    const model = build(settings({ checks }), saleOf({ price: 1_234_567.5, qty: 1234.5 }));
    expect(model.thItems[0]).toMatchObject({ rate: money, qty: quantity });
  });

  // A price below one keeps its digits even when amounts have no decimals, since 0.075 would
  // otherwise print as 0. From one upwards it is rounded like other money, so 1.075 becomes 1.
  it.each([
    [true, ['0.40', '0.075', '1.075']],
    [false, ['0.4', '0.075', '1']],
  ])('writes the price of one with all its digits, amounts having decimals: %s', (pr_amtDecimal, rates) => {
    const rateOf = (price: number) =>
      build(settings({ checks: { pr_amtDecimal } }), saleOf({ price, qty: 250 })).thItems[0]?.rate;
    expect([0.4, 0.075, 1.075].map(rateOf)).toEqual(rates);
  });

  // The ratio is the share of the total that was paid. One a trace above 1 must still end in a
  // balance of 0.00 and not in change, whereas a ratio of 2 gives 730.50 back.
  it.each<[string, Partial<PrintDoc>, string[]]>([
    ['rounded', { roundOff: true }, ['Total 731.00', 'Received 731.00', 'Balance 0.00']],
    [
      'as it was charged, whatever the lines add up to',
      { total: 700 },
      ['Total 700.00', 'Received 700.00', 'Balance 0.00'],
    ],
    ['unpaid', { receivedRatio: 0 }, ['Total 730.50', 'Received 0.00', 'Balance 730.50']],
    [
      'paid in paisa that leave a trace of a fraction',
      { receivedRatio: 1 + 1e-16 * 3 },
      ['Total 730.50', 'Received 730.50', 'Balance 0.00'],
    ],
    ['a return on credit', { isReturn: true, receivedRatio: 0 }, ['Total 730.50', 'Taken off the account 730.50']],
    ['a return for cash', { isReturn: true, paidLabel: 'Refund' }, ['Total 730.50', 'Refund 730.50']],
    ['overpaid', { receivedRatio: 2 }, ['Total 730.50', 'Received 1,461.00', 'Change 730.50']],
  ])('prints a total %s', (_how, doc, expected) => {
    // Only the presence of the expected lines is checked, not their order or what else prints.
    expect(lines(build(settings(), { ...sampleDoc(), receivedRatio: 1, ...doc }).thTotals)).toEqual(
      expect.arrayContaining(expected),
    );
  });

  // A negative balance means that the party is ahead: it prints as an advance, or as a receivable
  // when the payment is on the purchase side. Savings print for sales alone.
  it.each<[string, Partial<PrintDoc>, string[]]>([
    ['a sale', { currentBal: 800 }, ['Current Balance 800.00', 'You Saved 60.00']],
    ['a sale to somebody with an advance', { currentBal: -800 }, ['Advance 800.00', 'You Saved 60.00']],
    ['a sale to nobody with an account', { currentBal: undefined }, ['You Saved 60.00']],
    ['a purchase', { isPurchase: true }, ['Current Balance 800.00']],
    ['a return', { isReturn: true }, ['Current Balance 800.00']],
    ['a payment', { isPayment: true, items: [] }, ['Balance 800.00']],
    ['a payment of more than was owed', { isPayment: true, items: [], currentBal: -2000 }, ['Advance 2,000.00']],
    [
      'a payment to somebody who owes the shop',
      { isPayment: true, isPurchase: true, items: [], currentBal: -2000 },
      ['Receivable 2,000.00'],
    ],
  ])('ends the totals of %s with the account of its party, and what a customer saved', (_what, doc, expected) => {
    const { thTotals } = build(settings({ checks: { pr_currentBal: true } }), { ...sampleDoc(), ...doc });
    const paid = lines(thTotals).findIndex((line) => line.startsWith('Received'));
    // If no line starts with "Received", the index is -1 and the slice keeps every line, so the
    // comparison fails instead of passing unnoticed.
    const rest = lines(thTotals).slice(paid + 1);
    // Drops the balance of the document itself, 292.20 in the sample, to leave the lines about the
    // account.
    expect(rest.filter((line) => !/^(Balance|Taken off the account) 292/.test(line))).toEqual(expected);
  });

  // Percentages keep at most four decimals and lose trailing zeros, which also hides
  // floating-point traces such as 6.999999999999999.
  it.each([
    [6.999999999999999, '7%'],
    [12.5, '12.5%'],
    [33.333333333333336, '33.3333%'],
  ])('writes a percentage of %d as %s', (rate, shown) => {
    const model = build(settings(), saleOf({ discP: rate, taxP: rate }));
    expect(model.thItems[0]?.discStr).toContain(`Disc ${shown} (`);
    expect(model.thItems[0]?.taxStr).toContain(`Tax ${shown} (`);
    expect(model.regBodyRows[0]?.cells.map(({ sub }) => sub).filter(Boolean)).toEqual([shown, shown]);
  });

  it.each([
    [true, '1,100.00 / Box'],
    [false, '1,100.00'],
  ])('names the unit beside its price in the ruled receipt, if units print: %s', (pr_units, rate) => {
    const model = build(
      settings({ checks: { pr_units }, print: { thermalTheme: 9 } }),
      saleOf({ price: 1100, unit: 'Box' }),
    );
    // The empty fallback lets a missing rate fail the assertion below rather than throw here.
    const [, shown] = /class="rate">(.*?)<\/div>/.exec(thermalReceipt(model).markup) ?? [];
    // Tags are removed because only the text that a reader sees matters.
    expect(shown?.replace(/<.*?>/g, '')).toBe(rate);
  });

  it('says nothing about payment when none is known', () => {
    const quotation = genericDocToDoc({ items: [{ name: 'Tea', qty: 1, amount: 50 }], total: 50 });
    expect(lines(build(settings(), quotation).thTotals)).toEqual(['Sub Total 50.00', 'Tax 0.00', 'Total 50.00']);
  });

  it('says nothing of items on the paper of a payment', () => {
    const payment = { ...genericDocToDoc({ total: 500 }), invNo: 'PAY-7', isPayment: true, receivedRatio: 1 };
    for (const thermalTheme of [1, 9]) {
      const model = build(settings({ print: { thermalTheme } }), payment);
      expect(lines(model.thTotals).slice(0, 2)).toEqual(['Total 500.00', 'Received 500.00']);
      for (const paper of [thermalReceipt(model).markup, regularInvoice(model).markup]) {
        // Finding the number first shows that the paper was really rendered, so the missing item
        // words mean something.
        expect(paper).toContain('PAY-7');
        expect(paper).not.toMatch(/>Item|Qty|Tax:|>Tax</);
      }
    }
  });

  // Ten pieces at 90 instead of 100 save 100.00. Where the normal price is the lower one, the note
  // stays but no saving is claimed and no deduction is listed.
  it('tells what the wholesale price saved', () => {
    const cheaper = build(settings(), saleOf({ qty: 10, price: 90, normalPrice: 100, wholesale: true }));
    expect(cheaper.thItems[0]?.extraLines[0]).toBe('Wholesale Price Applied (Saved 100.00)');
    expect(lines(cheaper.thTotals).slice(1, 3)).toEqual(['Wholesale Price Applied -100.00', 'Wholesale Total 900.00']);

    const dearer = build(settings(), saleOf({ qty: 10, price: 90, normalPrice: 80, wholesale: true }));
    expect(dearer.thItems[0]?.extraLines[0]).toBe('Wholesale Price Applied');
    expect(lines(dearer.thTotals).slice(0, 2)).toEqual(['Sub Total 900.00', 'Wholesale Total 900.00']);
  });

  it("writes an item's dates like all other dates, and leaves other texts as they are", () => {
    const model = build(settings(), saleOf({ batch: '', size: '', model: '', exp: '2027-01-31', mfg: '02/26' }));
    expect(model.thItems[0]?.extraLines).toEqual(['Exp 31/01/2027', 'Mfg 02/26']);
  });

  it('has a column for serial numbers once a line has one', () => {
    // A dash stands for no serial number, so it must not bring up the column.
    const headings = (serial: string) => build(settings(), saleOf({ serial })).regHeaderCells.map(({ label }) => label);
    expect(headings('SN-1')).toContain('Serial No');
    expect(headings('—')).not.toContain('Serial No');
  });

  // Stored values may name things that do not exist, and these fall back to a default. The key
  // "toString" must not find the property that every object inherits. Paper A0 becomes A4, whose
  // 210 mm are about 794 pixels.
  it.each([
    ['thermalTheme', 10, { thDiv: '2px dashed #000', thBand: false }],
    ['regTheme', 'billbook', { regBorder: '#B0B0B0', regTitle: 'GST Invoice' }],
    ['regTheme', 'toString', { regBorder: '#111', regTitle: 'Tax Invoice' }],
    ['regPageSize', 'A0', { regPageMax: '794px' }],
    ['pageSize', '9', { thWidth: '300px' }],
    ['printerScale', 'wide', { printerScale: 1 }],
  ])('takes %s "%s" out of old settings', (key, value, expected) => {
    expect(build(settings({ print: { [key]: value } }), sampleDoc())).toMatchObject(expected);
  });

  // The count is cut to a whole number and kept from 0 to 8; text that is no number gives 0.
  it.each([
    ['12', 8],
    ['2.7', 2],
    ['abc', 0],
    ['-3', 0],
  ])('leaves "%s" blank lines at the end as %d', (extraLines, count) => {
    expect(build(settings({ vals: { extraLines } }), sampleDoc()).thExtraArr).toHaveLength(count);
  });

  // The invisible characters U+2068 and U+2069 isolate the right-to-left unit, so the quantity and
  // the price keep their places around it.
  it('keeps an Urdu unit from swapping the numbers beside it', () => {
    expect(build(settings({ checks: { pr_mrp: false } }), saleOf({ unit: 'درجن', serial: '' })).thItems[0]?.meta).toBe(
      '2 \u2068درجن\u2069   100.00',
    );
  });

  it("has the tax authority's code only for a sale that was reported", () => {
    const active = { status: 'active', integrationType: 'PRA' } as const;
    expect(taxQrValue(settings({ taxIntegration: active }), sampleDoc())).toBe(
      'PRA|POSID:|INV:SAMPLE-0000000001|DATE:04/07/2026',
    );
    // An active integration is not enough: without the number that the authority gave the invoice
    // there is no code.
    expect(
      taxQrValue(settings({ taxIntegration: active }), { ...sampleDoc(), authorityInvoiceNumber: undefined }),
    ).toBeNull();
    expect(taxQrValue(settings(), sampleDoc())).toBeNull();
  });
});
