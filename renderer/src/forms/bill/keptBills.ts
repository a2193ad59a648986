import { z } from 'zod';
import { chargedRs, getPartyById, isDraftStored, tellWhetherStored } from '#data/books';
import { dropDraft, releaseDraft, takeDraft } from '#data/drafts/drafts';
import { notify } from '#kit/toasts/notify';
import type { DraftAuthor, WantedDraft } from '#shared/drafts/drafts';
import type { Fields } from '#shared/erp/checks/values';
import type { StoredPaymentMethod } from '#shared/records/money';
import type { BillDraft } from './draft';
import { withResolvedParty } from './party';
import { asOfToday, type CartRow } from './rows';

/** Nobody types a longer one, and a page that looks for figures in it would stand still. */
const text = z.string().max(5000);
const orNull = <Value>(value: z.ZodType<Value>) => value.nullable();

/** What only stored bills have, and what the books tell anew. Whoever left the bill could have written anything there. */
const notKept = z.undefined().catch(undefined);

const ROW_FIELDS: Fields<CartRow> = {
  key: text,
  itemId: orNull(z.number()),
  item: text,
  qty: text,
  unit: text,
  unitId: orNull(z.number()),
  conversionFactor: notKept,
  price: text,
  priceEdited: z.boolean(),
  priceHeld: notKept,
  boxPack: orNull(z.number()),
  baseUnit: orNull(text),
  taxId: text,
  taxRate: notKept,
  discountPct: text,
  batch: text,
  serial: text,
  qtyTyped: z.boolean().optional(),
  had: z.number().optional(),
  exp: text,
  mfg: text,
  typedOver: notKept,
  listPrice: notKept,
  storedLine: notKept,
  mrp: notKept,
};

/** All that a new draft consists of while it is entered, to check one that comes back. */
export const BILL_FIELDS: Fields<BillDraft> = {
  id: text,
  number: z.number(),
  ref: notKept,
  paymentMethod: z.custom<StoredPaymentMethod>((value) => typeof value === 'string'),
  paidBefore: notKept,
  soldRows: notKept,
  bankAccountId: orNull(z.number()),
  party: text,
  partyId: orNull(z.number()),
  phone: text,
  rows: z.array(z.object(ROW_FIELDS)).min(1),
  lastAddedKey: orNull(text),
  pricedFor: orNull(z.number()),
  discountPct: text,
  exactDiscountPct: notKept,
  taxId: text,
  taxRate: notKept,
  received: text,
  receivedTouched: z.boolean(),
  isRestOwed: z.boolean().optional(),
  date: text,
  roundOff: z.boolean().optional(),
  terms: text,
  description: text,
  imageName: text,
  docName: text,
};

export interface KeptBill<Draft> {
  draft: Draft;
  author: DraftAuthor;
}

/** By which its author knows it again. A payment has a party instead of items. */
export function describeBill({ rows, party }: BillDraft, total: number): string {
  const [first = party, ...more] = rows.map(({ item }) => item).filter(Boolean);
  const content = more.length > 0 ? `${first} and ${more.length} more` : first;
  return [content, chargedRs(total)].filter(Boolean).join(', ');
}

/**
 * A bill that was being entered when its screen went, whether the user looked at another page, signed out, or something
 * crashed: the person's own, else one of somebody else. They are told of their own that was stored at the last moment, and of one
 * that can't be read any more.
 */
export async function takeKeptBill<Draft extends BillDraft>(
  { place, authorId }: Pick<WantedDraft, 'place' | 'authorId'>,
  schema: z.ZodType<Draft>,
): Promise<KeptBill<Draft> | undefined> {
  for (;;) {
    const kept = await takeDraft({ place, authorId });
    if (!kept) return undefined;
    const { id, author, content } = kept;
    try {
      const isStored = await isDraftStored(id);
      const { data: draft } = schema.safeParse(content);
      // By another id, which somebody has put into it, it could pass for stored when it is saved.
      if (!isStored && draft) return { draft: lookedUpAnew({ ...draft, id }), author };
      dropDraft(id);
      if (!isStored) notify(LOST);
      else if (await isDraftStored(id, true)) tellWhetherStored('What was open here', true);
    } catch {
      // Nobody knows whether it was stored, so it waits until the books answer again.
      releaseDraft(id);
      return undefined;
    }
  }
}

const LOST = {
  title: 'What was open here is lost',
  body: "It was entered before TAVO stopped, and can't be read any more. Enter it again.",
  intent: 'error',
} as const;

/** No party has this id, so all rows get the prices of today. */
const NOBODY = -1;

/**
 * The books may have changed since, and a bill may say that it sells one thing to one party and name others by their ids. So
 * it shows what they are called today.
 */
const lookedUpAnew = <Draft extends BillDraft>(draft: Draft): Draft => ({
  ...withResolvedParty({ ...draft, party: getPartyById(draft.partyId)?.name ?? draft.party }),
  rows: draft.rows.map(asOfToday),
  pricedFor: NOBODY,
});
