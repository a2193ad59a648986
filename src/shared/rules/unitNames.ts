import type { UnitRow } from '../records/items';

type Kind =
  | 'single piece'
  | 'tin'
  | 'packet'
  | 'bundle'
  | 'strip'
  | 'roll'
  | 'bag'
  | 'tray'
  | 'box'
  | 'case'
  | 'carton'
  | 'small measure'
  | 'measure'
  | 'length'
  | 'load';

interface KnownUnit {
  kind: Kind;
  /** What people call it, in lower case. Longer names are known with an "s" or "es" at their end, too. */
  names: readonly string[];
}

const UNITS: readonly KnownUnit[] = [
  { kind: 'single piece', names: ['pcs', 'pc', 'piece', 'nos', 'no', 'unit', 'each', 'ea', 'عدد'] },
  { kind: 'single piece', names: ['btl', 'bottle'] },
  { kind: 'single piece', names: ['can'] },
  { kind: 'tin', names: ['tin'] },
  { kind: 'tin', names: ['jar'] },
  { kind: 'packet', names: ['pair'] },
  { kind: 'packet', names: ['dz', 'dzn', 'doz', 'dozen'] },
  { kind: 'packet', names: ['pkt', 'packet', 'pack'] },
  { kind: 'packet', names: ['set'] },
  { kind: 'bundle', names: ['bdl', 'bundle'] },
  { kind: 'strip', names: ['strip'] },
  { kind: 'roll', names: ['roll'] },
  { kind: 'bag', names: ['bag', 'sack', 'bori'] },
  { kind: 'tray', names: ['tray'] },
  { kind: 'box', names: ['box', 'bx'] },
  { kind: 'case', names: ['case'] },
  { kind: 'carton', names: ['ctn', 'cart', 'carton'] },
  { kind: 'carton', names: ['crt', 'crate', 'peti'] },
  { kind: 'small measure', names: ['g', 'gm', 'gram'] },
  { kind: 'small measure', names: ['mg'] },
  { kind: 'small measure', names: ['cm'] },
  { kind: 'small measure', names: ['mm'] },
  { kind: 'small measure', names: ['ml'] },
  { kind: 'measure', names: ['kg', 'kgs', 'kilo', 'kilogram'] },
  { kind: 'length', names: ['m', 'mtr', 'meter', 'metre'] },
  { kind: 'measure', names: ['l', 'ltr', 'litre', 'liter'] },
  // A ton of 40 boxes is one.
  { kind: 'load', names: ['ton'] },
];

const BY_NAME = new Map(UNITS.flatMap((unit) => unit.names.map((name) => [name, unit] as const)));

/** The unit that people mean by a name such as "Ctn", "Boxes", "Pkt." or "Box (12 Pcs)". */
function knownUnit(typed: string): KnownUnit | undefined {
  const name = typed
    .toLowerCase()
    .replace(/\(.*\)$/, '')
    .trim()
    .replace(/\.$/, '');
  // "ms" and "gs" could be anything.
  const singular = name.length > 3 ? [name.replace(/s$/, ''), name.replace(/es$/, '')] : [];
  return [name, ...singular].map((one) => BY_NAME.get(one)).find((unit) => unit !== undefined);
}
const kindOf = (name: string): Kind | undefined => knownUnit(name)?.kind;

/** The name that says what a unit is: the short one, unless only the full one does, as with "Carton (C1)". */
export const tellingName = ({ full, short }: Pick<UnitRow, 'full' | 'short'>): string =>
  !knownUnit(short) && knownUnit(full) ? full : short;

/** Packs that none of these can be filled with, however many pieces a shop counts as one. */
const OUTER_PACKS: readonly Kind[] = ['case', 'carton'];

/**
 * Which units can't hold several of which others. A kilo makes four packets, but never 25 boxes. What isn't listed can be
 * true: a piece that is a pack of medicine holds ten strips, and a packet 25 trays of paper.
 */
const NEVER_HOLDS: Partial<Record<Kind, readonly Kind[]>> = {
  'single piece': ['packet', 'bundle', 'bag', 'tray', 'box', ...OUTER_PACKS],
  tin: ['tray', 'box', ...OUTER_PACKS],
  'small measure': ['packet', 'bundle', 'roll', 'bag', 'tray', 'box', ...OUTER_PACKS, 'measure', 'length'],
  measure: ['box', ...OUTER_PACKS],
  length: ['bundle', 'roll', 'box', ...OUTER_PACKS],
  strip: ['box', ...OUTER_PACKS],
  roll: ['box', ...OUTER_PACKS],
  packet: OUTER_PACKS,
  bag: OUTER_PACKS,
  box: ['carton'],
};

/** A kilo fills up to four bags, of 250 g each. "1 Kg = 25 Bag" means a bag of 25 kilos. */
const MOST_BAGS_OF_A_KILO = 4;

/**
 * Whether "1 `base` = `rate` `second`" is typed the wrong way round. "1 Piece = 12 Box" can only mean a box of 12
 * pieces, and people do type it. What can be true, such as "1 Tray = 10 Box", means what it says.
 */
export function isTypedBackwards(rate: number, base: string, second: string): boolean {
  const [unit, other] = [kindOf(base), kindOf(second)];
  if (rate < 1 || !unit || !other) return false;
  if (unit === 'measure' && other === 'bag') return rate > MOST_BAGS_OF_A_KILO;
  return !!NEVER_HOLDS[unit]?.includes(other);
}

const MEASURES: readonly Kind[] = ['small measure', 'measure', 'length', 'load'];

const isMeasure = (name: string): boolean => MEASURES.some((kind) => kind === kindOf(name));

/**
 * Whether two units make up each other alike for every item, as grams do a kilo and pieces a dozen. How many a box holds,
 * or how heavy a piece is, differs from item to item.
 */
export const isSameForAllItems = (name: string, other: string): boolean =>
  [name, other].every(isMeasure) || [name, other].every((one) => COUNTS.some((count) => isSameUnit(one, count)));
const COUNTS = ['piece', 'pair', 'dozen'];

export const isBox = (name: string): boolean => kindOf(name) === 'box';

/** Whether a shop also counts and prices the single ones in a unit, as it does those of a box, a carton or a dozen. */
export const isOfSeveral = (name: string): boolean =>
  isBox(name) || OUTER_PACKS.some((kind) => kind === kindOf(name)) || isSameUnit(name, 'dozen');

/** Whether two names are ways to write one unit, such as "Pcs." and "piece". */
export function areSpellings(name: string, other: string): boolean {
  const unit = knownUnit(name);
  return !!unit && unit === knownUnit(other);
}

/** Whether two names mean the same unit. A bottle of what is counted in pieces is a piece. */
export function isSameUnit(name: string, other: string): boolean {
  const [unit, same] = [name, other].map(knownUnit);
  return !!unit && (unit === same || (unit.kind === 'single piece' && same?.kind === 'single piece'));
}
