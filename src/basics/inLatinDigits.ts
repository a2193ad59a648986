const WRITTEN = '٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹०१२३४५६७८९০১২৩৪৫৬৭৮৯٬٫';
const LATIN = `${'0123456789'.repeat(4)},.`;

/** A text with the digits of Arabic, Urdu, Hindi and Bengali keyboards as 0 to 9, and what stands between them as here. */
export const inLatinDigits = (text: string): string =>
  text.replace(/[٠-٩۰-۹०-९০-৯٬٫]/g, (sign) => LATIN.charAt(WRITTEN.indexOf(sign)));
