/** As the keyboards of Arabic, Urdu, Hindi and Bengali write them, each from nought to nine. */
const DIGITS = '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹०१२३४५६७८९০১২৩৪৫৬৭৮৯';

/** A text with its digits as 0 to 9, whatever keyboard wrote them. */
export const plainDigits = (text: string): string =>
  text.replace(/[٠-٩۰-۹०-९০-৯]/g, (digit) => `${DIGITS.indexOf(digit) % 10}`);
