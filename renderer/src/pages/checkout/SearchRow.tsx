/*
 * Lays out the search box beside the sale's number and date. The typed text lives in the
 * checkout's state and not in the box, so the checkout can read or clear it. A setting chooses
 * between a plain box, where Enter hands the text to the checkout, and one that also lists
 * matching items. Scans by camera skip the text and go straight to applyBarcode.
 */
import { useCallback, type KeyboardEvent, type Ref } from 'react';
import { Input, makeStyles, tokens } from '@fluentui/react-components';
import { DatePicker } from '@fluentui/react-datepicker-compat';
import { todayStr, useBooks } from '#data/books';
import { useSettings } from '#data/settings/settingsStore';
import { matchedItems } from '#forms/bill';
import { itemOption, type ItemOption } from '#forms/bill/itemOptions';
import { formatDateValue, parseDateStr, PickBox } from '#kit';
import { CameraButton } from '#services/scanning/CameraButton';
import { ADD_ITEM_BARCODE } from './core';
import { useCheckout, useSale } from './useSale';

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: '8px 24px' },
  search: { flex: '1 1 320px', maxWidth: '520px', minWidth: 0 },
  facts: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px 24px' },
  fact: { display: 'flex', alignItems: 'center', gap: '8px' },
  label: { color: tokens.colorNeutralForeground3 },
  date: { width: '140px' },
  value: { fontWeight: tokens.fontWeightSemibold, fontVariantNumeric: 'tabular-nums' },
});

/**
 * SearchRow takes these and passes them on to SearchBox unchanged, adding only the camera button.
 */
interface SearchBoxProps {
  searchRef: Ref<HTMLInputElement>;
  mayAddItems: boolean;
  /** The cashier goes up from the empty search box, to what was scanned last. */
  onLeaveUpwards: () => void;
}

/** Where items come into the sale, with the sale's number and date. */
export function SearchRow({ searchRef, mayAddItems, onLeaveUpwards }: SearchBoxProps) {
  const styles = useStyles();
  const checkout = useCheckout();
  const number = useSale(({ draft }) => draft.number);
  return (
    <div className={styles.row}>
      <div className={styles.search} data-tour="pos-barcode">
        <SearchBox
          searchRef={searchRef}
          mayAddItems={mayAddItems}
          onLeaveUpwards={onLeaveUpwards}
          camera={<CameraButton onScan={checkout.applyBarcode} />}
        />
      </div>
      <div className={styles.facts}>
        <span className={styles.fact}>
          <span className={styles.label}>Invoice No</span>
          <span className={styles.value}>#{number}</span>
        </span>
        <SaleDate />
      </div>
    </div>
  );
}

function SearchBox({ searchRef, mayAddItems, onLeaveUpwards, camera }: SearchBoxProps & { camera: React.JSX.Element }) {
  const checkout = useCheckout();
  const text = useSale(({ search }) => search);
  const { txnEntry, toggles } = useSettings();
  // Used only as a dependency of `options` below, as is `version`. matchedItems is given nothing
  // but the text, so without these two the box would keep a list from before the items or the
  // setting changed.
  const sellsWithoutStock = toggles.txn_negative_stock;
  const version = useBooks('items');
  const options = useCallback(
    (typed: string): ItemOption[] => {
      // Trimmed for the label only: typing " 890 " offers + Add New Item: "890", and an empty box
      // offers just + Add New Item.
      const code = typed.trim();
      const found = matchedItems(typed).map(itemOption);
      // The extra entry stands last and carries no `item`. onPick tells it from a found item by
      // that, and opens the form for a new one.
      return mayAddItems
        ? [...found, { key: ADD_ITEM_BARCODE, text: `+ Add New Item${code && `: "${code}"`}`, isAction: true }]
        : found;
    },
    // eslint-disable-next-line react-hooks/exhaustive-deps -- what is found follows the books and this setting
    [mayAddItems, version, sellsWithoutStock],
  );

  // Bound to the capture phase, so it sees the key before the handlers of the box inside.
  const goUp = (event: KeyboardEvent<HTMLElement>): void => {
    // While a list is open, the arrow has to move within it. An element with aria-expanded set to
    // true is the sign of that.
    const isListOpen = event.currentTarget.querySelector('[aria-expanded=true]') !== null;
    // Any text in the box, even a single space, keeps the cashier here, so a half-typed search
    // isn't left by accident.
    if (event.key !== 'ArrowUp' || text || isListOpen) return;
    event.preventDefault();
    // Keeps the box from acting on the same key after the focus has moved.
    event.stopPropagation();
    onLeaveUpwards();
  };

  // Only an explicit false gives the plain box; an unset choice gives the one with the list.
  if (txnEntry.smartBarcodeSearch === false) {
    return (
      <Input
        ref={searchRef}
        size="large"
        style={{ width: '100%' }}
        placeholder="Scan or enter barcode to add item"
        aria-label="Scan or enter barcode to add item"
        autoComplete="off"
        value={text}
        contentAfter={camera}
        onChange={(_, data) => checkout.setSearch(data.value)}
        onKeyDownCapture={goUp}
        onKeyDown={(event) => {
          // Other keys just type. Enter is kept from its default action and starts the search with
          // the text that the checkout already holds from setSearch.
          if (event.key !== 'Enter') return;
          event.preventDefault();
          checkout.enterSearch();
        }}
      />
    );
  }
  return (
    <div onKeyDownCapture={goUp}>
      <PickBox
        inputRef={searchRef}
        placeholder="Scan or enter barcode / item name to add"
        aria-label="Scan or enter barcode / item name to add"
        value={text}
        contentAfter={camera}
        options={options}
        onType={checkout.setSearch}
        onEnter={checkout.enterSearch}
        onPick={({ item }) =>
          item ? checkout.insertItem(item) : checkout.openNewItem({ pendingBarcodeValue: text.trim() })
        }
      />
    </div>
  );
}

function SaleDate() {
  const styles = useStyles();
  const checkout = useCheckout();
  // An empty date is shown as today in the picker without being written into the draft. The draft
  // changes only when a day is picked.
  const date = useSale(({ draft }) => draft.date);
  // Must be exactly true, so an unset choice leaves the date as plain text that can't be edited.
  const mayBackdate = useSettings().toggles.txn_backdate === true;
  return (
    <span className={styles.fact}>
      <span className={styles.label}>Date</span>
      {mayBackdate ? (
        <DatePicker
          allowTextInput
          aria-label="Date"
          className={styles.date}
          value={parseDateStr(date || todayStr())}
          formatDate={formatDateValue}
          parseDateFromString={parseDateStr}
          // A cleared box changes nothing.
          onSelectDate={(day) => day && checkout.update({ date: formatDateValue(day) })}
        />
      ) : (
        <span className={styles.value}>{todayStr()}</span>
      )}
    </span>
  );
}
