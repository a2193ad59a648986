import type { UnitRow } from '../records/items';
import { withoutDust } from './amounts';
import { isTypedBackwards, tellingName } from './unitNames';
import { firstInSecond, rateOfPack } from './units';

type Unit = Pick<UnitRow, 'full' | 'short'>;

interface RateMeaning {
  /** "1 Tray holds 30 Pcs" */
  says: string;
  /** The rate that says the opposite, unless nobody could mean that: a piece holds no trays. */
  opposite?: number;
}

/** What the program understands by "1 `base` = `rate` `second`". */
export function meaningOfRate(rate: number, base: Unit, second: Unit): RateMeaning | undefined {
  if (!(rate > 0) || !Number.isFinite(rate)) return undefined;
  const held = firstInSecond(rate, tellingName(base), tellingName(second));
  const isSecondBigger = held >= 1;
  const size = withoutDust(isSecondBigger ? held : 1 / held);
  const [big, small] = isSecondBigger ? [second, base] : [base, second];
  const says = `1 ${big.short} holds ${Number(size.toFixed(4))} ${small.short}`;
  if (size === 1 || isTypedBackwards(size, tellingName(small), tellingName(big))) return { says };
  return { says, opposite: isSecondBigger ? size : rateOfPack(size) };
}
