type Kind = 'single piece' | 'tin' | 'packet' | 'box' | 'carton' | 'small measure' | 'measure' | 'load';

interface KnownUnit {
  kind: Kind;
  /** What people call it, in lower case. */
  names: readonly string[];
}

const UNITS: readonly KnownUnit[] = [
  { kind: 'single piece', names: ['pcs', 'pc', 'piece', 'pieces', 'nos', 'no', 'unit', 'each', 'ea', 'عدد'] },
  { kind: 'single piece', names: ['btl', 'bottle'] },
  { kind: 'single piece', names: ['can'] },
  { kind: 'tin', names: ['tin'] },
  { kind: 'tin', names: ['jar'] },
  { kind: 'packet', names: ['pair'] },
  { kind: 'packet', names: ['dz', 'doz', 'dozen'] },
  { kind: 'packet', names: ['pkt', 'packet', 'pack'] },
  { kind: 'box', names: ['box'] },
  { kind: 'carton', names: ['ctn', 'carton'] },
  { kind: 'carton', names: ['crate'] },
  { kind: 'small measure', names: ['g', 'gm', 'gram'] },
  { kind: 'small measure', names: ['mg'] },
  { kind: 'small measure', names: ['cm'] },
  { kind: 'small measure', names: ['mm'] },
  { kind: 'small measure', names: ['ml'] },
  { kind: 'measure', names: ['kg', 'kgs', 'kilo', 'kilogram'] },
  { kind: 'measure', names: ['m', 'mtr', 'meter', 'metre'] },
  { kind: 'measure', names: ['l', 'ltr', 'litre', 'liter'] },
  // A ton of 40 boxes is one.
  { kind: 'load', names: ['ton'] },
];

const BY_NAME = new Map(UNITS.flatMap((unit) => unit.names.map((name) => [name, unit] as const)));
const kindOf = (name: string): Kind | undefined => BY_NAME.get(name.toLowerCase())?.kind;

/** Which units can't hold several of which others. A kilo makes four packets, but never 25 boxes. */
const NEVER_HOLDS: Partial<Record<Kind, readonly Kind[]>> = {
  'single piece': ['packet', 'box', 'carton'],
  tin: ['box', 'carton'],
  'small measure': ['packet', 'box', 'carton', 'measure'],
  measure: ['box', 'carton'],
  packet: ['carton'],
  box: ['carton'],
};

/**
 * Whether "1 `base` = `rate` `second`" is typed the wrong way round. "1 Piece = 12 Box" can only mean a box of 12
 * pieces, and people do type it. What can be true, such as "1 Tray = 10 Box", means what it says.
 */
export function isTypedBackwards(rate: number, base: string, second: string): boolean {
  const [unit, other] = [kindOf(base), kindOf(second)];
  return rate >= 1 && !!unit && !!other && !!NEVER_HOLDS[unit]?.includes(other);
}

/**
 * Whether "1 `base` = 12 `second`", typed the right way round, surely says that the base unit is the bigger one. Of two
 * units that the shop has named itself, nobody knows.
 */
export function isBiggerUnit(base: string, second: string): boolean {
  const [unit, other] = [kindOf(base), kindOf(second)];
  if (other && MEASURES.includes(other)) return true;
  // A tin may be a single thing as well as a pack.
  const isKnown = [unit, other].some((kind) => kind && kind !== 'tin');
  return isKnown && unit !== 'single piece';
}
const MEASURES: readonly Kind[] = ['small measure', 'measure', 'load'];

export const isBox = (name: string): boolean => kindOf(name) === 'box';

/** Whether two names mean the same unit. A bottle of what is counted in pieces is a piece. */
export function isSameUnit(name: string, other: string): boolean {
  const [unit, same] = [name, other].map((one) => BY_NAME.get(one.toLowerCase()));
  return !!unit && (unit === same || (unit.kind === 'single piece' && same?.kind === 'single piece'));
}
