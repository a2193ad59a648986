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

/**
 * A name in a place that grows with it. What tells a thing from its neighbours, as its colour or size, often comes last.
 * Only a text that is no name is so long that it gets cut.
 */
export const WHOLE_NAME = {
  display: '-webkit-box',
  overflow: 'hidden',
  overflowWrap: 'anywhere',
  unicodeBidi: 'plaintext',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 8,
  // Whole pixels, or the next row would cover the line between them.
  lineHeight: 'round(up, 1.2em, 1px)',
} as const;
