import { useCallback, useEffect, useRef, type RefObject } from 'react';
import { MessageBar, MessageBarBody, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { focusOn, onFirstUse, useResponsiveLayout, useToastsClearOf, windowFrom, windowUpTo } from '#kit';
import { BillBox } from '../bill/views/BillBox';
import { BillDialogs } from '../bill/views/BillDialogs';
import { Attachments, RowLine } from '../bill/views/billParts';
import { CartTable } from '../bill/views/CartTable';
import { FaultNote } from '../bill/views/FaultNote';
import { focusWhenFree } from '../bill/views/focusWhenFree';
import { useBillLayout } from '../bill/views/layout';
import { PartyAndPayment } from '../bill/views/PartyAndPayment';
import { SearchRow } from '../bill/views/SearchRow';
import { useBill } from '../bill/views/useBill';
import { useBillKeys } from '../bill/views/useBillKeys';
import type { Editor } from './core';
import { EditorFooter } from './EditorFooter';
import { PhoneHeader, TabStrip } from './headers';
import { AmountField, CurrentBalance } from './paymentParts';
import { RowCards } from './RowCards';

const ItemFormDialog = onFirstUse(async () => (await import('../item/ItemFormDialog')).ItemFormDialog);

interface EditorScreenProps {
  editor: Editor;
  searchRef: RefObject<HTMLInputElement | null>;
  onClose: () => void;
}

const useStyles = makeStyles({
  page: {
    boxSizing: 'border-box',
    flex: '1 1 0',
    height: 'auto',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    outlineStyle: 'none',
    [windowUpTo(767)]: { paddingInline: tokens.spacingHorizontalM },
  },
  // The fieldset is there to disable the boxes in it. It has no part in the layout.
  fields: { display: 'contents' },
  // A payment has room beneath its boxes for the sentence that says what one of them lacks. Its buttons follow directly.
  payment: {
    gap: tokens.spacingHorizontalXXXL,
    paddingBottom: tokens.spacingVerticalL,
    [windowFrom(768)]: { flex: '0 1 auto' },
  },
  notice: { flexShrink: 0, marginBottom: tokens.spacingVerticalS },
});

/** The tabs, the active draft, and the buttons that save it. */
export function EditorScreen({ editor, searchRef, onClose }: EditorScreenProps) {
  const styles = useStyles();
  const layout = useBillLayout();
  const isPhone = useResponsiveLayout().layout === 'phone';
  const lock = useBill((state) => state.lock);
  const unreported = useBill(() => editor.unreportedReason());
  const { page, party, discount, received, saveButton, boxKeys, save, finish } = useBillKeys({
    search: searchRef,
    save: () => void editor.save(false),
  });
  const bill = useRef<HTMLDivElement>(null);
  const footer = useRef<HTMLElement>(null);
  useToastsClearOf(bill, footer);

  const hasRows = editor.kind.kind === 'doc';
  const firstBox = hasRows ? searchRef : party;
  /** After the party comes what the document is about: its items, or the amount of a payment. */
  const goOn = useCallback(() => focusWhenFree(hasRows ? searchRef : received), [hasRows, searchRef, received]);
  // The first box of a new document gets the focus, and so it does when a draft is unlocked, whose boxes were disabled.
  // Not on a phone, where that would open the keyboard.
  const number = useBill(({ draft }) => draft.number);
  useEffect(() => {
    // In a microtask, because the dialog around it focuses its first button before that.
    if (!lock && !isPhone) queueMicrotask(() => focusWhenFree(firstBox));
    // The dialog's own element won't do: its focus trap replaces that of another dialog only if the focus is inside it.
    else focusOn(page.current, { preventScroll: true });
  }, [number, lock, isPhone, firstBox, page]);

  const Rows = isPhone ? RowCards : CartTable;
  return (
    <>
      {isPhone ? <PhoneHeader editor={editor} onClose={onClose} /> : <TabStrip editor={editor} onClose={onClose} />}
      <div ref={page} tabIndex={-1} className={mergeClasses(layout.page, styles.page)} {...boxKeys}>
        {lock === 'rights' && (
          <MessageBar className={styles.notice}>
            <MessageBarBody>
              You can only look at this {editor.kind.txnTitle.toLowerCase()}. Ask the owner of the shop for the right to
              save it.
            </MessageBarBody>
          </MessageBar>
        )}
        {unreported && (
          <MessageBar intent="warning" className={styles.notice}>
            <MessageBarBody>{unreported}</MessageBarBody>
          </MessageBar>
        )}
        <fieldset className={styles.fields} disabled={lock !== null}>
          <SearchRow searchRef={searchRef} />
          <div className={mergeClasses(layout.regions, !hasRows && styles.payment)}>
            <PartyAndPayment partyRef={party} onPartyPicked={goOn} stacked={isPhone}>
              {!hasRows && (
                <>
                  <AmountField inputRef={received} onDone={finish} />
                  <CurrentBalance />
                </>
              )}
            </PartyAndPayment>
            {hasRows && <Rows />}
            <div className={layout.lower}>
              {hasRows && (
                <BillBox
                  boxRef={bill}
                  discountRef={discount}
                  receivedRef={received}
                  settled={editor.settled}
                  onDone={finish}
                />
              )}
              <div className={layout.extras}>
                {hasRows && <RowLine />}
                <Attachments />
              </div>
            </div>
          </div>
        </fieldset>
        <EditorFooter editor={editor} footerRef={footer} saveRef={saveButton} onSave={save} onClose={onClose} />
      </div>
      <BillDialogs ItemForm={ItemFormDialog} amongOtherKinds onPaid={save} onAllClosed={goOn} />
      <FaultNote screen={page} on="editor" />
    </>
  );
}
