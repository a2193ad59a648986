/*
 * Lays out a page's main cards with a second group beside or below them, and offers a card that
 * lists short notes. Only the "desktop" layout puts the side in a column of its own. The elements
 * stay the same in both arrangements and just their classes change, so cards keep their state when
 * the window is resized across the limit.
 */
import type { ComponentProps, ReactElement, ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { CheckmarkRegular } from '@fluentui/react-icons';
import { TONES } from '../theme/tones';
import { useResponsiveLayout } from '../window/layout';
import { CARDS_PAGE, Panel, Title } from './cards';

/**
 * `alignItems: 'start'` is what lets `beside` stick: stretched to the height of the row, the side
 * would have no room to move in. `below` fits as many columns of 220px as it can: at the full
 * 860px that is three, as four need 880px even before the gaps.
 */
const useStyles = makeStyles({
  column: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: tokens.spacingVerticalM, alignItems: 'start' },
  narrow: { maxWidth: '860px' },
  twoColumns: { gridTemplateColumns: 'minmax(0, 1fr) 300px', ...CARDS_PAGE },
  beside: { position: 'sticky', top: 0 },
  below: { gridTemplateColumns: 'repeat(auto-fit, minmax(220px, 1fr))', alignItems: 'stretch' },
  lines: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalS,
    margin: 0,
    padding: 0,
    listStyleType: 'none',
  },
  line: { display: 'flex', gap: tokens.spacingHorizontalS },
  icon: {
    display: 'inline-flex',
    flexShrink: 0,
    paddingTop: tokens.spacingVerticalXXS,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase400,
  },
});

const TICK = <CheckmarkRegular color={TONES.green} />;

/** Cards with a side column that stays in view, or with its cards below where the window is too narrow for two. */
export function MainWithSide({ side, children, ...rest }: ComponentProps<'div'> & { side: ReactNode }) {
  const styles = useStyles();
  const isWide = useResponsiveLayout().layout === 'desktop';
  // A wide window without a side gets neither class: one column, without the 860px limit. Later
  // classes win in `mergeClasses`, so `column` has to come first.
  return (
    <div {...rest} className={mergeClasses(styles.column, isWide ? !!side && styles.twoColumns : styles.narrow)}>
      <div className={styles.column}>{children}</div>
      {side && <aside className={mergeClasses(styles.column, isWide ? styles.beside : styles.below)}>{side}</aside>}
    </div>
  );
}

interface LinesCardProps {
  title: string;
  /**
   * The lines must differ from each other, as each text is its own React key.
   */
  lines: readonly string[];
  /** Before each line; a green tick when absent. */
  icon?: ReactElement;
}

/** A card of short notes. */
export function LinesCard({ title, lines, icon = TICK }: LinesCardProps) {
  const styles = useStyles();
  return (
    <Panel>
      <Title>{title}</Title>
      <ul className={styles.lines}>
        {lines.map((line) => (
          <li key={line} className={styles.line}>
            <span className={styles.icon}>{icon}</span>
            {line}
          </li>
        ))}
      </ul>
    </Panel>
  );
}
