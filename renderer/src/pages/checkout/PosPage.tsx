import { useCallback, useEffect, useRef, useState } from 'react';
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { formatNum, formatRs } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { isDialogOpen, notify, useToastsClearOf, FileAttachmentTile, TextAttachmentTile } from '#kit';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { BillBox } from './BillBox';
import { CartTable, focusLastQty } from './CartTable';
import { createCheckout, type CheckoutServices } from './core';
import { ROOMY } from './layout';
import { PartyRow } from './PartyRow';
import { SaleDialogs, type OpenDialog } from './SaleDialogs';
import { SearchRow } from './SearchRow';
import { CheckoutContext, useCheckout, useSale } from './useSale';

/** What happens to a sale after it is stored. */
export type PosPageProps = Pick<CheckoutServices, 'submitTaxInvoice' | 'printReceipt'>;

const useStyles = makeStyles({
  page: { display: 'flex', flexDirection: 'column', height: '100%', minWidth: 0, containerType: 'size' },
  // Between the scan box and the footer, which stay where they are however long the sale gets.
  regions: {
    display: 'flex',
    flexDirection: 'column',
    gap: '8px',
    flex: '1 1 0',
    minHeight: 0,
    marginTop: '6px',
    paddingBottom: '8px',
    overflowY: 'auto',
  },
  rowLine: { display: 'flex', alignItems: 'center', gap: '16px' },
  totalQty: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  lower: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'start',
    justifyContent: 'space-between',
    gap: '8px 16px',
    [ROOMY]: { flexWrap: 'nowrap' },
  },
  extras: { display: 'grid', gap: '6px', flex: '1 1 260px', minWidth: 0, maxWidth: '420px', [ROOMY]: { flexGrow: 0 } },
  tiles: { display: 'flex', flexDirection: 'column', gap: '4px', minWidth: 0 },
  footer: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: '8px 24px',
    flexShrink: 0,
    paddingTop: '8px',
    borderTop: `1px solid ${tokens.colorNeutralStroke2}`,
  },
  receivable: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    gap: '4px 10px',
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase400,
  },
  grandTotal: {
    color: tokens.colorNeutralForeground1,
    fontSize: tokens.fontSizeHero800,
    lineHeight: tokens.lineHeightHero800,
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  buttons: { display: 'flex', gap: '10px', flexGrow: 1, justifyContent: 'flex-end' },
  button: {
    whiteSpace: 'nowrap',
    '@media (max-width: 600px)': { minWidth: 0, paddingInline: '12px' },
  },
  save: { minWidth: '120px', '@media (max-width: 600px)': { flexGrow: 1 } },
});

/** The till: one sale after another, from the first scan to the money. */
export function PosPage({ submitTaxInvoice, printReceipt }: PosPageProps) {
  const rights = usePermissions();
  const search = useRef<HTMLInputElement>(null);
  const focusSearch = useCallback(() => focusWhenFree(search), []);

  // The checkout lives as long as the page, and asks for what the page has at that moment.
  const latest = useRef({ rights, submitTaxInvoice, printReceipt });
  useEffect(() => {
    latest.current = { rights, submitTaxInvoice, printReceipt };
  });
  const [checkout] = useState(() =>
    createCheckout({
      notify,
      focusSearch,
      can: (...right) => latest.current.rights.can(...right),
      submitTaxInvoice: (sale) => latest.current.submitTaxInvoice(sale),
      printReceipt: (sale) => latest.current.printReceipt(sale),
    }),
  );
  useEffect(() => checkout.start(), [checkout]);

  return (
    <CheckoutContext value={checkout}>
      <Till searchRef={search} focusSearch={focusSearch} />
    </CheckoutContext>
  );
}

function Till({
  searchRef,
  focusSearch,
}: {
  searchRef: React.RefObject<HTMLInputElement | null>;
  focusSearch: () => void;
}) {
  const styles = useStyles();
  const checkout = useCheckout();
  const { can } = usePermissions();
  const maySetUp = can('settings', 'edit');
  const [opened, setOpened] = useState<OpenDialog>(null);
  const party = useRef<HTMLInputElement>(null);
  const discount = useRef<HTMLInputElement>(null);
  const received = useRef<HTMLInputElement>(null);
  const save = useRef<HTMLButtonElement>(null);
  const bill = useRef<HTMLDivElement>(null);
  const footer = useRef<HTMLElement>(null);
  useToastsClearOf(bill, footer);
  const saving = useSale((state) => state.saving);
  const close = useCallback(() => setOpened(null), []);
  const addTaxOfRow = useCallback((taxAddRowKey: string) => setOpened({ taxAddRowKey }), []);

  const completeSale = (): void => void checkout.completeSale();

  // The next sale begins with a scan.
  const number = useSale(({ draft }) => draft.number);
  const firstNumber = useRef(number);
  useEffect(() => {
    if (number !== firstNumber.current) focusSearch();
    firstNumber.current = number;
  }, [number, focusSearch]);

  useKeyboardShortcut('sale.new', completeSale);
  useKeyboardShortcut('sale.void', checkout.cancelSale);
  useKeyboardShortcut('sale.payment', () => received.current?.focus());
  useKeyboardShortcut('sale.focusSearch', () => searchRef.current?.focus());
  useKeyboardShortcut('sale.applyDiscount', () => discount.current?.focus());
  useKeyboardShortcut('sale.focusParty', () => party.current?.focus());
  useKeyboardShortcut('sale.deleteLastRow', checkout.removeLastRow);

  return (
    <div className={styles.page}>
      <SearchRow
        searchRef={searchRef}
        mayAddItems={can('items', 'add')}
        onLeaveUpwards={() => focusLastQty(checkout.getState().draft)}
      />
      <div className={styles.regions}>
        <PartyRow
          partyRef={party}
          onAddParty={can('parties', 'add') ? () => setOpened('party') : undefined}
          onAddBank={can('cashbank', 'add') ? () => setOpened('bank') : undefined}
          onOpenSettings={maySetUp ? () => setOpened('settings') : undefined}
        />
        <CartTable
          mayAddItems={can('items', 'add')}
          onRowDone={focusSearch}
          onAddTax={maySetUp ? addTaxOfRow : undefined}
        />
        <div className={styles.lower}>
          <div className={styles.extras}>
            <RowLine />
            <Attachments />
          </div>
          <BillBox
            boxRef={bill}
            discountRef={discount}
            receivedRef={received}
            onAddTax={maySetUp ? () => setOpened({ taxAddRowKey: null }) : undefined}
            onDone={() => save.current?.focus()}
          />
        </div>
      </div>
      <footer ref={footer} className={styles.footer}>
        <GrandTotal />
        <div className={styles.buttons} data-tour="pos-save">
          <Button size="large" className={styles.button} onClick={checkout.cancelSale}>
            Cancel
          </Button>
          <Button size="large" className={styles.button} appearance="outline" disabled={saving} onClick={completeSale}>
            Save & New
          </Button>
          <Button
            ref={save}
            size="large"
            className={mergeClasses(styles.button, styles.save)}
            appearance="primary"
            disabled={saving}
            onClick={completeSale}
          >
            Save
          </Button>
        </div>
      </footer>
      <SaleDialogs opened={opened} onClose={close} onAllClosed={focusSearch} />
    </div>
  );
}

function GrandTotal() {
  const styles = useStyles();
  const grandTotal = useSale(({ figures }) => figures.grandTotal);
  return (
    <span className={styles.receivable}>
      Total Receivable: <b className={styles.grandTotal}>{formatRs(grandTotal)}</b>
    </span>
  );
}

function RowLine() {
  const styles = useStyles();
  const checkout = useCheckout();
  const totalQty = useSale(({ figures }) => figures.totalQty);
  return (
    <div className={styles.rowLine}>
      <Button size="small" appearance="outline" icon={<AddRegular />} onClick={checkout.addRow}>
        Add Row
      </Button>
      <span className={styles.totalQty}>
        Total Qty: <b>{formatNum(totalQty)}</b>
      </span>
    </div>
  );
}

function Attachments() {
  const styles = useStyles();
  const { update } = useCheckout();
  const { number, terms, description, imageName, docName } = useSale(({ draft }) => draft);
  return (
    // A text that was being written belongs to the sale before.
    <div key={number} className={styles.tiles}>
      <TextAttachmentTile label="Add Terms & Conditions" value={terms} onChange={(text) => update({ terms: text })} />
      <TextAttachmentTile
        label="Add Description"
        value={description}
        onChange={(text) => update({ description: text })}
      />
      <FileAttachmentTile
        label="Add Image"
        accept="image/*"
        fileName={imageName}
        onPick={(name) => update({ imageName: name })}
        onClear={() => update({ imageName: '' })}
      />
      <FileAttachmentTile
        label="Add Document"
        accept=".pdf,.doc,.docx,.xls,.xlsx"
        fileName={docName}
        onPick={(name) => update({ docName: name })}
        onClear={() => update({ docName: '' })}
      />
    </div>
  );
}

/** How long a dialog may take to fade out. */
const FADING_MS = 1000;

/**
 * Focuses the box as soon as no dialog is in front of it, unless one stays. Once the box has had the focus nothing more
 * is done, because the cashier may have gone on from there already.
 */
function focusWhenFree({ current: box }: { current: HTMLInputElement | null }): void {
  if (!box || document.activeElement === box) return;
  const until = performance.now() + FADING_MS;
  const waiting = new AbortController();
  box.addEventListener('focus', () => waiting.abort(), { signal: waiting.signal });
  const tryToFocus = (): void => {
    if (waiting.signal.aborted) return;
    if (!isDialogOpen()) box.focus({ preventScroll: true });
    else if (performance.now() < until) return void requestAnimationFrame(tryToFocus);
    waiting.abort();
  };
  requestAnimationFrame(tryToFocus);
}
