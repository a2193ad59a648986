import { isAlike } from '#basics/isAlike';
import { isRoundedOff, type BillDraft } from './draft';
import { isBlank, type CartRow } from './rows';

/** Whether the user has typed or chosen anything in a bill since it stood as in `start`. */
export const isTypedInto = (draft: BillDraft, start: BillDraft): boolean => !isAlike(typedIn(draft), typedIn(start));

/** Leaves out what the bill works out or looks up by itself, such as names, pictures and its number. */
const typedIn = (draft: BillDraft) => [
  draft.partyId || draft.party.trim(),
  [draft.phone, draft.paymentMethod, draft.bankAccountId, draft.received, draft.date, isRoundedOff(draft)],
  [draft.discountPct, draft.taxId, draft.terms, draft.description, draft.imageName, draft.docName],
  draft.rows.filter((row) => !isBlank(row)).map(typedInRow),
];

const typedInRow = (row: CartRow) => [
  row.itemId ?? row.item.trim(),
  [row.qty, row.unit, row.price, row.discountPct, row.taxId],
  [row.batch, row.serial, row.exp, row.mfg],
];
