/*
 * Pins down which code a label gets, what a scanner reads from it and when the user is warned. A
 * proposed code, a choice of type and the warning are tested on plain items, without drawing
 * anything.
 */
import { describe, expect, it } from 'vitest';
import { testItem } from '#data/books/testRows';
import { labelCodeOf, misreading, proposedCode, storedCodesOf, type BarcodeType } from './labelCodes';

// The last digit is the EAN check: for 12, 1 + 15 + 6 + 27 = 49 needs a 1.
it.each([
  [1, '0000000000499'],
  [12, '0000000015691'],
  [1_000_000, '0023369539998'],
])('offers item %i the code %s', (id, code) => expect(proposedCode(id)).toBe(code));

it('offers each code of an item that is not blank', () => {
  const item = testItem({ id: 1, name: 'Soap', barcode: ' A1 ', boxBarcode: '  ', altBarcodes: ['', 'X1'] });
  // X1 is "Alt 2" by its place in the list, although the blank before it is dropped.
  expect(storedCodesOf(item)).toEqual([
    { code: 'A1', label: 'Main · A1' },
    { code: 'X1', label: 'Alt 2 · X1' },
  ]);
});

// Twelve digits with a right check digit get a zero in front; 036000291453 fails that check, so
// all twelve become data and a 9 follows.
describe('a label', () => {
  const item = testItem({ id: 12, name: 'Apple' });
  it.each<[BarcodeType, string | undefined, shown: string, read: string, advice?: string]>([
    ['CODE128', 'ABC123', 'ABC123', 'ABC123'],
    ['CODE128', 'Café', 'Caf', 'Caf', 'Choose QR'],
    ['CODE128', 'سیب', '', '', 'carry no code'],
    ['CODE128', undefined, 'ITEM12', 'ITEM12'],
    ['EAN-13', '5901234123457', '5 901234 123457', '5901234123457'],
    ['EAN-13', '5901234123450', '5 901234 123457', '5901234123457', 'Choose CODE128'],
    ['EAN-13', 'ABC123', '0 000000 015691', '0000000015691', 'Choose CODE128'],
    ['EAN-13', '036000291452', '0 036000 291452', '0036000291452'],
    ['EAN-13', '036000291453', '0 360002 914539', '0360002914539', 'Choose CODE128'],
    ['EAN-13', undefined, '0 000000 015691', '0000000015691'],
    ['QR', 'سیب', 'سیب', 'سیب'],
    ['QR', undefined, 'ITEM12', 'TAVO:12:Apple'],
  ])('of type %s for the code %s shows "%s" and scans as "%s"', (type, stored, shown, read, advice) => {
    const code = labelCodeOf(item, type, stored);
    expect(code).toMatchObject({ shown, read });
    // Without a stored code there is nothing to misread, so no warning is expected even where the
    // text shown and the text read differ.
    const warning = misreading(type, code, stored);
    if (advice) expect(warning).toContain(advice);
    else expect(warning).toBeUndefined();
  });
});
