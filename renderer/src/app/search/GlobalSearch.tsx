/*
 * A search box with a list of results below it. The query, the user's rights and the state of the
 * history decide the hits, which are grouped for the panel and flattened again for the arrow keys.
 * The cursor stays in the input throughout, and the marked row is only announced through its id.
 * Picking a row navigates, empties the box and moves the focus to the page.
 */
import { Input, makeStyles } from '@fluentui/react-components';
import { useEffect, useId, useRef, useState, type KeyboardEvent } from 'react';
import { groupBy } from '#basics/parts';
import { isHistoryLoaded, useFromBooks, useHistory } from '#data/books';
import { ChromeIcons } from '#data/navigation/icons';
import { setNavIntent } from '#data/navigation/intent';
import type { NavKey } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { focusOn, isDialogOpen } from '#kit';
import { acceleratorFromEvent } from '#shared/shortcuts/accelerator';
import { getSuggestedPages, searchEverything, type SearchHit } from './searchEverything';
import { SearchPanel, type PanelRow } from './SearchPanel';
import { useSearchBox } from './useSearchBox';

const useStyles = makeStyles({
  root: { position: 'relative', minWidth: 0 },
  input: { width: '100%' },
});

type Row = PanelRow & { hit: SearchHit };

/**
 * Finds anything that the user may open. With `catchesCtrlF`, Ctrl+F puts the cursor here from anywhere in the window.
 */
export function GlobalSearch({
  onNavigate,
  catchesCtrlF = true,
}: {
  onNavigate: (key: NavKey, label: string) => void;
  catchesCtrlF?: boolean;
}) {
  const styles = useStyles();
  const panelId = useId();
  const input = useRef<HTMLInputElement>(null);
  const [query, setQuery] = useState('');
  const { open, setOpen, focusProps } = useSearchBox();
  // The row chosen by arrow key or pointer. Undefined means that none was chosen, and the first
  // row then counts as marked. Row keys are just places in the list of hits, so this must be
  // cleared when the query changes, or it would point at an unrelated hit.
  const [active, setActive] = useState<string>();
  const { canForNavKey } = usePermissions();
  const withHistory = useFromBooks(isHistoryLoaded, [], 'everything');

  useEffect(() => {
    if (!catchesCtrlF) return undefined;
    const watch = (event: globalThis.KeyboardEvent): void => {
      // Autofill in some browsers sends keydown events that have no key.
      if (!event.key || acceleratorFromEvent(event) !== 'CmdOrCtrl+F') return;
      // Comes before the check for a dialog, so the browser's own search stays shut there too,
      // although the box doesn't take the cursor.
      event.preventDefault();
      if (isDialogOpen()) return;
      focusOn(input.current);
      // With the old query selected, typing replaces it.
      input.current?.select();
    };
    window.addEventListener('keydown', watch);
    return () => window.removeEventListener('keydown', watch);
  }, [catchesCtrlF]);

  const groups = useFromBooks(
    () => {
      // While the panel is closed, changes in the books cost no search.
      if (!open) return [];
      const isBlank = !query.trim();
      const hits: SearchHit[] = isBlank
        ? getSuggestedPages(undefined, canForNavKey)
        : searchEverything(query, undefined, canForNavKey, withHistory);
      return inGroups(hits, isBlank ? 'Suggested Pages' : undefined);
    },
    [open, query, canForNavKey, withHistory],
    'everything',
  );
  // In the order of the groups, which can differ from that of the hits, so that the arrow keys run
  // straight down through the headings.
  const rows = groups.flatMap((group) => group.rows);
  /** The row that Enter takes. */
  const marked = active ?? rows[0]?.key;

  const pick = ({ hit }: Row): void => {
    // Set before navigating, so that it is in place when the page opens.
    if (hit.intent) setNavIntent(hit.intent);
    onNavigate(hit.navKey, hit.navLabel);
    setQuery('');
    setActive(undefined);
    setOpen(false);
    goToPage();
  };

  const onKeyDown = (event: KeyboardEvent): void => {
    if (!open) return;
    // Without rows this is -1; the arrow keys then mark nothing and Enter picks nothing.
    const place = rows.findIndex((row) => row.key === marked);
    // The first arrow key after typing stays on the best match.
    const step = active === undefined && query.trim() ? 0 : 1;
    // Stops at both ends: with 5 rows, going down from place 4 asks for 5 and gets 4. After
    // typing, the first press gives place 0 and the second gives 1; with a blank query the first
    // press already gives 1.
    const highlight = (next: number): void => {
      event.preventDefault();
      setActive(rows[Math.min(Math.max(next, 0), rows.length - 1)]?.key);
    };
    if (event.key === 'ArrowDown') highlight(place + step);
    else if (event.key === 'ArrowUp') highlight(place - step);
    else if (event.key === 'Enter') {
      // Opening a page may bring up a question, which this key mustn't answer.
      event.preventDefault();
      const row = rows[place];
      if (row) pick(row);
    } else if (event.key === 'Escape') {
      // Unlike picking a row, this keeps the query, and typing on opens the panel again.
      setOpen(false);
      goToPage();
    }
  };

  return (
    <div className={styles.root} data-tour="search">
      <Input
        input={{
          ref: input,
          role: 'combobox',
          'aria-label': 'Search anything',
          'aria-expanded': open,
          'aria-controls': panelId,
          'aria-autocomplete': 'list',
          'aria-activedescendant': open && marked ? `${panelId}-${marked}` : undefined,
        }}
        className={styles.input}
        contentBefore={<ChromeIcons.Search />}
        placeholder="Search Anything (Ctrl+F)"
        autoComplete="off"
        value={query}
        onChange={(_event, { value }) => {
          setQuery(value);
          setActive(undefined);
          setOpen(true);
        }}
        onKeyDown={onKeyDown}
        {...focusProps}
      />
      {open && (
        <SearchPanel
          id={panelId}
          label="Search results"
          groups={groups}
          active={marked}
          empty={withHistory && `No matches for “${query}”`}
          note={!withHistory && query.trim() && <HistoryNote />}
          onPick={pick}
          onPoint={(row) => setActive(row.key)}
          // Wider than the box in a narrow window, where names would be cut.
          style={{ insetBlockStart: 'calc(100% + 6px)', minWidth: '320px', maxHeight: 'min(420px, 60vh)', zIndex: 500 }}
        />
      )}
    </div>
  );
}

/**
 * Shown only while the history is incomplete, so whatever isn't a failure is reported as loading.
 */
function HistoryNote() {
  return useHistory().kind === 'failed'
    ? 'Your history could not be loaded, so no documents are found. Open Home to try again.'
    : 'Still loading your history. Documents will show in a moment.';
}

/** Takes the keyboard out of the box, and back into what the search covered. */
const goToPage = (): void => focusOn(document.querySelector('main'));

/** The hits by heading. The headings come in the order of their first hits. */
function inGroups(hits: readonly SearchHit[], onlyHeading?: string): { heading: string; rows: Row[] }[] {
  // Keys are given before grouping, so they are unique across all groups. Hits under headings A,
  // B, A become rows 0 and 2 under A and row 1 under B.
  const all = hits.map((hit, place): Row => ({ key: String(place), label: hit.label, sub: hit.sub, hit }));
  return [...groupBy(all, ({ hit }) => onlyHeading ?? hit.group)].map(([heading, rows]) => ({ heading, rows }));
}
