/*
 * Draws the line with the search box, the bill's number and its date, and turns keys pressed in
 * the box into steps of the bill. The typed text lives in the bill's state, so the box shows what
 * the entry holds, and the list beneath it is worked out anew from that text, the items and the
 * draft. Enter, a pick and a camera scan each go to a method of the entry. The keyboard handlers
 * work as a pair: one sees a key before the box does and notes the rows, the other runs after the
 * box and compares them.
 */
import { useRef, useState, type KeyboardEvent, type Ref } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { useSettings } from '#data/settings/settingsStore';
import { DateBox, PickBox, focusOn, useToday, windowUpTo } from '#kit';
import { TAKES_NAME } from '#services/scanning';
import { CameraButton } from '#services/scanning/CameraButton';
import { KeyTip } from '#services/shortcuts/KeyTip';
import { mayTypeDate, typedDateOf } from '../draft';
import { newItemFrom } from '../itemEntry';
import { figureMeanings, matchedItems, qtyProblem, whyLeftOut, wordsOf } from '../lookups';
import { lastAddedRow } from '../rows';
import { focusLastQty } from './CartTable';
import { FaultLine } from './FaultLine';
import { useFaultMark, usePhoneFault } from './FaultNote';
import { itemOption, whichItem, type ItemOption } from './itemOptions';
import { useBillEntry, useBill } from './useBill';

/**
 * Stands where an item's key would be. An option with this key carries no item, so onPick tells it
 * apart by the key.
 */
const ADD_ITEM_BARCODE = '__add_item_barcode__';
/** Tells what Enter does. */
const ENTERED = '__entered__';
/**
 * Made once, outside the component, so that the box gets the same function at each drawing while
 * smart search is off. Enter still works then, because it doesn't depend on the list.
 */
const NO_LIST = (): ItemOption[] => [];

/**
 * Both groups wrap. A fault has a basis of 100%, which pushes it onto a line of its own within its
 * group instead of squeezing the box or the date.
 */
const useStyles = makeStyles({
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXXL}`,
  },
  search: { flex: '1 1 320px', maxWidth: '520px', minWidth: 0 },
  facts: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    marginInlineStart: 'auto',
    [windowUpTo(767)]: { flexGrow: 1, justifyContent: 'space-between' },
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalXXL}`,
  },
  fact: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  label: { color: tokens.colorNeutralForeground3 },
  date: { width: '140px' },
  value: { fontWeight: tokens.fontWeightSemibold, fontVariantNumeric: 'tabular-nums' },
  fault: { flexBasis: '100%', paddingInline: 0 },
  // Beneath the date, at the end of its line.
  dateFault: { justifyContent: 'flex-end' },
});

interface SearchBoxProps {
  searchRef: Ref<HTMLInputElement>;
}

/** The search box, with the bill's number and date. A payment has no search box. */
export function SearchRow({ searchRef }: SearchBoxProps) {
  const styles = useStyles();
  const entry = useBillEntry();
  const number = useBill(({ draft }) => draft.number);
  const searchFault = usePhoneFault('search');
  const dateFault = usePhoneFault('date');
  const hasRows = entry.kind.kind === 'doc';
  // With the tour "txn" the whole line is marked "txn-barcode" and the box gets undefined, which
  // leaves the attribute out. With another tour it is the other way round.
  const anchor = `${entry.tour}-barcode`;
  // The checkout's tour points at the box, the editor's at the whole line, since a payment has no box.
  const [lineAnchor, boxAnchor] = entry.tour === 'txn' ? [anchor, undefined] : [undefined, anchor];
  return (
    <div className={styles.row} data-tour={lineAnchor}>
      {hasRows && (
        <KeyTip actionId="sale.focusSearch" positioning="after">
          <div className={styles.search} data-tour={boxAnchor}>
            <SearchBox searchRef={searchRef} camera={<CameraButton onScan={entry.applyBarcode} />} />
          </div>
        </KeyTip>
      )}
      {searchFault && <FaultLine fault={searchFault} className={styles.fault} />}
      <div className={styles.facts}>
        <span className={styles.fact}>
          <span className={styles.label}>{entry.kind.numberLabel}</span>
          <span className={styles.value}>#{number}</span>
        </span>
        <BillDate />
        {dateFault && <FaultLine fault={dateFault} className={mergeClasses(styles.fault, styles.dateFault)} />}
      </div>
    </div>
  );
}

/**
 * Offers the items that match the text and passes on what is chosen. Without smart search the list
 * is empty, and a typed or scanned code goes through Enter alone.
 */
function SearchBox({ searchRef, camera }: SearchBoxProps & { camera: React.JSX.Element }) {
  const mayAddItems = usePermissions().can('items', 'add');
  const entry = useBillEntry();
  const text = useBill(({ search }) => search);
  const mark = useFaultMark('search');
  const isSmart = useSettings().txnEntry.smartBarcodeSearch;
  const options = useFromBooks(
    () =>
      (typed: string): ItemOption[] => {
        // Trimmed for the labels below. The lookups get the text as it was typed.
        const code = typed.trim();
        const items = matchedItems(typed, entry.kind);
        const found: ItemOption[] = items.map(itemOption);
        const leftOut = whyLeftOut(typed, entry.kind);
        // Read when the list is asked for, not when this function is made: the draft is no
        // dependency of it, and a figure can mean something else once the rows have changed.
        const { draft } = entry.getState();
        const figure = wordsOf(typed, draft);
        // The first of three that has something to say: what the figure means, what is wrong with
        // it as a quantity, or why an item was left out. An empty text from wordsOf counts as
        // nothing, hence || there.
        const told = figure || (qtyProblem(typed, draft) ?? leftOut?.title);
        const last = figureMeanings(typed, draft).at(-1);
        // When the last meaning of the figure is an item or a row, the notice also tells how to
        // count the next item instead: 3 gives "3* for the next item".
        const detail = last?.item || last?.row ? `${code}* for the next item` : undefined;
        if (told) found.unshift({ key: ENTERED, text: told, detail, isAction: true, isNotice: true });
        else found.unshift(...whichItem(typed, items));
        // Comes last, after the matches. With "abc" typed it reads + Add New Item: "abc", and with
        // an empty box it has no colon or quotes.
        return mayAddItems
          ? [...found, { key: ADD_ITEM_BARCODE, text: `+ Add New Item${code && `: "${code}"`}`, isAction: true }]
          : found;
      },
    [mayAddItems, entry],
    'items',
    'negativeStock',
  );

  /** Where Enter had led back from, until something else happens to the rows. */
  const left = useRef<{ box: EventTarget | null; rows: unknown }>(undefined);
  // Finds the field to the right of the one that the cursor came from, if that was in the party's
  // line. From the second of four fields it gives the third; after the last there is none. It also
  // gives none once the rows are another array than at the time of the focus, because Tab then
  // belongs to the new row.
  const nextAfterParty = (): HTMLElement | undefined => {
    const { box, rows } = left.current ?? {};
    if (!(box instanceof HTMLElement) || rows !== entry.getState().draft.rows) return undefined;
    const fields = box.closest(`[data-tour="${entry.tour}-party"]`)?.querySelectorAll<HTMLElement>('input, button');
    return fields && [...fields][[...fields].indexOf(box) + 1];
  };

  // The rows as they were when Tab was pressed. Any other key empties it, so goOnInRow does
  // nothing after those. The comparison is by identity and relies on a change of the rows making a
  // new array.
  const rowsBeforeTab = useRef<unknown>(undefined);
  // Runs in the capture phase, before the box handles the key. With an empty box, Tab goes on in
  // the party's line if the cursor came from there, and else to the last quantity; ArrowUp goes to
  // that quantity too.
  const pressFirst = (event: KeyboardEvent<HTMLElement>): void => {
    const { key, shiftKey, currentTarget } = event;
    const isTab = key === 'Tab' && !shiftKey;
    rowsBeforeTab.current = isTab ? entry.getState().draft.rows : undefined;
    // While a list is open, ArrowUp belongs to the list.
    const isUp = key === 'ArrowUp' && !currentTarget.querySelector('[aria-expanded=true]');
    const isToQty = !text && (isUp || (isTab && lastAddedRow(entry.getState().draft) !== undefined));
    // Asked for Tab alone. If the entry refuses a text, the key is swallowed below and no branch
    // moves the focus, so the cursor stays with the text.
    const isRefused = isTab && entry.refusesSearch();
    const next = isTab && !text ? nextAfterParty() : undefined;
    // Nothing special applies: the key goes on to the box, and goOnInRow sees it afterwards.
    if (!isToQty && !isRefused && !next) return;
    // Keeps the browser from moving the focus by itself. Stopping the event also keeps it from the
    // box and from goOnInRow, which would otherwise act on the same key.
    event.preventDefault();
    event.stopPropagation();
    if (next) focusOn(next);
    else if (isToQty) focusLastQty(entry.getState().draft);
  };

  /** Tab takes the text as Enter does, and goes on in the item's row. */
  const goOnInRow = (): void => {
    // By now the box has handled Tab. Other rows than before mean that the text has changed the
    // bill, so the cursor goes to the quantity. If they are the same, Tab keeps its usual way.
    if (rowsBeforeTab.current && rowsBeforeTab.current !== entry.getState().draft.rows)
      focusLastQty(entry.getState().draft);
  };

  const hint = isSmart ? 'Scan or enter barcode / item name to add' : 'Scan or enter barcode to add item';
  return (
    <div
      onKeyDownCapture={pressFirst}
      onKeyDown={goOnInRow}
      onFocus={({ relatedTarget }) => (left.current = { box: relatedTarget, rows: entry.getState().draft.rows })}
    >
      <PickBox
        {...mark}
        {...TAKES_NAME}
        inputRef={searchRef}
        placeholder={hint}
        aria-label={hint}
        value={text}
        contentAfter={camera}
        options={isSmart ? options : NO_LIST}
        onType={entry.setSearch}
        onEnter={() => {
          // The answer must be read after the call: an empty search means that the text was taken,
          // and a text that is still there means that it was not.
          entry.enterSearch();
          return entry.getState().search === '';
        }}
        onPick={({ key, item }) => {
          // An item goes straight into the bill. The add option opens a new item filled from the
          // text. What is left, such as the notice under ENTERED, does the same as Enter.
          if (item) entry.insertItem(item);
          else if (key === ADD_ITEM_BARCODE) entry.openNewItem(newItemFrom(text));
          else entry.enterSearch();
        }}
      />
    </div>
  );
}

function BillDate() {
  const styles = useStyles();
  const entry = useBillEntry();
  // Draws the date again at midnight, since a bill without a typed date is saved under the new day.
  const today = useToday();
  // This also follows the settings, because the bill calls its listeners when they change.
  const date = useBill(({ draft }) => typedDateOf(draft, entry.kind)) || today;
  // Asked through useBill although it needs nothing of the state, so that it is asked again
  // whenever the bill calls its listeners.
  const mayBackdate = useBill(() => mayTypeDate(entry.kind));
  // One text, so that it compares by value. If the id or the number changes, the date box is made
  // anew and forgets that it was cleared.
  const bill = useBill(({ draft }) => `${draft.id} ${draft.number}`);
  return (
    <span className={styles.fact}>
      <span className={styles.label}>Date</span>
      {/* Each bill has a box of its own, so that nothing typed for one gets into the next. */}
      {mayBackdate ? <BillDateBox key={bill} date={date} /> : <span className={styles.value}>{date}</span>}
    </span>
  );
}

/** A cleared box gives the bill no date of its own, so it is for today. That shows once the box is left. */
function BillDateBox({ date }: { date: string }) {
  const entry = useBillEntry();
  const mark = useFaultMark('date');
  // Clearing stores an empty date, for which BillDate passes today's. Without this flag the box
  // would fill with today at once, and nobody could empty it to type another date.
  const [isCleared, setCleared] = useState(false);
  return (
    <DateBox
      {...mark}
      aria-label="Date"
      className={useStyles().date}
      value={isCleared ? '' : date}
      onType={(text) => {
        // Blanks alone count as cleared, just as they are stored as an empty date.
        setCleared(!text.trim());
        entry.update({ date: text.trim() });
      }}
      onBlur={() => setCleared(false)}
    />
  );
}
