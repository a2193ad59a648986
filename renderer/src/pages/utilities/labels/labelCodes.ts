import type { ItemRow } from '#data/books';
import { codeOnLabel } from '#shared/rules/itemCodes';
import { isProductNumber } from '#shared/rules/productNumbers';
import { code128Modules, ean13Modules } from './barSymbols';

export const BARCODE_TYPES = ['CODE128', 'EAN-13', 'QR'] as const;
export type BarcodeType = (typeof BARCODE_TYPES)[number];

export interface StoredCode {
  code: string;
  label: string;
}

/** The codes that a scan finds the item by: its own, that of its box, and the others. */
export function storedCodesOf({ barcode, boxBarcode, altBarcodes }: ItemRow): StoredCode[] {
  const named = [
    { name: 'Main', code: barcode.trim() },
    { name: 'Box', code: boxBarcode.trim() },
    ...altBarcodes.map((code, place) => ({ name: `Alt ${place + 1}`, code: code.trim() })),
  ];
  return named.flatMap(({ name, code }) => (code ? [{ code, label: `${name} · ${code}` }] : []));
}

export type LabelCode = { shown: string } & (
  { kind: 'bars'; modules: string; /** The text that a scanner reads. */ read: string } | { kind: 'qr'; read: string }
);

/** The code for an item's labels. Without a stored one the item gets a code made from its id. */
export function labelCodeOf(item: ItemRow, type: BarcodeType, stored: string | undefined): LabelCode {
  const code = stored ?? codeOnLabel(item);
  if (type === 'QR') return { kind: 'qr', shown: code, read: stored ?? `TAVO:${item.id}:${item.name}` };
  if (type === 'CODE128') {
    const { modules, text } = code128Modules(code);
    return { kind: 'bars', modules, shown: text, read: text };
  }
  const { modules, text } = ean13Modules(eanDigitsOf(code) ?? ean13DataFor(item.id));
  return { kind: 'bars', modules, shown: text.replace(/^(\d)(\d{6})(\d{6})$/, '$1 $2 $3'), read: text };
}

/** Says that a scan of the label wouldn't find the item, and what would. */
export function misreading(type: BarcodeType, { read }: LabelCode, stored: string | undefined): string | undefined {
  // Scanners give a UPC without the 0 that makes it an EAN-13.
  if (stored === undefined || read === stored || (type === 'EAN-13' && isUpc(stored) && read === `0${stored}`))
    return undefined;
  const better = type === 'EAN-13' && code128Modules(stored).text === stored ? 'CODE128' : 'QR';
  const found = read ? `These labels scan as ${read}` : 'These labels carry no code';
  return `${found}, but the item is stored under ${stored}. Choose ${better} to print the stored code.`;
}

/** The digits of a code that is long enough for an EAN-13. */
function eanDigitsOf(code: string): string | undefined {
  const digits = code.replace(/\D/g, '');
  if (digits.length < 12) return undefined;
  return isUpc(digits) ? `0${digits}` : digits;
}

/** Twelve digits of which the last is the check digit already. */
const isUpc = (code: string): boolean => code.length === 12 && isProductNumber(code);

/** The EAN-13 that an item without a barcode is offered. It is the same each time. */
export const proposedCode = (itemId: number): string => ean13Modules(ean13DataFor(itemId)).text;

const ean13DataFor = (itemId: number): string =>
  String(Math.abs(hashCode(String(itemId))))
    .padStart(12, '0')
    .slice(0, 12);

const hashCode = (text: string): number =>
  [...text].reduce((hash, character) => (hash << 5) - hash + character.charCodeAt(0), 0);
