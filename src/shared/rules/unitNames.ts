// What people call their units. It serves only what the program proposes, and what an import reads.
import { comparable } from '#basics/comparable';
import type { UnitRow } from '../records/items';
import { withoutDust } from './amounts';

interface KnownUnit {
  /** What people call it, in lower case. Longer names are known with an "s" or "es" at their end, too. */
  names: readonly string[];
  /** Whether a shop also counts and prices the single ones in it. */
  isOfSeveral?: true;
  /** What one is of, whatever the item, and how much of that. A gallon isn't as big everywhere. */
  is?: readonly [of: 'piece' | 'kg' | 'metre' | 'litre', size?: number];
}

/** From the smallest to the biggest. */
const UP_TO_A_KILO: readonly KnownUnit[] = [
  { is: ['kg', 0.000001], names: ['mg'] },
  { is: ['metre', 0.001], names: ['mm'] },
  { is: ['litre', 0.001], names: ['ml'] },
  { is: ['metre', 0.01], names: ['cm'] },
  { is: ['kg', 0.001], names: ['g', 'gm', 'gram', 'گرام'] },
  { is: ['piece', 1], names: ['pcs', 'pc', 'piece', 'nos', 'no', 'unit', 'each', 'ea', 'عدد', 'دانہ'] },
  { is: ['piece', 1], names: ['btl', 'bottle'] },
  { is: ['piece', 1], names: ['can'] },
  { is: ['metre', 0.3048], names: ['ft', 'foot', 'feet', 'فٹ'] },
  { is: ['metre', 0.9144], names: ['yd', 'yard', 'gaz', 'gz', 'گز'] },
  { is: ['metre', 1], names: ['m', 'mtr', 'meter', 'metre', 'میٹر'] },
  { is: ['litre', 1], names: ['l', 'ltr', 'litre', 'liter', 'لیٹر'] },
  { is: ['litre'], names: ['gln', 'gallon', 'گیلن'] },
  { is: ['kg', 1], names: ['kg', 'kgs', 'kilo', 'kilogram', 'کلو'] },
];
const PACKS: readonly KnownUnit[] = [
  { is: ['piece', 2], names: ['pair'] },
  { names: ['strip'] },
  { names: ['tin'] },
  { names: ['jar'] },
  { names: ['set'] },
  { names: ['pkt', 'packet', 'pack'] },
  { is: ['piece', 12], isOfSeveral: true, names: ['dz', 'dzn', 'doz', 'dozen', 'درجن'] },
  { names: ['roll'] },
  { names: ['bdl', 'bundle'] },
  { names: ['tray'] },
  { names: ['bag', 'sack', 'bori'] },
  { names: ['drum', 'ڈرم'] },
  { isOfSeveral: true, names: ['box', 'bx', 'ڈبہ'] },
  { isOfSeveral: true, names: ['case'] },
  { isOfSeveral: true, names: ['crt', 'crate', 'peti', 'پیٹی'] },
  { isOfSeveral: true, names: ['ctn', 'cart', 'carton', 'کارٹن'] },
  { is: ['kg', 1000], names: ['ton'] },
];
/** The shop's own names stand between a metre and a strip: a thaan holds metres, and a strip holds golis. */
const OWN_NAME: KnownUnit = { names: [] };
const BY_SIZE = [...UP_TO_A_KILO, OWN_NAME, ...PACKS];

const BY_NAME = new Map(BY_SIZE.flatMap((unit) => unit.names.map((name) => [name, unit] as const)));

/** The unit that people mean by a name such as "Ctn", "Boxes", "Pkt." or "Box (12 Pcs)". */
function knownUnit(typed: string): KnownUnit | undefined {
  const name = comparable(typed)
    .replace(/\(.*\)$/, '')
    .trim()
    .replace(/\.$/, '');
  // "ms" and "gs" could be anything.
  const singular = name.length > 2 ? [name.replace(/s$/, ''), name.replace(/es$/, '')] : [];
  return [name, ...singular].map((one) => BY_NAME.get(one)).find((unit) => unit !== undefined);
}

/** A text with the units behind figures written in one way, as "4 Ltr" and "4L" are the same tin. */
export const withPlainSizes = (text: string): string =>
  comparable(text).replace(/(\p{Number})\s*(\p{Letter}+)/gu, (_, figure: string, unit: string) => {
    const [name = unit] = knownUnit(unit)?.names ?? [];
    return figure + name;
  });

/** The name that says what a unit is: the short one, unless only the full one does, as with "Carton (C1)". */
export const tellingName = ({ full, short }: Pick<UnitRow, 'full' | 'short'>): string =>
  !knownUnit(short) && knownUnit(full) ? full : short;

/** Whether one of a unit most likely holds several of another. */
export function isBigger(name: string, other: string): boolean {
  const [size, otherSize] = [name, other].map((one) => BY_SIZE.indexOf(knownUnit(one) ?? OWN_NAME));
  return (size ?? 0) > (otherSize ?? 0);
}

/** What a unit always is. Spices come in "100 g". */
function whatIs(name: string): { of?: string; size?: number } {
  const { count = 1, unit = name } = /^(?<count>\d+(\.\d+)?) ?(?<unit>\p{Letter}+)$/u.exec(name.trim())?.groups ?? {};
  const [of, size] = knownUnit(unit)?.is ?? [];
  return { of, size: size && Number(count) * size };
}

/** Whether two units make up each other alike for every item, as grams do a kilo, but pieces no box. */
export function isSameForAllItems(name: string, other: string): boolean {
  const { of } = whatIs(name);
  return !!of && of === whatIs(other).of;
}

/** How many of another unit one always holds: 1000 grams are in every kilo, and 12 pieces in a dozen. */
export function alwaysHolds(name: string, other: string): number | undefined {
  const [{ size }, { size: ofOther }] = [whatIs(name), whatIs(other)];
  return size && ofOther && isSameForAllItems(name, other) ? withoutDust(size / ofOther) : undefined;
}

/** Whether a shop also counts and prices the single ones in a unit, as it does those of a box, a carton or a dozen. */
export const isOfSeveral = (name: string): boolean => !!knownUnit(name)?.isOfSeveral;

/** How many pieces are in a pack that is called after them: medicines come in 10's, 20x10 and 6 Tabs, milk in 12 x 1L. */
export function piecesIn(name: string): number | undefined {
  const { sizes = '', counted = '' } =
    /^(?<sizes>(\d+\s*x\s*)*[\d.]+)\s*['’]?(?<counted>\p{Letter}*)\.?$/iu.exec(name.trim())?.groups ?? {};
  const figures = sizes.split(/x/i);
  // A syrup in 60ml is one, as is each litre of milk.
  const counts = ![undefined, 'piece'].includes(knownUnit(counted)?.is?.[0]) ? figures.slice(0, -1) : figures;
  const pieces = counts.reduce((all, size) => all * Number(size), 1);
  return sizes && counts.length > 0 && Number.isInteger(pieces) ? pieces : undefined;
}

/** Whether two names are ways to write one unit, such as "Pcs." and "piece". */
export function areSpellings(name: string, other: string): boolean {
  const unit = knownUnit(name);
  return !!unit && unit === knownUnit(other);
}

/** Whether two names mean the same unit. A bottle of what is counted in pieces is a piece. */
export function isSameUnit(name: string, other: string): boolean {
  const [unit, same] = [name, other].map(knownUnit);
  return !!unit && (unit === same || [unit, same].every((one) => one?.is?.join() === 'piece,1'));
}
