import type { ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { InfoTip, LINE, SETTING_ROW, passesFocusOn } from '#kit';
import { Caption, Panel, Stack } from '#kit/page/cards';

const useStyles = makeStyles({
  // All categories are as wide as this, whether their cards stand below each other or side by side.
  width: { maxWidth: '760px' },
  columns: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'flex-start',
    gap: tokens.spacingHorizontalM,
    '& > section': { flex: '1 1 300px' },
  },
  card: {
    gap: tokens.spacingVerticalXS,
    overflowWrap: 'normal',
  },
  head: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalSNudge, minHeight: '32px' },
  heading: {
    margin: 0,
    ...typographyStyles.subtitle2,
  },
  action: { marginInlineStart: 'auto' },
  line: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalS,
    paddingBlock: tokens.spacingVerticalXS,
  },
  // Without entries it would still take the card's gap.
  entries: { ':empty': { display: 'none' } },
  entry: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalS,
    minHeight: '32px',
    paddingBlock: tokens.spacingVerticalS,
    borderBottom: LINE,
    ':last-child': { borderBottomStyle: 'none' },
  },
  entryName: { flex: '1 1 120px', minWidth: 0, overflowWrap: 'anywhere' },
});

interface Children {
  children?: ReactNode;
}

/** The cards of a category, below each other. */
export function CardStack({ children }: Children) {
  return <Stack className={useStyles().width}>{children}</Stack>;
}

/** The cards of a category, side by side, or below each other where the window is too narrow. */
export function CardColumns({ children }: Children) {
  const styles = useStyles();
  return <div className={mergeClasses(styles.width, styles.columns)}>{children}</div>;
}

interface CardProps extends Children {
  title?: string;
  info?: string;
  /** A button at the end of the heading. */
  action?: ReactNode;
  /** Under the heading. */
  note?: ReactNode;
}

export function Card({ title, info, action, note, children }: CardProps) {
  const styles = useStyles();
  return (
    <Panel className={styles.card} aria-label={title}>
      {title && (
        <div {...SETTING_ROW} className={styles.head}>
          <h3 className={styles.heading}>{title}</h3>
          <InfoTip content={info} />
          {action && <div className={styles.action}>{action}</div>}
        </div>
      )}
      {note && <Caption>{note}</Caption>}
      {children}
    </Panel>
  );
}

/** A setting with its label and controls in one line. */
export function Line({ children }: Children) {
  return (
    <div {...SETTING_ROW} className={useStyles().line}>
      {children}
    </div>
  );
}

/** The rows of a list, with a line between each two. */
export function Entries({ children }: Children) {
  return <div className={useStyles().entries}>{children}</div>;
}

/** A row of a list: a name with details and buttons after it. */
export function Entry({ name, sub, children }: Children & { name: string; sub?: string }) {
  const styles = useStyles();
  return (
    <div {...SETTING_ROW} ref={passesFocusOn} role="group" aria-label={name} className={styles.entry}>
      <div className={styles.entryName}>
        <div>{name}</div>
        {sub && <Caption>{sub}</Caption>}
      </div>
      {children}
    </div>
  );
}
