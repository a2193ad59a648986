import { formatNum } from '#data/books';
import { compact } from '#kit/visualiser/chartTexts';
import { roundOff } from '#shared/rules/amounts';

// The dashboard shows exact amounts, so these functions ignore the shop's round-off setting.

export const exactRs = (amount: number): string => `Rs ${formatNum(amount)}`;
export const wholeRs = (amount: number): string => `Rs ${formatNum(roundOff(amount, true))}`;
/** For an axis: Rs 2.5K. */
export const formatRsCompact = (amount: number): string => `Rs ${compact(amount)}`;
