// What people call their units. It serves only what the program proposes, and what an import reads.
import { comparable } from '#basics/comparable';
import type { UnitRow } from '../records/items';

interface KnownUnit {
  /** What people call it, in lower case. Longer names are known with an "s" or "es" at their end, too. */
  names: readonly string[];
  kind?: 'piece' | 'measure' | 'of several';
}

/** From the smallest to the biggest. */
const UP_TO_A_KILO: readonly KnownUnit[] = [
  { kind: 'measure', names: ['mg'] },
  { kind: 'measure', names: ['mm'] },
  { kind: 'measure', names: ['ml'] },
  { kind: 'measure', names: ['cm'] },
  { kind: 'measure', names: ['g', 'gm', 'gram', 'گرام'] },
  { kind: 'piece', names: ['pcs', 'pc', 'piece', 'nos', 'no', 'unit', 'each', 'ea', 'عدد', 'دانہ'] },
  { kind: 'piece', names: ['btl', 'bottle'] },
  { kind: 'piece', names: ['can'] },
  { kind: 'measure', names: ['ft', 'foot', 'feet', 'فٹ'] },
  { kind: 'measure', names: ['yd', 'yard', 'gaz', 'gz', 'گز'] },
  { kind: 'measure', names: ['m', 'mtr', 'meter', 'metre', 'میٹر'] },
  { kind: 'measure', names: ['l', 'ltr', 'litre', 'liter', 'لیٹر'] },
  { kind: 'measure', names: ['gln', 'gallon', 'گیلن'] },
  { kind: 'measure', names: ['kg', 'kgs', 'kilo', 'kilogram', 'کلو'] },
];
const PACKS: readonly KnownUnit[] = [
  { names: ['pair'] },
  { names: ['strip'] },
  { names: ['tin'] },
  { names: ['jar'] },
  { names: ['set'] },
  { names: ['pkt', 'packet', 'pack'] },
  { kind: 'of several', names: ['dz', 'dzn', 'doz', 'dozen', 'درجن'] },
  { names: ['roll'] },
  { names: ['bdl', 'bundle'] },
  { names: ['tray'] },
  { names: ['bag', 'sack', 'bori'] },
  { names: ['drum', 'ڈرم'] },
  { kind: 'of several', names: ['box', 'bx', 'ڈبہ'] },
  { kind: 'of several', names: ['case'] },
  { kind: 'of several', names: ['crt', 'crate', 'peti', 'پیٹی'] },
  { kind: 'of several', names: ['ctn', 'cart', 'carton', 'کارٹن'] },
  { kind: 'measure', names: ['ton'] },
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

const isMeasure = (name: string): boolean => knownUnit(name)?.kind === 'measure';

/** Whether two units make up each other alike for every item, as grams do a kilo, but pieces no box. */
export const isSameForAllItems = (name: string, other: string): boolean =>
  [name, other].every(isMeasure) || [name, other].every((one) => COUNTS.some((count) => isSameUnit(one, count)));
const COUNTS = ['piece', 'pair', 'dozen'];

/** Whether a shop also counts and prices the single ones in a unit, as it does those of a box, a carton or a dozen. */
export const isOfSeveral = (name: string): boolean => knownUnit(name)?.kind === 'of several';

/** How many pieces are in a pack that is called after them: medicines come in 10's, 20x10 and 6 Tabs, milk in 12 x 1L. */
export function piecesIn(name: string): number | undefined {
  const { sizes = '', counted = '' } =
    /^(?<sizes>(\d+\s*x\s*)*[\d.]+)\s*['’]?(?<counted>\p{Letter}*)\.?$/iu.exec(name.trim())?.groups ?? {};
  const figures = sizes.split(/x/i);
  // A syrup in 60ml is one, as is each litre of milk.
  const counts = isMeasure(counted) ? figures.slice(0, -1) : figures;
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
  return !!unit && (unit === same || (unit.kind === 'piece' && same?.kind === 'piece'));
}
