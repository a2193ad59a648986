import type { ReactNode } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { InfoTip, SETTING_ROW } from '#kit';
import { Caption, Panel, Stack } from '#kit/page/cards';

const LINE = `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`;

const useStyles = makeStyles({
  narrow: { maxWidth: '760px' },
  columns: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'flex-start',
    gap: `${tokens.spacingVerticalXXL} ${tokens.spacingHorizontalXXXL}`,
    maxWidth: '1040px',
  },
  // Denser than the kit's cards, as most of them hold a few short rows.
  card: {
    display: 'block',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    borderRadius: tokens.borderRadiusXLarge,
    overflowWrap: 'normal',
  },
  cardTitle: {
    margin: `0 0 ${tokens.spacingVerticalXS}`,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    lineHeight: tokens.lineHeightBase200,
    fontWeight: tokens.fontWeightSemibold,
    letterSpacing: '0.04em',
    textTransform: 'uppercase',
  },
  column: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingHorizontalSNudge,
    flex: '1 1 300px',
    minWidth: 0,
  },
  head: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalSNudge,
    minHeight: '32px',
    paddingBottom: tokens.spacingVerticalSNudge,
    borderBottom: LINE,
  },
  heading: {
    margin: 0,
    fontSize: tokens.fontSizeBase400,
    lineHeight: tokens.lineHeightBase400,
    fontWeight: tokens.fontWeightSemibold,
  },
  action: { marginInlineStart: 'auto' },
  line: {
    display: 'flex',
    alignItems: 'center',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
  },
  entry: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    minHeight: '32px',
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    borderBottom: LINE,
  },
  entryName: { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
});

interface Children {
  children?: ReactNode;
}

/** Cards below each other, narrow enough that their lines are easy to read. */
export function CardStack({ children }: Children) {
  return <Stack className={useStyles().narrow}>{children}</Stack>;
}

export function Card({ title, children }: Children & { title?: string }) {
  const styles = useStyles();
  return (
    <Panel className={styles.card} aria-label={title}>
      {title && <h3 className={styles.cardTitle}>{title}</h3>}
      {children}
    </Panel>
  );
}

/** Columns that choose their own widths, side by side or, where the window is too narrow, below each other. */
export function SettingColumns({ children }: Children) {
  return <div className={useStyles().columns}>{children}</div>;
}

interface HeadingProps {
  title: string;
  info?: string;
  /** A button at the end of the heading. */
  action?: ReactNode;
}

export function Column({ children, ...heading }: Children & HeadingProps) {
  return (
    <section className={useStyles().column} aria-label={heading.title}>
      <Heading {...heading} />
      {children}
    </section>
  );
}

export function Heading({ title, info, action }: HeadingProps) {
  const styles = useStyles();
  return (
    <div {...SETTING_ROW} className={styles.head}>
      <h3 className={styles.heading}>{title}</h3>
      <InfoTip content={info} />
      {action && <div className={styles.action}>{action}</div>}
    </div>
  );
}

interface LineProps extends Children {
  /** The name under which the settings search finds this row, if the row's text doesn't begin with it. */
  foundAs?: string;
}

/** A setting with its label and controls in one line, aligned with the check boxes around it. */
export function Line({ foundAs, children }: LineProps) {
  return (
    <div {...SETTING_ROW} data-found-as={foundAs} className={useStyles().line}>
      {children}
    </div>
  );
}

/** A row of a list: a name with details and buttons after it. */
export function Entry({ name, sub, children }: Children & { name: string; sub?: string }) {
  const styles = useStyles();
  return (
    <div {...SETTING_ROW} role="group" aria-label={name} className={styles.entry}>
      <div className={styles.entryName}>
        <div>{name}</div>
        {sub && <Caption>{sub}</Caption>}
      </div>
      {children}
    </div>
  );
}
