/** Units that hold pieces. One with a greater number holds those with a smaller one. */
const PACKS = new Map([
  ...['pcs', 'pc', 'piece', 'btl', 'bottle'].map((name) => [name, 0] as const),
  ...['pair', 'dz', 'doz', 'dozen', 'pkt', 'packet', 'pack'].map((name) => [name, 1] as const),
  ['box', 2],
  ...['ctn', 'carton'].map((name) => [name, 3] as const),
]);
const MEASURES = new Set(['ton', 'kg', 'g', 'mg', 'm', 'cm', 'mm', 'l', 'ml']);

/**
 * Whether "1 `base` = `rate` `second`" is typed the wrong way round. "1 Piece = 12 Box" can only mean a box of 12
 * pieces, and people do type it. Of units that the shop has named itself, nobody knows which is the bigger.
 */
export function isTypedBackwards(rate: number, base: string, second: string): boolean {
  if (rate < 1) return false;
  const [baseSize, secondSize] = [sizeOf(base), sizeOf(second)];
  return baseSize === undefined ? isBox(second) : secondSize !== undefined && secondSize > baseSize;
}

/** Whether an item that is counted in `base` is known to be counted in the bigger of its two units. */
export const isBiggerUnit = (base: string, second: string): boolean =>
  !!sizeOf(base) || MEASURES.has(base.toLowerCase()) || MEASURES.has(second.toLowerCase());

export const isBox = (name: string): boolean => name.toLowerCase() === 'box';

const sizeOf = (name: string): number | undefined => PACKS.get(name.toLowerCase());
