import type { UnitRow } from '../records/items';
import { withoutDust } from './amounts';
import { counted } from './counted';

/**
 * How many of a second unit one of a first makes, for whom "1 Piece = 0.0833 Carton" was typed: a twelfth. People round or
 * cut it off, so it stands for a whole number of pieces wherever the digits allow one.
 */
export function rateTyped(rate: number): number {
  if (!(rate > 0 && rate < 1)) return rate;
  const whole = Math.ceil(1 / rate - 0.5);
  const [, decimals = ''] = String(rate).split('.');
  // Counted in the last digit that was typed.
  const off = withoutDust((1 / whole - rate) * 10 ** decimals.length);
  return off >= -0.5 && off < 1 ? 1 / whole : rate;
}

/** What "1 `first` = `rate` `second`" means: "A carton holds 12 pieces". */
export function rateInWords(first: UnitRow, rate: number, second: UnitRow): string {
  if (!(rate > 0) || !Number.isFinite(rate)) return '';
  const [big, size, small] = rate < 1 ? [second, 1 / rateTyped(rate), first] : [first, rate, second];
  const [bigName, smallName] = [big, small].map(({ full, short }) => (full || short).toLowerCase());
  return `${/^[aeiou]/.test(bigName ?? '') ? 'An' : 'A'} ${bigName} holds ${counted(Number(size.toFixed(3)), smallName ?? '')}`;
}
