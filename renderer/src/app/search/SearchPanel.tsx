/*
 * Draws the hits of a search as a listbox and reports what the mouse does with them. The highlight
 * belongs to the caller: its key comes in as `active`, a mouse move over another row goes out
 * through `onPoint`, and a click goes out through `onPick`. No key presses are handled here, so
 * the owner of the search box has to move the highlight and to pick on Enter.
 */
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { useEffect, useRef, type CSSProperties, type ReactNode } from 'react';
import { SearchRegular } from '@fluentui/react-icons';
import { CARD, EmptyState, MARKED, ONE_LINE, WHOLE_NAME } from '#kit';

export interface PanelRow {
  /**
   * Must be unique across all groups, not just within one: it is compared with `active` and
   * becomes part of the row's element id, so a duplicate would highlight two rows at once.
   */
  key: string;
  label: string;
  sub?: string;
}

const useStyles = makeStyles({
  panel: {
    position: 'absolute',
    insetInline: 0,
    overflowY: 'auto',
    boxSizing: 'border-box',
    padding: tokens.spacingVerticalXS,
    ...CARD,
    color: tokens.colorNeutralForeground1,
    boxShadow: tokens.shadow16,
    textAlign: 'left',
  },
  heading: {
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM} ${tokens.spacingVerticalXXS}`,
    ...typographyStyles.caption1Strong,
    color: tokens.colorNeutralForeground3,
  },
  row: {
    padding: `${tokens.spacingVerticalSNudge} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusMedium,
    cursor: 'pointer',
  },
  marked: MARKED,
  label: {
    ...WHOLE_NAME,
    ...typographyStyles.body1,
  },
  sub: {
    ...ONE_LINE,
    ...typographyStyles.caption1,
    color: tokens.colorNeutralForeground3,
  },
  note: { padding: tokens.spacingHorizontalM, color: tokens.colorNeutralForeground3, overflowWrap: 'anywhere' },
});

/**
 * Generic over the row, so that a caller can hang its own data on each row and get it back, typed,
 * in `onPick`. The settings search carries its `found` that way.
 */
interface PanelProps<Row extends PanelRow> {
  id: string;
  label: string;
  /** Rows under their headings; a heading may be absent. */
  groups: readonly { heading?: string; rows: readonly Row[] }[];
  /** The key of the highlighted row. */
  active?: string;
  /** Shown instead of rows when there are none. */
  empty: string | false;
  /** Shown above the rows, where it is in sight however many they are. */
  note?: ReactNode;
  onPick: (row: Row) => void;
  /**
   * Called only while the pointer moves over a row that isn't highlighted yet. Without it, the
   * highlight doesn't follow the mouse.
   */
  onPoint?: (row: Row) => void;
  style?: CSSProperties;
}

/** The rows that hang below a search box. They never take the focus from it. */
export function SearchPanel<Row extends PanelRow>({
  id,
  label,
  groups,
  active,
  empty,
  note,
  onPick,
  onPoint,
  style,
}: PanelProps<Row>) {
  const styles = useStyles();
  const highlighted = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // `nearest` leaves the list still when the row is already in sight. With no highlighted row
    // the ref is null and nothing scrolls. New rows under an unchanged key don't scroll either.
    highlighted.current?.scrollIntoView({ block: 'nearest' });
  }, [active]);

  return (
    <div
      id={id}
      role="listbox"
      aria-label={label}
      // Browsers put what scrolls among the places that Tab goes to.
      tabIndex={-1}
      className={styles.panel}
      style={style}
      onMouseDown={(event) => event.preventDefault()}
    >
      {note && <div className={styles.note}>{note}</div>}
      {empty && groups.every(({ rows }) => rows.length === 0) && <EmptyState text={empty} icon={<SearchRegular />} />}
      {groups.map(({ heading, rows }, place) => (
        <div key={heading ?? place} role="group" aria-label={heading}>
          {heading && <div className={styles.heading}>{heading}</div>}
          {rows.map((row) => (
            <div
              key={row.key}
              id={`${id}-${row.key}`}
              ref={row.key === active ? highlighted : undefined}
              role="option"
              aria-selected={row.key === active}
              className={mergeClasses(styles.row, row.key === active && styles.marked)}
              onMouseMove={() => row.key !== active && onPoint?.(row)}
              onClick={() => onPick(row)}
            >
              <div className={styles.label}>{row.label}</div>
              {row.sub && <div className={styles.sub}>{row.sub}</div>}
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}
