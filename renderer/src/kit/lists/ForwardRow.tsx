/*
 * Draws a button as wide as its list, with the label at the start and a chevron at the far end,
 * and passes each press to `onClick`.
 */
import { Button, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { Chevron } from '../controls/chevrons';
import { LINE } from '../theme/card';

/**
 * `space-between` pushes label and chevron apart. Only the bottom border is left, so that stacked
 * rows have one line between them.
 */
const useStyles = makeStyles({
  row: {
    justifyContent: 'space-between',
    boxSizing: 'border-box',
    width: '100%',
    minHeight: '44px',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalXL}`,
    borderRadius: 0,
    borderTopStyle: 'none',
    borderLeftStyle: 'none',
    borderRightStyle: 'none',
    borderBottom: LINE,
    ...typographyStyles.body1,
    textAlign: 'start',
  },
});

/** A row of a phone's list that opens a page over the list. */
export function ForwardRow({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <Button appearance="subtle" className={useStyles().row} icon={<Chevron />} iconPosition="after" onClick={onClick}>
      {label}
    </Button>
  );
}
