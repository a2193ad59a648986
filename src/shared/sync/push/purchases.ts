// Purchase bills and purchase returns. Their payments follow by themselves.
import type { Row } from '../../db/rows';
import { PURCHASE_STATUS } from '../../erp/codes';
import { cloudTime, partsOf, pick, signed, type BookFields } from './fields';
import { takeRenamed } from './renamed';
import { creates, notBuilt, updates, type Building } from './task';

/**
 * `as const` keeps 'purchases' a literal type, by which both tasks know the type of their rows.
 */
const PURCHASE_TASK = {
  table: 'purchases',
  notBuilt: notBuilt('/api/sync/purchases-bulk', 'this entity'),
} as const;

export const PURCHASES = [
  creates({
    ...PURCHASE_TASK,
    name: 'Purchases',
    isNamed: true,
    // The status is put in small letters before it is compared, and a missing one counts as no
    // return. The amounts go through `signed` with that result; `shipping` is picked outside it
    // and goes as stored.
    record: async (purchase, building) =>
      ({
        ...(await purchaseRecord(purchase, building)),
        ...pick(purchase, 'order_discount_id order_tax_id shipping payment_status'),
        ...signed(
          pick(
            purchase,
            'grand_total total total_discount order_discount product_discount total_tax order_tax product_tax paid',
          ),
          purchase.status?.toLowerCase() === PURCHASE_STATUS.return,
        ),
      }) satisfies BookFields<'purchases'>,
    writeBack: takeRenamed('purchases', 'syncpurchases'),
  }),
  /** Sends the purchases of which a payment to the supplier has paid something. */
  updates({
    ...PURCHASE_TASK,
    name: 'Purchase Updates',
    logAs: 'syncPurchaseUpdates',
    // The cloud knows the bill by `remote_id`, so that is sent as `id`. Of the amounts on the bill
    // only `grand_total` goes along.
    record: async (purchase, building) => ({
      id: purchase.remote_id,
      ...(await purchaseRecord(purchase, building)),
      grand_total: purchase.grand_total,
      updated_at: cloudTime(purchase.updated_at),
    }),
  }),
];

/**
 * What creates and updates have in common. The amounts of the bill are left to the two callers,
 * since they send different ones. A line doesn't name its purchase, because it travels inside it.
 */
async function purchaseRecord(purchase: Row<'purchases'>, { exec, refs }: Building) {
  const lineRecord = async (line: Row<'purchase_items'>) =>
    ({
      ...(await refs.line(line)),
      ...pick(line, 'product_code product_name quantity unit_cost net_unit_cost item_tax tax_rate_id discount'),
      ...pick(line, 'item_discount subtotal unit_quantity warehouse_id date status product_unit_code scheme gst cgst'),
      ...pick(line, 'sgst igst pieces_in_box supplier_part_no purchase_item_id'),
      // The cloud's spelling.
      quantity_recieved: line.quantity_received,
    }) satisfies BookFields<'purchase_items', 'purchase_id'>;
  // Lines hang on the local id of the purchase, not on its `remote_id`.
  const lines = await partsOf(exec, 'purchase_items', 'purchase_id', purchase.id);
  // `Promise.all` keeps the order of the lines. If one of them can't be built, the whole record
  // fails, so a bill is never sent with some lines missing.
  return {
    ...pick(purchase, 'reference_no supplier warehouse_id date note status created_by'),
    supplier_id: await refs.party(purchase, 'supplier_id'),
    purchase_items: await Promise.all(lines.map(lineRecord)),
  };
}
