import { tokens } from '@fluentui/react-components';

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

/** The same for two lines. What tells a thing from its neighbours, as its colour or size, often comes last in its name. */
export const TWO_LINES = {
  display: '-webkit-box',
  overflow: 'hidden',
  overflowWrap: 'anywhere',
  unicodeBidi: 'plaintext',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 2,
  lineHeight: 1.2,
} as const;

/** A name in a list whose rows grow with it. Only a text that was never a name is cut. */
export const LISTED_NAME = { ...TWO_LINES, WebkitLineClamp: 6, marginBlock: tokens.spacingVerticalXS } as const;
