import { z } from 'zod';
import { getItemById, getItemPack, getItemUnitFactor, isDraftStored } from '#data/books';
import { dropDraft, releaseDraft, takeDraft } from '#data/drafts/drafts';
import { notify } from '#kit/toasts/notify';
import type { DraftAuthor, WantedDraft } from '#shared/drafts/drafts';
import type { Fields } from '#shared/erp/checks/values';
import type { ItemRow } from '#shared/records/items';
import type { StoredPaymentMethod } from '#shared/records/money';
import type { BillDraft } from './draft';
import { withResolvedParty } from './party';
import { isBoxRow, type CartRow } from './rows';

const text = z.string();
const orNull = <Value>(value: z.ZodType<Value>) => value.nullable();

const row: z.ZodType<CartRow> = z.lazy(() => z.object(ROW_FIELDS));

const ROW_FIELDS: Fields<CartRow> = {
  key: text,
  itemId: orNull(z.number()),
  item: text,
  qty: text,
  unit: text,
  unitId: orNull(z.number()),
  conversionFactor: z.number().optional(),
  price: text,
  priceEdited: z.boolean(),
  priceHeld: z.boolean().optional(),
  image: orNull(text),
  boxPack: orNull(z.number()),
  baseUnit: orNull(text),
  taxId: text,
  taxRate: z.number().optional(),
  discountPct: text,
  batch: text,
  serial: text,
  qtyTyped: z.boolean().optional(),
  exp: text,
  mfg: text,
  model: text,
  size: text,
  typedOver: row.optional(),
  listPrice: text.optional(),
  storedLine: z.number().optional(),
};

/** All that a draft consists of while it is entered, to check one that comes back. */
export const BILL_FIELDS: Fields<BillDraft> = {
  id: text,
  number: z.number(),
  ref: text.optional(),
  paymentMethod: z.custom<StoredPaymentMethod>((value) => typeof value === 'string'),
  // Only a stored bill has it, and no edit is kept.
  paidBefore: z.undefined().optional(),
  bankAccountId: orNull(z.number()),
  party: text,
  partyId: orNull(z.number()),
  phone: text,
  rows: z.array(row).min(1),
  lastAddedKey: orNull(text),
  pricedFor: orNull(z.number()),
  discountPct: text,
  exactDiscountPct: z.number().optional(),
  taxId: text,
  taxRate: z.number().optional(),
  received: text,
  receivedTouched: z.boolean(),
  date: text,
  roundOff: z.boolean(),
  terms: text,
  description: text,
  imageName: text,
  docName: text,
};

export interface KeptBill<Draft> {
  draft: Draft;
  author: DraftAuthor;
}

/**
 * A bill that was being entered when its screen went, whether the user looked at another page, signed out, or something
 * crashed. The user is told of one that was stored at the last moment, and of one that can't be read any more.
 */
export async function takeKeptBill<Draft extends BillDraft>(
  wanted: WantedDraft,
  schema: z.ZodType<Draft>,
): Promise<KeptBill<Draft> | undefined> {
  for (;;) {
    const kept = await takeDraft(wanted);
    if (!kept) return undefined;
    const { id, author, content } = kept;
    try {
      const isStored = await isDraftStored(id);
      const { data: draft } = schema.safeParse(content);
      // By another id, which somebody has put into it, it could pass for stored when it is saved.
      if (!isStored && draft) return { draft: lookedUpAnew({ ...draft, id }), author };
      dropDraft(id);
      notify(isStored ? STORED : LOST);
    } catch {
      // Nobody knows whether it was stored, so it waits until the books answer again.
      releaseDraft(id);
      return undefined;
    }
  }
}

const STORED = {
  title: 'Saved before TAVO stopped',
  body: "What was open here is in the books. Don't enter it again.",
  intent: 'warning',
} as const;

const LOST = {
  title: 'What was open here is lost',
  body: "It was entered before TAVO stopped, and can't be read any more. Enter it again.",
  intent: 'error',
} as const;

/** No party has this id, so all rows get the prices of today. */
const NOBODY = -1;

/** The books may have changed since. An item that is gone leaves its name, for which another one can be picked. */
const lookedUpAnew = <Draft extends BillDraft>(draft: Draft): Draft => ({
  ...withResolvedParty(draft),
  rows: draft.rows.map((row) => {
    const item = getItemById(row.itemId);
    return item ? inPacksOfToday(row, item) : { ...row, itemId: null };
  }),
  pricedFor: NOBODY,
});

/**
 * A carton that gets the price of today also takes off the stock what it holds today. One of an item that has none any
 * more holds what it did.
 */
const inPacksOfToday = (row: CartRow, item: ItemRow): CartRow =>
  isBoxRow(row)
    ? { ...row, boxPack: getItemPack(item)?.size ?? row.boxPack }
    : { ...row, conversionFactor: getItemUnitFactor(item, row.unitId) };
