/**
 * Cuts a text at its end where it is too long for its line. It has the direction of its own letters: with that of an
 * English page, a long Urdu name would lose its beginning.
 */
export const ONE_LINE = {
  overflow: 'hidden',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
  unicodeBidi: 'plaintext',
} as const;
