/*
 * Puts a unit rate into a sentence that names the containing unit first, swapping the two when the
 * rate is below 1.
 */
import type { UnitRow } from '../records/items';
import { counted } from './counted';

/** What "1 `first` = `rate` `second`" means: "A carton holds 12 pieces". */
export function rateInWords(first: UnitRow, rate: number, second: UnitRow): string {
  // NaN fails `rate > 0` as well, but Infinity passes it.
  if (!(rate > 0) || !Number.isFinite(rate)) return '';
  const [big, size, small] = rate < 1 ? [second, 1 / rate, first] : [first, rate, second];
  const [bigName, smallName] = [big, small].map(({ full, short }) => (full || short).toLowerCase());
  return `${/^[aeiou]/.test(bigName ?? '') ? 'An' : 'A'} ${bigName} holds ${counted(Number(size.toFixed(3)), smallName ?? '')}`;
}
