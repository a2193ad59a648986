/*
 * Puts the till's short item form into the shared bill dialogs and adds a notice for when stock
 * runs out. The checkout's state decides whether that notice stands, and BillDialogs is told of it
 * through isOtherOpen. The code of the form and of the notice is fetched on first use.
 */
import { useEffect } from 'react';
import { ITEMS, createItemAction, newestOf, type ItemRow } from '#data/books';
import {
  BillDialogs,
  type BillDialogsProps,
  type NewItemStart,
  type NewRecordForm,
} from '#forms/bill/views/BillDialogs';
import { useBill } from '#forms/bill/views/useBill';
import { onFirstUse } from '#kit';
import { syncNow } from '#services/sync';
import type { Checkout } from './core';

const PosItemFormDialog = onFirstUse(
  async () => (await import('#forms/item/quick/PosItemFormDialog')).PosItemFormDialog,
);
const notices = () => import('#forms/bill/views/saleNotices');
const PosOutOfStockDialog = onFirstUse(async () => (await notices()).PosOutOfStockDialog);

interface SaleDialogsProps extends Pick<BillDialogsProps, 'onPaid' | 'onAllClosed'> {
  checkout: Checkout;
}

/** The dialogs of a bill, with the till's short item form and its notice that there isn't enough to sell. */
export function SaleDialogs({ checkout, ...dialogs }: SaleDialogsProps) {
  // null means that no notice is due.
  const itemName = useBill((state) => state.outOfStockItemName);
  const outOfStockOpen = itemName !== null;
  // The office may have entered a delivery since this till last synced. Saving again then works.
  useEffect(() => {
    // Depends on the yes or no alone, so it syncs once for each opening and not again when the
    // item's name changes.
    if (outOfStockOpen) void syncNow();
  }, [outOfStockOpen]);
  return (
    <>
      <BillDialogs {...dialogs} ItemForm={ItemForm} isOtherOpen={outOfStockOpen} />
      {outOfStockOpen && (
        <PosOutOfStockDialog
          open={outOfStockOpen}
          onOpenChange={checkout.closeOutOfStock}
          itemName={itemName}
          left={checkout.leftInStock()}
        />
      )}
    </>
  );
}

function ItemForm({ onSaved, ...frame }: NewRecordForm<ItemRow> & NewItemStart) {
  return (
    <PosItemFormDialog
      {...frame}
      onSave={async (form) => {
        // Answering false skips onSaved, so the bill gets no item from a failed save.
        if (!(await createItemAction(form))) return false;
        // createItemAction's answer is used only as a yes or no, so the new item is looked up by
        // its name. Should several share that name, newestOf picks among them.
        const item = newestOf(ITEMS, ({ name }) => name === form.name);
        if (item) onSaved(item);
        return true;
      }}
    />
  );
}
