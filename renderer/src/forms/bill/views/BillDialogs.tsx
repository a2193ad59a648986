/*
 * Draws the dialogs of a bill from the bill's state, and turns their answers into calls on the
 * entry object that `useBillEntry` gives. Which dialog shows is worked out anew on each render:
 * flags rank the requests found in the state, and a lower one waits there until the higher ones
 * are gone. A new party, tax rate or bank account is put to use in the bill as soon as it is
 * stored. Once no ranked dialog is left, an effect either leads back to a field marked invalid or
 * tells the screen through `onAllClosed`.
 */
import { useEffect, type ComponentType } from 'react';
import { BANK_ACCOUNTS, createBankAccountAction, newestOf, type ItemRow } from '#data/books';
import { setSettings, useSettings } from '#data/settings/settingsStore';
import { ConfirmDialog, notify, onFirstUse, type DialogState } from '#kit';
import type { EntryState } from '../billState';
import { newPartyFrom } from '../party';
import { findRow, type Rows } from '../rows';
import { outcomeOf } from '../settlement';
import { focusWhenFree } from './focusWhenFree';
import { useBill, useBillEntry } from './useBill';

/**
 * Dialogs from the same module share one loader. The module is fetched once, however many of them
 * ask for it.
 */
const smallForms = () => import('../../quickAdd/smallForms');
const notices = () => import('./saleNotices');
/**
 * These must stay at module level. A component made during a render would be a new type each time,
 * and React would remount the dialog and lose what was typed in it.
 */
const PartyFormDialog = onFirstUse(async () => (await import('../../party/PartyFormDialog')).PartyFormDialog);
const BoxSizeDialog = onFirstUse(async () => (await import('../../item/quick/BoxSizeDialog')).BoxSizeDialog);
const AddTaxDialog = onFirstUse(async () => (await smallForms()).AddTaxDialog);
const BankAccountFormDialog = onFirstUse(async () => (await smallForms()).BankAccountFormDialog);
const TxnSettingsPane = onFirstUse(async () => (await import('./TxnSettingsPane')).TxnSettingsPane);
const PosLowStockDialog = onFirstUse(async () => (await notices()).PosLowStockDialog);
const PosSerialPickerDialog = onFirstUse(async () => (await notices()).PosSerialPickerDialog);
const PosOfWhichDialog = onFirstUse(async () => (await notices()).PosOfWhichDialog);
const PosPaidNowDialog = onFirstUse(async () => (await notices()).PosPaidNowDialog);
const PriceUpdateConfirmDialog = onFirstUse(async () => (await notices()).PriceUpdateConfirmDialog);

/** A form that stores a new record, and hands it to `onSaved` before it closes. */
export interface NewRecordForm<Row> extends DialogState {
  onSaved: (row: Row) => void;
}

/** The first texts in the boxes of a new item. */
export interface NewItemStart {
  presetName: string;
  presetBarcode: string;
}

export interface BillDialogsProps {
  /**
   * The screen's own form for a new item. Its `onSaved` goes to `entry.closeNewItem` with the
   * stored row, while a mere close calls that same method without one.
   */
  ItemForm: ComponentType<NewRecordForm<ItemRow> & NewItemStart>;
  /** Whether the screen has another dialog open. The dialogs of the bill then wait. */
  isOtherOpen?: boolean;
  /** Whether the screen enters other kinds of document than sales too. */
  amongOtherKinds?: boolean;
  /** It was entered what is paid at once of a bill on credit. As after the box for money, the bill is saved. */
  onPaid: () => void;
  /** The last dialog has closed. */
  onAllClosed: () => void;
}

/** All dialogs of a bill, with what each answer does to it. Each is loaded when it first opens. */
export function BillDialogs({
  ItemForm,
  isOtherOpen = false,
  amongOtherKinds = false,
  onPaid,
  onAllClosed,
}: BillDialogsProps) {
  const entry = useBillEntry();
  const state = useBill((all) => all);
  const { taxRates, checks } = useSettings();
  const { opened, draft, newItemFor, boxSizeFor, confirmDeleteRowKey, serialPickerRowKey } = state;
  const { priceUpdateChanges, doubt, ofWhich } = state;
  // For dialogs that are mounted only while `opened` names them. So `open` is fixed, and any
  // change of it counts as closing.
  const frame: DialogState = { open: true, onOpenChange: () => entry.open(null) };
  // Only one dialog shows at a time. Those that a scan brings up come after the others.
  const isAsked = confirmDeleteRowKey !== null || doubt !== null || ofWhich !== null;
  // The order of these flags is the ranking. With both `serialPickerRowKey` and `newItemFor` set,
  // the picker shows and the item form waits. The form appears once the key is null again, as
  // `newItemFor` is left as it was.
  const isTaken = opened !== null || isAsked || isOtherOpen || priceUpdateChanges !== null;
  const serialPickerOpen = !isTaken && serialPickerRowKey !== null;
  const addItemOpen = !isTaken && !serialPickerOpen && newItemFor !== null;
  const boxSizeOpen = !isTaken && !serialPickerOpen && boxSizeFor !== null;
  const isAsking = isTaken || serialPickerOpen || addItemOpen || boxSizeOpen;
  // Comes last, and is asked for only when nothing else is open. It isn't part of `isAsking`, so
  // the effect below doesn't run for it.
  const lowStock = !isAsking && state.lowStockRowKey !== null ? entry.lowStock() : undefined;
  // Undefined if no row has that key. The picker then gets an empty name and no serials.
  const serialRow = state.figures.rows.find(({ row }) => row.key === serialPickerRowKey);

  // The work is in the cleanup, which runs when `isAsking` turns false. If one dialog follows
  // another directly, `isAsking` stays true and nothing happens in between. The cleanup also runs
  // on unmount, and when `onAllClosed` changes while a dialog is open, so callers should pass a
  // stable function.
  useEffect(() => {
    if (!isAsking) return undefined;
    return () => {
      // A question may have led back to a field.
      const marked = document.querySelector<HTMLInputElement>('input[aria-invalid=true]');
      if (marked) focusWhenFree({ current: marked });
      else onAllClosed();
    };
  }, [isAsking, onAllClosed]);

  return (
    <>
      {opened === 'settings' && <TxnSettingsPane {...frame} amongOtherKinds={amongOtherKinds} />}

      {opened === 'party' && (
        <PartyFormDialog
          open
          onOpenChange={() => {
            // Doesn't use `frame`, because closing this form must also end the request for a new
            // party.
            entry.open(null);
            entry.closeNewParty();
          }}
          startsWith={newPartyFrom(draft)}
          onSaved={(party) => {
            entry.pickParty(party);
            notify({ title: 'Party added', body: party.name });
          }}
        />
      )}

      {addItemOpen && (
        <ItemForm
          open
          onOpenChange={() => entry.closeNewItem()}
          {...newItemStart(newItemFor, draft)}
          onSaved={entry.closeNewItem}
        />
      )}

      {boxSizeFor && <BoxSizeDialog open={boxSizeOpen} onOpenChange={entry.closeBoxSize} itemId={boxSizeFor.itemId} />}

      {typeof opened === 'object' && opened && (
        <AddTaxDialog
          {...frame}
          onSave={async (rate) => {
            // The rate joins the settings first, so that the id given to the bill next is already
            // in the list.
            setSettings({ taxRates: [...taxRates, rate] });
            // With a row key the rate goes to that row, without one to the bill as a whole.
            if (opened.taxAddRowKey) entry.setRow(opened.taxAddRowKey, { taxId: rate.id });
            else entry.update({ taxId: rate.id });
            notify({ title: 'Tax rate added', body: rate.name });
            return true;
          }}
        />
      )}

      {opened === 'bank' && (
        <BankAccountFormDialog
          {...frame}
          onSave={async ({ name, accountNo, opening }) => {
            // On failure nothing is chosen or announced.
            if (!(await createBankAccountAction(name, accountNo, opening))) return false;
            // The action's result is only tested for success, so the account is looked up by its
            // name. Taking the newest keeps an older account of the same name from being chosen.
            const account = newestOf(BANK_ACCOUNTS, (one) => one.name === name);
            if (account) entry.chooseBankAccount(account.id);
            notify({ title: 'Bank account added', body: name });
            return true;
          }}
        />
      )}

      {opened === 'payment' && (
        <PosPaidNowDialog
          {...frame}
          label={entry.kind.amountLabel}
          outcomeOf={(received) => outcomeOf(received, { kind: entry.kind, draft, figures: state.figures })}
          onTake={(received) => {
            // With nothing received, the payment method and amount stay as they are, but `onPaid`
            // still follows.
            if (received) {
              entry.choosePaymentMethod('cash');
              entry.typeReceived(received, true);
            }
            // Once this dialog is gone: the bill may have a question of its own.
            setTimeout(onPaid);
          }}
        />
      )}

      <ConfirmDialog
        open={confirmDeleteRowKey !== null}
        onOpenChange={() => entry.closeRemoveQuestion(false)}
        icon="trash"
        title="Remove this item?"
        message={findRow(draft, confirmDeleteRowKey)?.item}
        confirmLabel="Remove"
        onConfirm={() => entry.closeRemoveQuestion(true)}
      />

      <ConfirmDialog
        open={doubt !== null}
        onOpenChange={() => entry.answerDoubt(false)}
        danger={false}
        title="Is that right?"
        message={doubt?.message}
        cancelLabel="Go Back"
        confirmLabel="Save"
        onConfirm={() => entry.answerDoubt(true)}
      />

      {ofWhich && <PosOfWhichDialog {...ofWhich} />}

      {serialPickerOpen && (
        <PosSerialPickerDialog
          open
          itemName={serialRow?.item?.name ?? ''}
          available={serialRow?.item ? entry.availableSerialsFor(serialRow.row.key, serialRow.item) : []}
          onAnswer={entry.closeSerialPicker}
        />
      )}

      {lowStock && <PosLowStockDialog onOpenChange={entry.closeLowStock} {...lowStock} />}

      {priceUpdateChanges && (
        <PriceUpdateConfirmDialog
          open
          changes={priceUpdateChanges}
          partyName={checks.it_partyRate && draft.partyId ? draft.party : undefined}
          onConfirm={(itemIds) => void entry.handlePriceUpdateConfirm(itemIds)}
          onSkip={() => void entry.handlePriceUpdateSkip()}
        />
      )}
    </>
  );
}

/**
 * Fills at most one of the two boxes, depending on what led to the new item: a barcode, a name, or
 * a row in which text was typed.
 */
function newItemStart(newItemFor: EntryState['newItemFor'], draft: Rows): NewItemStart {
  const start = { presetName: '', presetBarcode: '' };
  if (!newItemFor) return start;
  if ('pendingBarcodeValue' in newItemFor) return { ...start, presetBarcode: newItemFor.pendingBarcodeValue };
  if ('pendingName' in newItemFor) return { ...start, presetName: newItemFor.pendingName };
  const row = findRow(draft, newItemFor.pendingItemRowKey);
  // Only text that isn't yet tied to an item is taken over. A row with `itemId` null and the text
  // " Rice " gives "Rice". A row that already has an item, or is gone, gives an empty name.
  return { ...start, presetName: row?.itemId === null ? row.item.trim() : '' };
}
