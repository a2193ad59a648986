/*
 * Runs the till: OpenSale settles the first draft, SalesFrom builds one checkout around it, and
 * Till draws that checkout and binds the keys. The checkout reaches the bill's views through
 * BillContext, so they all read the same state. Rights and printing may change while the page is
 * open but the checkout stays, so it asks for them through a ref. Both save buttons and the paid
 * dialog share the one `save` that useBillKeys returns.
 */
import { useCallback, useEffect, useRef, useState, type RefObject } from 'react';
import { Button, mergeClasses } from '@fluentui/react-components';
import { createDraftKeeper } from '#data/drafts/drafts';
import { useDraftAuthor } from '#data/drafts/useDraftAuthor';
import { usePermissions } from '#data/rights/usePermissions';
import { isDesktopBuild } from '#device/build';
import { BillBox } from '#forms/bill/views/BillBox';
import { Attachments, AuthorityWait, GrandTotal, RowLine } from '#forms/bill/views/billParts';
import { CartTable } from '#forms/bill/views/CartTable';
import { FaultNote } from '#forms/bill/views/FaultNote';
import { focusWhenFree } from '#forms/bill/views/focusWhenFree';
import { useBillLayout } from '#forms/bill/views/layout';
import { PartyAndPayment } from '#forms/bill/views/PartyAndPayment';
import { SaveButton } from '#forms/bill/views/SaveButton';
import { SearchRow } from '#forms/bill/views/SearchRow';
import { BillContext, useBill } from '#forms/bill/views/useBill';
import { useBillKeys } from '#forms/bill/views/useBillKeys';
import { notify, useDiscardQuestion, useResponsiveLayout, useToastsClearOf } from '#kit';
import { KeyTip } from '#services/shortcuts/KeyTip';
import { useKeyboardShortcut } from '#services/shortcuts/useShortcuts';
import { untilItemsCame } from '#services/sync';
import { useScreenTour } from '#services/tours';
import type { DraftAuthor } from '#shared/drafts/drafts';
import { createCheckout, type CartDraft, type Checkout, type CheckoutServices } from './core';
import { OpenSale } from './OpenSale';
import { SaleDialogs } from './SaleDialogs';
import { tellOfWrongClock } from './wrongClock';

/** Called with each sale after it is stored. */
type PosPageProps = Pick<CheckoutServices, 'printReceipt' | 'printStoredReceipt'>;

/** The till: one sale after another, from the first scan to the money. It begins with the sale that was open before. */
export function PosPage(printing: PosPageProps) {
  const author = useDraftAuthor();
  return (
    <OpenSale author={author}>
      {(first, takeScanned) => <SalesFrom first={first} takeScanned={takeScanned} author={author} {...printing} />}
    </OpenSale>
  );
}

interface SalesFromProps extends PosPageProps {
  first: CartDraft;
  takeScanned: () => string[];
  author: DraftAuthor;
}

/**
 * `first` and `author` are read once, when the checkout is made. Later values of these props don't
 * reach it.
 */
function SalesFrom({ first, takeScanned, author, ...printing }: SalesFromProps) {
  const rights = usePermissions();
  const search = useRef<HTMLInputElement>(null);
  // Keeps its identity for as long as the page lives, and the ref is handed over whole because the
  // box isn't on the page yet when the checkout is made.
  const focusSearch = useCallback((isItemAdded?: boolean) => focusWhenFree(search, isItemAdded), []);

  // The checkout is made once, so it must read the page's latest rights and services through a ref.
  const latest = useRef({ rights, ...printing });
  // Has no dependency list on purpose: it must run after each render, or the checkout would ask an
  // outdated set of rights.
  useEffect(() => {
    latest.current = { rights, ...printing };
  });
  // The function form matters: useState calls it for the first render only, whereas a plain call
  // would build a new checkout, with a new draft keeper, on each one.
  const [checkout] = useState(() =>
    createCheckout(
      {
        notify,
        focusSearch,
        untilItemsCame,
        // These wrappers look into the ref at the moment of the call. Passing the functions
        // themselves would freeze those of the first render.
        can: (...right) => latest.current.rights.can(...right),
        printReceipt: (sale) => latest.current.printReceipt(sale),
        printStoredReceipt: (...sale) => latest.current.printStoredReceipt(...sale),
        keeper: createDraftKeeper('checkout', author),
      },
      first,
    ),
  );
  useEffect(() => {
    // The checkout is started before it gets the codes that were scanned while it was being
    // prepared. They are taken from the queue, so running this effect again doesn't enter them
    // twice. What start() returns ends it when the page goes.
    const end = checkout.start();
    takeScanned().forEach(checkout.applyBarcode);
    return end;
  }, [checkout, takeScanned]);
  // Selling doesn't wait for this.
  useEffect(() => void tellOfWrongClock().catch(() => undefined), []);
  useScreenTour('tavo');

  return (
    <BillContext value={checkout}>
      <Till checkout={checkout} searchRef={search} />
    </BillContext>
  );
}

/**
 * The search box's ref comes from above, because the checkout's own focusSearch aims at the same
 * box.
 */
function Till({ checkout, searchRef }: { checkout: Checkout; searchRef: RefObject<HTMLInputElement | null> }) {
  const styles = useBillLayout();
  const bill = useRef<HTMLDivElement>(null);
  const footer = useRef<HTMLElement>(null);
  useToastsClearOf(bill, footer);
  // Both save buttons are disabled while this is true.
  const saving = useBill((state) => state.saving);

  const { discard, question } = useDiscardQuestion();
  // hasUnsaved is asked at the moment of the press, not while drawing, so it speaks of the sale as
  // it is then. `question` has to stay in the markup below for the user to be asked at all.
  const cancelSale = (): void => discard(checkout.hasUnsaved(), checkout.cancelSale);
  // The refs that come back belong on the page, the party box, the discount, the received amount
  // and the main save button. boxKeys goes on the page element, so that keys pressed in its boxes
  // pass through there.
  const { page, party, discount, received, saveButton, boxKeys, save, finish } = useBillKeys({
    search: searchRef,
    save: () => void checkout.completeSale(),
  });
  // Only here: an invoice in the office has no way back once it is closed.
  useKeyboardShortcut('sale.void', cancelSale, { over: page });
  // The key is taken although nothing can be held, so that the cashier gets an explanation and not
  // silence.
  useKeyboardShortcut('sale.holdResume', refuseToHold);
  useKeyboardShortcut('device.printReceipt', () => void checkout.printLastReceipt());

  // The day begins in the search box. Not on a phone, where that would open the keyboard.
  const isPhone = useResponsiveLayout().layout === 'phone';
  // Runs on opening and again when the layout turns into or out of the phone's. React runs a
  // child's effects first, so on opening this call comes before checkout.start() in SalesFrom.
  useEffect(() => {
    if (!isPhone) checkout.focusSearch();
  }, [isPhone, checkout]);

  return (
    <div ref={page} className={styles.page} {...boxKeys}>
      <SearchRow searchRef={searchRef} />
      <div className={styles.regions}>
        <PartyAndPayment partyRef={party} onPartyPicked={checkout.focusSearch} />
        <CartTable />
        <div className={styles.lower}>
          <BillBox boxRef={bill} discountRef={discount} receivedRef={received} onDone={finish} />
          <div className={styles.extras}>
            <RowLine />
            <Attachments />
          </div>
        </div>
      </div>
      <footer ref={footer} className={styles.footer}>
        <GrandTotal />
        <AuthorityWait />
        <div className={styles.buttons} data-tour="pos-save">
          <KeyTip actionId="sale.void">
            <Button size="large" className={styles.button} onClick={cancelSale}>
              Cancel
            </Button>
          </KeyTip>
          <SaveButton className={styles.button} appearance="outline" disabled={saving} onSave={save}>
            Save & New
          </SaveButton>
          <SaveButton
            buttonRef={saveButton}
            className={mergeClasses(styles.button, styles.save)}
            appearance="primary"
            disabled={saving}
            onSave={save}
          >
            Save
          </SaveButton>
        </div>
      </footer>
      <FaultNote screen={page} on="page" />
      <SaleDialogs checkout={checkout} onPaid={save} onAllClosed={checkout.focusSearch} />
      {question}
    </div>
  );
}

/** The shortcut and the menu entry exist, so they say what to do instead. */
const refuseToHold = (): void =>
  notify({
    title: "A sale can't be put on hold",
    body: isDesktopBuild()
      ? 'Leave it open in this window, and press POS in the main window: the next customer gets a checkout of their own.'
      : 'Save it, or cancel it and enter it again later.',
    intent: 'warning',
  });
