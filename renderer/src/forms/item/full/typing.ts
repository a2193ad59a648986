const MAX_NUMBER_DIGITS = 7;

const digitsIn = (text: string): number => text.replace(/\D/g, '').length;

/**
 * The amount that a box of the item form keeps when the user changes it from `before` to `after`. Only typing stops at
 * seven digits: a longer amount came from an import or the cloud, and can be shortened.
 */
export const typedAmount = (before: string, after: string): string =>
  digitsIn(after) > Math.max(MAX_NUMBER_DIGITS, digitsIn(before) - 1) ? before : after;
