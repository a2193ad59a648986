import type { LedgerLine } from '../records/documents';
import { withoutDust } from './amounts';

/** What a line sold as it was entered. */
interface Sold {
  qty: number;
  /** The price of one. */
  price: number;
  /** The unit's name on papers. Absent where an earlier version stored the line: then it is that of its `unitId`. */
  unit?: string;
}

/** A line as it was entered: two boxes at 1,100, not the 24 pieces at 45.8333 that stock and other services count. */
export const soldOf = ({ qty, price, soldQty, soldUnit }: LedgerLine): Sold =>
  soldQty
    ? { qty: soldQty, price: withoutDust((qty * price) / soldQty), unit: soldUnit }
    : { qty, price, unit: soldUnit };
