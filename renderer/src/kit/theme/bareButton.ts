/** A button that looks like what stands in it: the name on a card or tab, or a whole line of a list. */
export const BARE_BUTTON = {
  border: 'none',
  backgroundColor: 'transparent',
  color: 'inherit',
  font: 'inherit',
  cursor: 'pointer',
} as const;
