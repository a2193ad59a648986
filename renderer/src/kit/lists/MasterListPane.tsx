import { useEffectEvent, useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react';
import {
  Button,
  Menu,
  MenuItemRadio,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import { FilterRegular } from '@fluentui/react-icons';
import type { Windowed } from '../grid/gridModel';
import { useScrollToTop } from '../grid/gridScroll';
import { goToFound, placeOf, useRows } from '../grid/rowFocus';
import { EmptyState, type FirstRecord } from '../controls/EmptyState';
import { SearchBox } from '../fields/SearchBox';
import { MultiFilter, type MultiFilterConfig } from './MultiFilter';
import { SortButton, type SortConfig } from './SortButton';
import { FIGURE_COLUMN, widestFigure } from '../theme/figures';
import { WHOLE_NAME } from '../theme/oneLine';
import { LINE } from '../theme/card';

/** One row of a master list. */
export interface MasterListItem {
  id: string | number;
  name: string;
  /** An amount or a count at the end of the row; 0 shows. */
  right?: string | number | null;
  rightColor?: string;
  nameColor?: string;
  /** Colour of the selection bar; the brand colour when absent. */
  barColor?: string;
  selected?: boolean;
  onClick: () => void;
}

interface MasterListPaneProps<Filter extends string> {
  search: string;
  onSearchChange: (text: string) => void;
  searchPlaceholder?: string;
  leftSort?: SortConfig;
  rightSort?: SortConfig;
  /** A filter by several choices, beside the left sort. */
  multiFilter?: MultiFilterConfig<Filter>;
  /** A filter by one choice, in the middle. */
  filterOptions?: readonly { value: string; label: string }[];
  filterValue?: string;
  onFilterChange?: (value: string) => void;
  /** An array, or `shownAs` of `useListRows`. */
  items: Windowed<MasterListItem>;
  /**
   * Brings the row of this id into view, once for each new object: a navigation intent, or a record that was just
   * added. The page clears a search or filter that would hide it.
   */
  reveal?: Pick<MasterListItem, 'id'>;
  emptyText?: string;
  /** Adds the first record. It shows while there is none, and the list isn't searched. */
  first?: FirstRecord | undefined;
  /** "amount" sets the right value as bold text, "pill" as a count in a pill. */
  variant?: 'amount' | 'pill';
  /** Space under the last row, so that a floating button never covers it. */
  listBottomSpace?: number;
  rowInset?: number;
  /** For phones, where pressing a row opens its detail over the list: no row stays marked. */
  noSelectedState?: boolean;
}

const ROW_HEIGHT = 40;

const useStyles = makeStyles({
  pane: { display: 'flex', flexDirection: 'column', flex: '1 1 0', minHeight: 0 },
  search: { padding: tokens.spacingHorizontalS, flexShrink: 0 },
  searchBox: { width: '100%', minWidth: 0 },
  sortBar: {
    display: 'grid',
    gridTemplateColumns: 'minmax(0, 1fr) auto minmax(0, 1fr)',
    alignItems: 'center',
    flexShrink: 0,
    minHeight: '32px',
    padding: `0 ${tokens.spacingHorizontalS}`,
    borderTop: LINE,
    borderBottom: LINE,
  },
  start: { justifySelf: 'start', minWidth: 0, display: 'flex' },
  end: { justifySelf: 'end', minWidth: 0, display: 'flex' },
  rows: { position: 'relative', flex: '1 1 0', minHeight: 0, overflowY: 'auto' },
  row: {
    position: 'absolute',
    top: 0,
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: tokens.spacingHorizontalS,
    minHeight: `${ROW_HEIGHT}px`,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    border: 'none',
    backgroundColor: 'transparent',
    color: tokens.colorNeutralForeground1,
    fontFamily: 'inherit',
    fontSize: tokens.fontSizeBase300,
    textAlign: 'left',
    cursor: 'pointer',
    ':focus-visible': { outline: `2px solid ${tokens.colorStrokeFocus2}`, outlineOffset: '-2px' },
  },
  divided: { borderBottom: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke3}` },
  marking: { ':hover': { backgroundColor: tokens.colorSubtleBackgroundHover } },
  pressing: { ':active': { backgroundColor: tokens.colorSubtleBackgroundPressed } },
  selected: { backgroundColor: tokens.colorSubtleBackgroundSelected, color: tokens.colorBrandForeground1 },
  bar: {
    position: 'absolute',
    insetInlineStart: 0,
    top: '50%',
    width: '3px',
    height: '22px',
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: tokens.colorBrandForeground1,
    transform: 'translateY(-50%) scaleY(0)',
    transition: 'transform 0.15s',
    '@media (prefers-reduced-motion: reduce)': { transition: 'none' },
  },
  barShown: { transform: 'translateY(-50%) scaleY(1)' },
  name: {
    ...WHOLE_NAME,
    // A long name that has less room than this beside a long amount stands above it.
    flex: '1 1 170px',
    maxWidth: 'max-content',
    marginInlineEnd: 'auto',
    fontWeight: tokens.fontWeightSemibold,
  },
  amount: {
    marginInlineStart: 'auto',
    whiteSpace: 'nowrap',
    fontWeight: tokens.fontWeightSemibold,
    color: tokens.colorNeutralForeground1,
    fontVariantNumeric: 'tabular-nums',
    // Where the amounts stand at the left, units come under units only if all take as much room as the widest.
    ':dir(rtl)::after': { content: 'attr(data-widest)', display: 'block', height: 0, visibility: 'hidden' },
  },
  pill: {
    flexShrink: 0,
    padding: `0 ${tokens.spacingHorizontalS}`,
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: tokens.colorNeutralBackground3,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    whiteSpace: 'nowrap',
  },
  // The selected row has the pill's own grey.
  selectedPill: { backgroundColor: tokens.colorNeutralBackground1 },
});

/** A list to search, sort and choose from, beside a detail. It draws only the rows in view. */
export function MasterListPane<Filter extends string>({
  search,
  onSearchChange,
  searchPlaceholder = 'Search…',
  leftSort,
  rightSort,
  multiFilter,
  filterOptions,
  filterValue,
  onFilterChange,
  items,
  reveal,
  emptyText = 'Nothing here yet',
  first,
  variant = 'amount',
  listBottomSpace = 0,
  rowInset = 0,
  noSelectedState = false,
}: MasterListPaneProps<Filter>) {
  const styles = useStyles();
  const scroller = useRef<HTMLDivElement>(null);
  useScrollToTop(scroller, search);
  const { virtualizer, active, setActive, step } = useRows(scroller, items.length, ROW_HEIGHT);

  // Of all amounts that were in view so far, so that the column stays where it is while the list scrolls.
  const [widest, setWidest] = useState('');
  const inView = virtualizer.getVirtualItems();
  const widestNow = widestFigure([widest, ...inView.map(({ index }) => String(items.at(index)?.right ?? ''))]);
  if (widestNow !== widest) setWidest(widestNow);

  const bringIntoView = useEffectEvent((id: MasterListItem['id']) => {
    const index = indexOfItem(items, id);
    if (index === undefined) return;
    setActive(index);
    virtualizer.scrollToIndex(index, { align: 'center' });
  });
  useLayoutEffect(() => reveal && bringIntoView(reveal.id), [reveal]);

  const keyDown = (event: KeyboardEvent<HTMLElement>): void => {
    const { target, key, altKey, ctrlKey, metaKey } = event;
    if (altKey || ctrlKey || metaKey || !(target instanceof HTMLElement)) return;
    if (step(key, placeOf(target))) event.preventDefault();
  };

  return (
    <div className={styles.pane} data-tour="list-pane">
      <div className={styles.search} data-tour="list-search">
        <SearchBox
          className={styles.searchBox}
          label={searchPlaceholder}
          value={search}
          onType={onSearchChange}
          onKeyDown={goToFound}
        />
      </div>
      {(leftSort || rightSort || multiFilter || filterOptions) && (
        <div
          className={styles.sortBar}
          style={{ paddingInline: `calc(${tokens.spacingHorizontalS} + ${rowInset}px)` }}
          data-tour="list-sort"
        >
          <span className={styles.start}>
            <SortButton config={leftSort} />
            {multiFilter && <MultiFilter {...multiFilter} />}
          </span>
          {filterOptions ? (
            <Menu
              checkedValues={{ filter: filterValue === undefined ? [] : [filterValue] }}
              onCheckedValueChange={(_, { checkedItems: [value] }) => value !== undefined && onFilterChange?.(value)}
            >
              <MenuTrigger disableButtonEnhancement>
                <Button appearance="subtle" size="small" icon={<FilterRegular />} aria-label="Filter" />
              </MenuTrigger>
              <MenuPopover>
                <MenuList>
                  {filterOptions.map(({ value, label }) => (
                    <MenuItemRadio key={value} name="filter" value={value}>
                      {label}
                    </MenuItemRadio>
                  ))}
                </MenuList>
              </MenuPopover>
            </Menu>
          ) : (
            <span />
          )}
          <span className={styles.end}>
            <SortButton config={rightSort} />
          </span>
        </div>
      )}
      <div ref={scroller} className={styles.rows} data-tour="list-items">
        {items.length === 0 ? (
          <EmptyState text={emptyText} search={search} first={first} />
        ) : (
          <div
            style={{ position: 'relative', height: virtualizer.getTotalSize() + listBottomSpace }}
            onKeyDown={keyDown}
          >
            {inView.map(({ index, start }) => {
              const item = items.at(index);
              return (
                item && (
                  <ListRow
                    key={item.id}
                    item={item}
                    index={index}
                    measure={virtualizer.measureElement}
                    tabbable={index === active}
                    onFocused={setActive}
                    variant={variant}
                    widest={widest}
                    marks={!noSelectedState}
                    divided={index < items.length - 1}
                    style={{ transform: `translateY(${start}px)`, insetInline: rowInset }}
                  />
                )
              );
            })}
          </div>
        )}
      </div>
    </div>
  );
}

function indexOfItem(items: Windowed<MasterListItem>, id: MasterListItem['id']): number | undefined {
  for (let index = 0; index < items.length; index++) if (items.at(index)?.id === id) return index;
  return undefined;
}

interface ListRowProps {
  item: MasterListItem;
  index: number;
  measure: (row: HTMLElement | null) => void;
  tabbable: boolean;
  onFocused: (index: number) => void;
  variant: 'amount' | 'pill';
  /** The widest amount of the list. */
  widest: string;
  marks: boolean;
  divided: boolean;
  style: { transform: string; insetInline: number };
}

function ListRow({ item, index, measure, tabbable, onFocused, variant, widest, marks, divided, style }: ListRowProps) {
  const styles = useStyles();
  const { name, right, rightColor, nameColor, barColor, selected = false, onClick } = item;
  const marked = marks && selected;
  return (
    <button
      // Anew at each drawing, as the row may have another place.
      ref={(element) => measure(element)}
      type="button"
      className={mergeClasses(
        styles.row,
        divided && styles.divided,
        marks ? styles.marking : styles.pressing,
        marked && styles.selected,
      )}
      style={{ ...style, width: `calc(100% - ${2 * style.insetInline}px)` }}
      aria-current={marked || undefined}
      data-index={index}
      tabIndex={tabbable ? 0 : -1}
      onFocus={() => onFocused(index)}
      onClick={onClick}
    >
      {marks && (
        <span className={mergeClasses(styles.bar, selected && styles.barShown)} style={{ backgroundColor: barColor }} />
      )}
      <span className={styles.name} style={{ color: nameColor }}>
        {name}
      </span>
      {right !== null && right !== undefined && (
        <span
          className={variant === 'pill' ? mergeClasses(styles.pill, marked && styles.selectedPill) : styles.amount}
          data-widest={widest}
          style={variant === 'pill' ? undefined : { ...FIGURE_COLUMN, color: rightColor }}
        >
          {right}
        </span>
      )}
    </button>
  );
}
