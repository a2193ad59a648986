/*
 * Sells on a test till and compares what would be printed with what the books stored. Each sale
 * goes from `printed` through `receiptOf` and `txnToDoc`, and where sums matter on to the print
 * model, while its stored twin is found by its number, INV-1 for the first sale of the till. The
 * last test also builds the receipt a second time from the stored document, through
 * `missingReceiptOf`, and expects the same totals, time and phone.
 */
import { beforeEach, expect, it } from 'vitest';
import { getPartyById, getTxnByRef } from '#data/books';
import { getSettings, resetSettings, setSettings } from '#data/settings/settingsStore';
import { receiptOf } from '#forms/bill/receipt';
import { missingReceiptOf } from '#forms/storedDocuments/reprint';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import { CUSTOMER, EGGS, SOAP } from '#shared/erp/write/testShop';
import { build } from '#shared/printing/printModel';
import { formatDMY } from '#shared/rules/dates';
import { itemEditOf } from '#shared/rules/itemEdits';
import { genericDocToDoc, txnToDoc } from '#shared/printing/toPrintDoc';
import { openTill } from './core/testTill';

beforeEach(() => resetSettings().catch(() => undefined));

it.each([false, true])(
  'prints what the sale was stored with, rows having percentages of their own: %s',
  async (ownPercentages) => {
    setSettings({
      txnEntry: { itemWiseTax: ownPercentages, itemWiseDiscount: ownPercentages },
      toggles: { txn_backdate: true },
      checks: { pr_currentBal: true, pr_fPayMode: true },
    });
    const { checkout, printed } = await openTill();
    for (const code of ['SOAP', 'SOAP', 'tea']) checkout.applyBarcode(code);
    const [soap] = checkout.getState().draft.rows;
    // Each run sets one pair: tax and a 10% discount on the soap row, or tax and 7% on the whole
    // sale. The sums are thus checked both ways.
    if (ownPercentages && soap) checkout.setRow(soap.key, { taxId: 'gst17', discountPct: '10' });
    else checkout.update({ discountPct: '7', taxId: 'gst17' });
    // Three days back, so that a receipt dated today instead of with the stored date would be
    // noticed.
    const date = formatDMY(new Date(Date.now() - 3 * 86_400_000));
    checkout.update({ roundOff: true, date, terms: 'No returns', description: 'Ring twice' });
    const party = getPartyById(CUSTOMER);
    if (party) checkout.pickParty(party);
    checkout.update({ phone: '0300 1234567' });
    checkout.typeReceived('15', true);
    await checkout.completeSale();

    const [sale] = printed;
    const stored = getTxnByRef('INV-1');
    if (!sale || !stored) throw new Error('Nothing was sold');
    const model = build(getSettings(), txnToDoc(await receiptOf(sale)));
    // `Number` reads these only while they stay below a thousand: a value such as 1,000.00 would
    // become NaN.
    const totals = Object.fromEntries(model.thTotals.map(({ label, value }) => [label, Number(value)]));
    expect(totals).toMatchObject({
      Total: stored.total,
      Received: 15,
      Balance: stored.open,
      'Current Balance': getPartyById(CUSTOMER)?.balance,
    });
    expect(totals['Sub Total']).toBe(stored.subtotal);
    expect(totals.Tax).toBeCloseTo(stored.tax ?? 0, 2);
    expect([model.sample.invNo, model.dateTimeStr, model.partyName]).toEqual(['INV-1', stored.date, party?.name]);
    expect(model.thFooter).toEqual(expect.arrayContaining(['Notes: No returns\nRing twice', 'Payment Mode: Cash']));
    expect(stored.note).toBe('No returns\nRing twice');
  },
);

it('prints what was stored, and neither a cleared nor a blank row', async () => {
  const { checkout, printed, keyOf } = await openTill();
  for (const code of ['SOAP', 'tea', 'eggs']) checkout.applyBarcode(code);
  // The eggs lose their name altogether, and the last row gets a lone space. Both count as empty,
  // so soap and tea are what comes out.
  checkout.typeItem(keyOf(EGGS), '');
  checkout.typeItem(checkout.getState().draft.rows.at(-1)?.key ?? '', ' ');
  await checkout.completeSale();
  const receipts = await Promise.all(printed.map(receiptOf));
  expect(receipts.flatMap((receipt) => txnToDoc(receipt).items.map(({ name }) => name))).toEqual(['Soap', 'Tea']);
});

it.each([
  ['pieces', ['soap', 'soap', 'tea'], 8],
  ['a box', ['soapbox', 'tea'], 8],
  ['a box at an uneven price', ['soapbox', 'tea'], 25 / 3],
])('prints a missing receipt of %s again as the customer would have had it', async (_, codes, wholesalePrice) => {
  setSettings({ checks: { pr_currentBal: true } });
  const { checkout, printed, item, writeElsewhere } = await openTill();
  // Two pieces reach the wholesale quantity, and so does one box, since it counts as 12. At 8 the
  // box comes to 96. At 25 / 3 the price of a piece has no exact decimals, yet 12 of them make
  // 100.
  const wholesale = { isWholesaleEnabled: true, wholesalePrice, minWholesaleQty: 2 };
  const box = { packQty: 12, boxBarcode: 'soapbox' };
  await writeElsewhere({ kind: 'updateItem', ...itemEditOf(item(SOAP), { ...wholesale, ...box }) });
  for (const code of codes) checkout.applyBarcode(code);
  checkout.typeReceived('1000', true);
  checkout.update({ phone: '0300 1234567' });
  await checkout.completeSale();

  const [sale] = printed;
  const stored = getTxnByRef('INV-1');
  if (!sale || !stored) throw new Error('Nothing was sold');
  // The spread comes first, so the time of the sale and the 1,000 handed over replace whatever the
  // stored document gave for them.
  const due = { ...receiptOfStored(stored), savedAt: sale.savedAt.getTime(), received: 1000 };
  const [first, again] = [txnToDoc(await receiptOf(sale)), genericDocToDoc(await missingReceiptOf(due, stored))].map(
    (doc) => build(getSettings(), doc),
  );
  expect(first?.thTotals).toContainEqual(expect.objectContaining({ label: 'Received', value: '1,000.00' }));
  expect(first?.thTotals).toContainEqual(expect.objectContaining({ label: 'Wholesale Price Applied' }));
  expect([again?.thTotals, again?.dateTimeStr]).toEqual([first?.thTotals, first?.dateTimeStr]);
  expect([first, again].map((model) => model?.sample.partyPhone)).toEqual(['+923001234567', '+923001234567']);
});
