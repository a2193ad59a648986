const DIGITS = '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹०१२३४५६७८९০১২৩৪৫৬৭৮৯';

/** A text with the digits of Arabic, Urdu, Hindi and Bengali keyboards as 0 to 9, and what stands between them as here. */
export const inLatinDigits = (text: string): string =>
  text
    .replace(/[٠-٩۰-۹०-९০-৯]/g, (digit) => `${DIGITS.indexOf(digit) % 10}`)
    .replace(/٬/g, ',')
    .replace(/٫/g, '.');
