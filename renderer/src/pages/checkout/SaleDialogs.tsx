import { Suspense, lazy, useEffect, type ReactNode } from 'react';
import {
  BANK_ACCOUNTS,
  ITEMS,
  PARTIES,
  createBankAccountAction,
  createItemAction,
  createPartyAction,
  getItemName,
  newestOf,
} from '#data/books';
import { setSettings, useSettings } from '#data/settings/settingsStore';
import { ConfirmDialog, notify, useLazyMount } from '#kit';
import { useCheckout, useSale } from './useSale';

const PosItemFormDialog = lazy(async () => ({
  default: (await import('#forms/item/quick/PosItemFormDialog')).PosItemFormDialog,
}));
const PosPartyFormDialog = lazy(async () => ({
  default: (await import('#forms/party/PosPartyFormDialog')).PosPartyFormDialog,
}));
const AddTaxDialog = lazy(async () => ({ default: (await import('#forms/quickAdd/smallForms')).AddTaxDialog }));
const BankAccountFormDialog = lazy(async () => ({
  default: (await import('#forms/quickAdd/smallForms')).BankAccountFormDialog,
}));
const PosTxnSettingsPane = lazy(async () => ({
  default: (await import('#forms/bill/PosTxnSettingsPane')).PosTxnSettingsPane,
}));
const PosOutOfStockDialog = lazy(async () => ({
  default: (await import('#forms/bill/saleNotices')).PosOutOfStockDialog,
}));
const PosLowStockDialog = lazy(async () => ({ default: (await import('#forms/bill/saleNotices')).PosLowStockDialog }));
const PosSerialPickerDialog = lazy(async () => ({
  default: (await import('#forms/bill/saleNotices')).PosSerialPickerDialog,
}));
const PriceUpdateConfirmDialog = lazy(async () => ({
  default: (await import('#forms/bill/saleNotices')).PriceUpdateConfirmDialog,
}));

/** A dialog that the cashier opened with a button or in a picker. The others open by what happens in the sale. */
export type OpenDialog = 'settings' | 'party' | 'bank' | { taxAddRowKey: string | null } | null;

interface SaleDialogsProps {
  opened: OpenDialog;
  onClose: () => void;
  /** The last dialog has closed. */
  onAllClosed: () => void;
}

/** Every dialog of the checkout, and what becomes of its answer. Each is loaded when it first opens. */
export function SaleDialogs({ opened, onClose, onAllClosed }: SaleDialogsProps) {
  const checkout = useCheckout();
  const state = useSale((all) => all);
  const { txnEntry, taxRates, checks } = useSettings();
  const { newItemFor, confirmDeleteRowKey, serialPickerRowKey, outOfStockItemName, priceUpdateChanges, draft } = state;
  const settingsPaneOpen = opened === 'settings';
  const addPartyOpen = opened === 'party';
  const addBankOpen = opened === 'bank';
  const taxAddRowKey = opened !== null && typeof opened === 'object' ? opened.taxAddRowKey : undefined;
  const addTaxOpen = taxAddRowKey !== undefined;
  const outOfStockOpen = outOfStockItemName !== null;
  const priceUpdateOpen = priceUpdateChanges !== null;
  // One dialog at a time: those that a scan brings up wait for their turn.
  const isTaken = opened !== null || confirmDeleteRowKey !== null || outOfStockOpen || priceUpdateOpen;
  const serialPickerOpen = !isTaken && serialPickerRowKey !== null;
  const addItemOpen = !isTaken && !serialPickerOpen && newItemFor !== null;
  const isAsking = isTaken || serialPickerOpen || addItemOpen;
  const lowStock = !isAsking && state.lowStockRowKey !== null ? checkout.lowStock() : undefined;
  const serialRow = state.figures.rows.find(({ row }) => row.key === serialPickerRowKey);
  const isAnyOpen = isAsking || lowStock !== undefined;

  useEffect(() => {
    if (!isAnyOpen) return undefined;
    return onAllClosed;
  }, [isAnyOpen, onAllClosed]);

  return (
    <>
      <WhenOpened open={settingsPaneOpen}>
        <PosTxnSettingsPane
          open={settingsPaneOpen}
          onOpenChange={onClose}
          settings={txnEntry}
          onChange={(changed) => setSettings({ txnEntry: changed })}
        />
      </WhenOpened>

      <WhenOpened open={addPartyOpen}>
        <PosPartyFormDialog
          open={addPartyOpen}
          onOpenChange={onClose}
          onSave={async (form) => {
            if (!(await createPartyAction(form))) return false;
            const party = newestOf(PARTIES, ({ name }) => name === form.name);
            if (party) checkout.pickParty(party);
            notify({ title: 'Party added', body: form.name });
            return true;
          }}
        />
      </WhenOpened>

      <WhenOpened open={addItemOpen}>
        <PosItemFormDialog
          open={addItemOpen}
          onOpenChange={() => checkout.closeNewItem()}
          presetBarcode={newItemFor && 'pendingBarcodeValue' in newItemFor ? newItemFor.pendingBarcodeValue : ''}
          onSave={async (form) => {
            if (!(await createItemAction(form))) return false;
            checkout.closeNewItem(newestOf(ITEMS, ({ name }) => name === form.name));
            return true;
          }}
        />
      </WhenOpened>

      <WhenOpened open={addTaxOpen}>
        <AddTaxDialog
          open={addTaxOpen}
          onOpenChange={onClose}
          onSave={async (rate) => {
            setSettings({ taxRates: [...taxRates, rate] });
            if (taxAddRowKey) checkout.setRow(taxAddRowKey, { taxId: rate.id });
            else checkout.update({ taxId: rate.id });
            notify({ title: 'Tax rate added', body: rate.name });
            return true;
          }}
        />
      </WhenOpened>

      <WhenOpened open={addBankOpen}>
        <BankAccountFormDialog
          open={addBankOpen}
          onOpenChange={onClose}
          onSave={async ({ name, accountNo, opening }) => {
            if (!(await createBankAccountAction(name, accountNo, opening))) return false;
            const account = newestOf(BANK_ACCOUNTS, (one) => one.name === name);
            if (account) checkout.chooseBankAccount(account.id);
            notify({ title: 'Bank account added', body: name });
            return true;
          }}
        />
      </WhenOpened>

      <ConfirmDialog
        open={confirmDeleteRowKey !== null}
        onOpenChange={() => checkout.closeRemoveQuestion(false)}
        icon="trash"
        title="Remove this item?"
        message={draft.rows.find(({ key }) => key === confirmDeleteRowKey)?.item}
        confirmLabel="Remove"
        onConfirm={() => checkout.closeRemoveQuestion(true)}
      />

      <WhenOpened open={serialPickerOpen}>
        <PosSerialPickerDialog
          open={serialPickerOpen}
          onOpenChange={() => checkout.closeSerialPicker()}
          itemName={getItemName(serialRow?.row.itemId)}
          available={serialRow?.item ? checkout.availableSerialsFor(serialRow.row.key, serialRow.item) : []}
          onPick={checkout.closeSerialPicker}
          onSkip={checkout.closeSerialPicker}
        />
      </WhenOpened>

      <WhenOpened open={lowStock !== undefined}>
        <PosLowStockDialog
          open={lowStock !== undefined}
          onOpenChange={checkout.closeLowStock}
          {...(lowStock ?? NO_STOCK)}
        />
      </WhenOpened>

      <WhenOpened open={outOfStockOpen}>
        <PosOutOfStockDialog
          open={outOfStockOpen}
          onOpenChange={checkout.closeOutOfStock}
          itemName={outOfStockItemName ?? ''}
        />
      </WhenOpened>

      <WhenOpened open={priceUpdateOpen}>
        <PriceUpdateConfirmDialog
          open={priceUpdateOpen}
          onOpenChange={() => undefined}
          changes={priceUpdateChanges ?? NO_CHANGES}
          partyContext={checks.it_partyRate && draft.partyId !== null ? { partyName: draft.party } : null}
          onConfirm={(itemIds) => void checkout.handlePriceUpdateConfirm(itemIds)}
          onSkip={() => void checkout.handlePriceUpdateSkip()}
        />
      </WhenOpened>
    </>
  );
}

const NO_STOCK = { itemName: '', remainingQty: 0, unitShort: '' };
const NO_CHANGES: [] = [];

function WhenOpened({ open, children }: { open: boolean; children: ReactNode }) {
  return useLazyMount(open) ? <Suspense fallback={null}>{children}</Suspense> : null;
}
