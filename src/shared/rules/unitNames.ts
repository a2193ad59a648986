/** Names of units, in lower case. */
type Names = ReadonlySet<string>;

const SINGLE_PIECES: Names = new Set([
  ...['pcs', 'pc', 'piece', 'pieces', 'nos', 'no', 'unit', 'each', 'ea'],
  ...['btl', 'bottle', 'can'],
]);
const TINS: Names = new Set(['tin', 'jar']);
const PACKETS: Names = new Set(['pair', 'dz', 'doz', 'dozen', 'pkt', 'packet', 'pack']);
const BOXES: Names = new Set(['box']);
const CARTONS: Names = new Set(['ctn', 'carton', 'crate']);
const SMALL_MEASURES: Names = new Set(['g', 'gm', 'mg', 'cm', 'mm', 'ml']);
const MEASURES: Names = new Set(['kg', 'kgs', 'm', 'mtr', 'l', 'ltr', 'litre']);
/** A ton of 40 boxes is one. */
const LOADS: Names = new Set(['ton']);

/** Which units can't hold several of which others. A kilo makes four packets, but never 25 boxes. */
const NEVER_HOLDS: readonly { units: Names; others: readonly Names[] }[] = [
  { units: SINGLE_PIECES, others: [PACKETS, BOXES, CARTONS] },
  { units: TINS, others: [BOXES, CARTONS] },
  { units: SMALL_MEASURES, others: [PACKETS, BOXES, CARTONS, MEASURES] },
  { units: MEASURES, others: [BOXES, CARTONS] },
  { units: PACKETS, others: [CARTONS] },
  { units: BOXES, others: [CARTONS] },
];

/**
 * Whether "1 `base` = `rate` `second`" is typed the wrong way round. "1 Piece = 12 Box" can only mean a box of 12
 * pieces, and people do type it. What can be true, such as "1 Tray = 10 Box", means what it says.
 */
export function isTypedBackwards(rate: number, base: string, second: string): boolean {
  if (rate < 1) return false;
  return NEVER_HOLDS.some(({ units, others }) => isOneOf([units], base) && isOneOf(others, second));
}

/**
 * Whether "1 `base` = 12 `second`", typed the right way round, surely says that the base unit is the bigger one. Of two
 * units that the shop has named itself, nobody knows.
 */
export function isBiggerUnit(base: string, second: string): boolean {
  const isKnown = isOneOf(ALL, base) || isOneOf(ALL, second);
  return isOneOf(ALL_MEASURES, second) || (isKnown && !isSinglePiece(base));
}
const ALL_MEASURES = [SMALL_MEASURES, MEASURES, LOADS];
const ALL = [SINGLE_PIECES, PACKETS, BOXES, CARTONS, ...ALL_MEASURES];

/** Whether one of the unit is a single thing, as in "each" or "bottle". */
export const isSinglePiece = (name: string): boolean => isOneOf([SINGLE_PIECES], name);

export const isBox = (name: string): boolean => isOneOf([BOXES], name);

const isOneOf = (kinds: readonly Names[], name: string): boolean =>
  kinds.some((names) => names.has(name.toLowerCase()));
