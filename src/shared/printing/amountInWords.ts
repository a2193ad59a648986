/**
 * Spells an amount by splitting off the largest unit first and handing the remainder down. `n2w`
 * settles rounding, zero and the sign, `spell` walks the scale, and `three` and `two` word what is
 * below 1000. Empty strings stand for silent digits and are filtered out before joining.
 */
const ONES = [
  '',
  'One',
  'Two',
  'Three',
  'Four',
  'Five',
  'Six',
  'Seven',
  'Eight',
  'Nine',
  'Ten',
  'Eleven',
  'Twelve',
  'Thirteen',
  'Fourteen',
  'Fifteen',
  'Sixteen',
  'Seventeen',
  'Eighteen',
  'Nineteen',
];
const TENS = ['', '', 'Twenty', 'Thirty', 'Forty', 'Fifty', 'Sixty', 'Seventy', 'Eighty', 'Ninety'];

/**
 * Sizes must descend to 1000, so that the remainder fits `three`.
 */
type Scale = readonly (readonly [size: number, word: string])[];
const INDIAN: Scale = [
  [10_000_000, 'Crore'],
  [100_000, 'Lakh'],
  [1000, 'Thousand'],
];
const INTERNATIONAL: Scale = [
  [1_000_000, 'Million'],
  [1000, 'Thousand'],
];

/** Whole rupees in English words, in crore and lakh or in millions. */
export function n2w(amount: number, international: boolean): string {
  const rupees = Math.round(amount);
  // Also catches -0.4, which rounds to -0.
  if (rupees === 0) return 'Zero';
  return rupees < 0 ? `Minus ${spell(-rupees, international)}` : spell(rupees, international);
}

function spell(rupees: number, international: boolean): string {
  let rest = rupees;
  // In the Indian scale 12345678 gives 1 crore, 23 lakh and 45 thousand, leaving 678.
  const words = (international ? INTERNATIONAL : INDIAN).map(([size, word]) => {
    const count = Math.floor(rest / size);
    rest %= size;
    // Amounts beyond the largest word count it in thousands, crores or millions of their own.
    return count > 0 && `${count < 1000 ? three(count) : spell(count, international)} ${word}`;
  });
  return [...words, three(rest)].filter(Boolean).join(' ');
}

const three = (n: number): string =>
  [n >= 100 && `${ONES[Math.floor(n / 100)]} Hundred`, two(n % 100)].filter(Boolean).join(' ');

const two = (n: number): string =>
  n < 20 ? (ONES[n] ?? '') : [TENS[Math.floor(n / 10)], ONES[n % 10]].filter(Boolean).join(' ');
