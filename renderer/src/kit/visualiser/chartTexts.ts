const grouped = new Intl.NumberFormat('en-US');

/** A sum as it is read out: with up to two decimals below a thousand, and whole from there on. */
export function formatNum(n: number): string {
  const rounded = Math.abs(n) < 1000 ? Math.round(n * 100) / 100 : Math.round(n);
  // Minus zero would be written with its sign.
  return grouped.format(rounded || 0);
}

const STEPS = [
  { size: 1e9, letter: 'B' },
  { size: 1e6, letter: 'M' },
  { size: 1e3, letter: 'K' },
];

/** A number short enough for an axis: 1.5K, 12K, 2.5M. */
export function compact(n: number): string {
  const magnitude = Math.abs(n);
  const { size, letter } = STEPS.find((step) => magnitude >= step.size) ?? { size: 1, letter: '' };
  const digits =
    letter && magnitude < size * 10
      ? (Math.round((magnitude * 10) / size) / 10).toFixed(1)
      : String(Math.round(magnitude / size));
  return `${n < 0 && digits !== '0' ? '-' : ''}${digits}${letter}`;
}

/** A text of at most `max` UTF-16 units, never cut in the middle of an emoji's pair. */
export const truncate = (text: string, max = 16): string =>
  text.length > max ? `${text.slice(0, max - 1).replace(/[\ud800-\udbff]$/, '')}…` : text;
