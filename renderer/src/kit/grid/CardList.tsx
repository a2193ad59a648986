/*
 * Draws a list of rows as cards of differing heights, of which only those near the visible part
 * exist in the page. The columns are split for the whole list into a title, an amount and
 * remaining fields, and a card then leaves out the fields that are blank in its row. A virtualizer
 * places the cards by an estimated height and corrects this once a card is measured. Presses
 * bubble up to the card's outer element, so the tick box and the row menu have to stop theirs on
 * the way.
 */
import { useId } from 'react';
import { Checkbox, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useVirtualizer } from '@tanstack/react-virtual';
import type { GridColumn, GridRow } from './gridModel';
import { SCROLLS_CLEAR, useGridScroll, useScrollToTop } from './gridScroll';
import { withToggled, type GridSelection } from './gridSelection';
import type { GridTableProps } from './GridTable';
import { RowMenu } from './RowMenu';
import { WarningSign } from './WarningSign';
import { BARE_BUTTON } from '../theme/bareButton';
import { ONE_LINE, WHOLE_NAME } from '../theme/oneLine';
import { CARD, LINE } from '../theme/card';

interface CardListProps extends GridTableProps {
  /**
   * Pixels added below the last card, as part of the list's total height; 0 adds nothing.
   */
  bottomSpace: number;
}

/**
 * The gap between two cards is padding inside `place`, not a margin. The virtualizer measures that
 * element, and a margin would be missing from its height, so the next card would start too early.
 */
const useStyles = makeStyles({
  list: SCROLLS_CLEAR,
  place: { position: 'absolute', insetInline: 0, top: 0, paddingBottom: tokens.spacingVerticalS },
  card: {
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    ...CARD,
  },
  pressable: { cursor: 'pointer' },
  opener: {
    display: 'flex',
    flex: '1 1 0',
    minWidth: 0,
    padding: 0,
    ...BARE_BUTTON,
    textAlign: 'left',
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}` },
  },
  head: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, minHeight: '32px' },
  title: { ...WHOLE_NAME, flex: '1 1 0', minWidth: 0, fontWeight: tokens.fontWeightSemibold },
  amount: { fontWeight: tokens.fontWeightSemibold, whiteSpace: 'nowrap' },
  strike: { textDecorationLine: 'line-through' },
  fields: {
    display: 'grid',
    // A long value is cut, instead of pushing all values out of the card.
    gridTemplateColumns: 'minmax(0, 1fr)',
    gap: tokens.spacingVerticalXS,
    marginTop: tokens.spacingVerticalXS,
    paddingTop: tokens.spacingVerticalS,
    borderTop: LINE,
    fontSize: tokens.fontSizeBase200,
  },
  field: { display: 'flex', justifyContent: 'space-between', gap: tokens.spacingHorizontalM },
  label: { flexShrink: 0, color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  line: { minWidth: 0, ...ONE_LINE },
  value: { textAlign: 'right' },
  bold: { fontWeight: tokens.fontWeightSemibold },
});

/**
 * Null, undefined and text of nothing but spaces count as blank. The number 0 becomes "0" and
 * counts as filled, so a zero amount still shows.
 */
const filled = (value: string | number | null | undefined): boolean => String(value ?? '').trim() !== '';

/** A phone's form of the grid: a card for each row, its first column as the title and its last amount beside it. */
export function CardList({ name, columns, rows, onRowClick, selection, bottomSpace }: CardListProps) {
  const styles = useStyles();
  // The first number grows with the list up to three cards: 2 rows give 180, and 3 rows or 300
  // give 270.
  const { scroller, scrollerProps } = useGridScroll(Math.min(rows.length, 3) * 90, false);
  useScrollToTop(scroller, rows.search);
  // `initialRect` stands in until the scroller has been measured. With 800 pixels and 130 for a
  // card, the first drawing holds 7 cards and the 4 of `overscan`, instead of none.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // Counts only until a card is drawn and `measureElement` reports its real height. Cards
    // differ, because blank fields are left out and long titles may wrap.
    estimateSize: () => 130,
    overscan: 4,
    paddingEnd: bottomSpace,
    initialRect: { width: 0, height: 800 },
    useFlushSync: false,
  });
  const [title, ...others] = columns;
  // Of several right-aligned columns the last one wins. With name, total (right) and due (right),
  // due stands beside the title and total stays among the fields. Without a right-aligned column
  // this is undefined, and the fields keep everything but the title.
  const amount = others.findLast(({ align }) => align === 'right');
  const fields = others.filter((column) => column !== amount);

  return (
    <div {...scrollerProps}>
      <div role="list" aria-label={name} className={styles.list} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, key, start }) => {
          // The virtualizer's key is the index, so the outer element is used again when another
          // row comes to that place. The inner key is the row's id, which makes a new `Card` then;
          // otherwise a menu left open would pass to the other row.
          const row = rows.at(index);
          return (
            row && (
              <div
                key={key}
                ref={virtualizer.measureElement}
                data-index={index}
                className={styles.place}
                style={{ transform: `translateY(${start}px)` }}
              >
                <Card
                  key={row.id}
                  row={row}
                  place={index + 1}
                  count={rows.length}
                  title={title}
                  amount={amount}
                  fields={fields}
                  onRowClick={onRowClick}
                  selection={selection}
                />
              </div>
            )
          );
        })}
      </div>
    </div>
  );
}

interface CardProps {
  row: GridRow;
  /** Only the cards in view are drawn, so each says which one it is. */
  place: number;
  /**
   * Length of the whole list, not of the cards drawn: the third of 200 is announced as 3 of 200.
   */
  count: number;
  title: GridColumn | undefined;
  amount: GridColumn | undefined;
  /**
   * The same columns for every card, including those that are blank in this row; `Card` filters
   * them.
   */
  fields: readonly GridColumn[];
  onRowClick: ((row: GridRow) => void) | undefined;
  selection: GridSelection | undefined;
}

/**
 * With `onRowClick` the title becomes a button, which gives the keyboard a way to open the record.
 * The button has no handler of its own: its click bubbles to the card, and a second handler there
 * would open the record twice.
 */
function Card({ row, place, count, title, amount, fields, onRowClick, selection }: CardProps) {
  const styles = useStyles();
  const { id, cells, colors, warnings, boldKeys, strike, opacity, menuItems } = row;
  // A blank field goes with its label, and if none is left, the block with its dividing line goes
  // too.
  const shown = fields.filter(({ key }) => filled(cells[key]));
  const struck = strike && styles.strike;
  const titleId = useId();
  // An empty title shows a dash, so that the button has something to press and the list item,
  // which takes its name from this element, is not nameless.
  const name = title && (
    <span id={titleId} className={mergeClasses(styles.title, struck)} style={{ color: colors?.[title.key] }}>
      {cells[title.key] || '—'}
    </span>
  );
  return (
    <div
      className={mergeClasses(styles.card, onRowClick && styles.pressable)}
      style={{ opacity }}
      role="listitem"
      aria-labelledby={titleId}
      aria-posinset={place}
      aria-setsize={count}
      onClick={onRowClick && (() => onRowClick(row))}
    >
      <div className={styles.head}>
        {selection && (
          <span role="presentation" onClick={(event) => event.stopPropagation()}>
            <Checkbox
              aria-label="Select row"
              checked={selection.ids.has(id)}
              onChange={() => selection.change(withToggled(selection.ids, id))}
            />
          </span>
        )}
        {onRowClick ? (
          // The click goes on to the card, which opens the record wherever it is pressed.
          <button type="button" className={styles.opener}>
            {name}
          </button>
        ) : (
          name
        )}
        {amount && filled(cells[amount.key]) && (
          <>
            {/* Without it, the Rs 0 that is open on a paid bill reads like its total. */}
            <span className={styles.label}>{amount.label}</span>
            <span className={mergeClasses(styles.amount, struck)} style={{ color: colors?.[amount.key] }}>
              {cells[amount.key]}
            </span>
          </>
        )}
        {menuItems && menuItems.length > 0 && <RowMenu items={menuItems} />}
      </div>
      {shown.length > 0 && (
        <div className={styles.fields}>
          {shown.map(({ key, label }) => (
            <div key={key} className={styles.field}>
              <span className={styles.label}>{label}</span>
              <span
                className={mergeClasses(styles.line, styles.value, boldKeys?.includes(key) && styles.bold)}
                style={{ color: colors?.[key] }}
              >
                {warnings?.[key] && <WarningSign text={warnings[key]} />}
                {cells[key]}
              </span>
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
