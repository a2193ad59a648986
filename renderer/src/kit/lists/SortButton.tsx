/*
 * Draws a button that tells by its colour and an arrow whether, and which way, a list is sorted by
 * one field. It keeps no state: label, flag and direction come in through the config, and a click
 * only calls the config's `onClick`. The arrow turns once the owner of the sort order passes a new
 * config, as `useListSort` does after each change.
 */
import type { ReactNode } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { ChevronDownRegular, ChevronUpRegular } from '@fluentui/react-icons';
import { ONE_LINE } from '../theme/oneLine';

/** One field that a list can be sorted by. */
export interface SortConfig {
  label: ReactNode;
  active: boolean;
  /**
   * Seen only while `active` is true, as no arrow is drawn otherwise. `useListSort` fills it in
   * regardless: sorted descending by "name", the button of another field gets `active: false` with
   * `dir: 'desc'`.
   */
  dir: 'asc' | 'desc';
  onClick: () => void;
}

const useStyles = makeStyles({
  button: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalXXS,
    minWidth: 0,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalXS}`,
    border: 'none',
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1Strong,
    cursor: 'pointer',
    ':hover': { color: tokens.colorNeutralForeground2Hover },
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}` },
  },
  active: { color: tokens.colorBrandForeground1, ':hover': { color: tokens.colorBrandForeground1 } },
  label: ONE_LINE,
  arrow: { flexShrink: 0 },
});

/** Sorts a master list by one field. Without a config, an empty element keeps the toolbar's columns in place. */
export function SortButton({ config }: { config?: SortConfig }) {
  const styles = useStyles();
  // Has to stay below the hook, since React needs the same hooks to run whether or not there is a
  // config.
  if (!config) return <span />;
  const { label, active, dir, onClick } = config;
  const Arrow = dir === 'desc' ? ChevronDownRegular : ChevronUpRegular;
  return (
    <button
      type="button"
      className={mergeClasses(styles.button, active && styles.active)}
      aria-pressed={active}
      onClick={onClick}
    >
      <span className={styles.label}>{label}</span>
      {active && <Arrow className={styles.arrow} aria-label={dir === 'desc' ? 'descending' : 'ascending'} />}
    </button>
  );
}
