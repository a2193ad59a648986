import type { BillFigures } from '#shared/rules/bill';
import type { BillDraft } from './draft';
import type { BillFault } from './faults';
import type { FigureMeaning } from './lookups';
import type { PriceChange } from './priceChanges';
import type { Prompts } from './prompts';
import type { CartRow } from './rows';

/** A dialog that the user opened with a button or in a picker. The others open because of the bill's state. */
type OpenDialog = 'settings' | 'party' | 'bank' | 'payment' | { taxAddRowKey: string | null };

/** The search box and the open dialogs while a bill is entered. None of it is stored with the bill. */
export interface EntryState extends Prompts {
  /** The text of the search box. */
  search: string;
  opened: OpenDialog | null;
  /** From Save until the tax authority has answered. The buttons that save are off meanwhile. */
  saving: boolean;
  /** Whether the bill is stored, and only the answer of the tax authority is still to come. */
  awaitsAuthority: boolean;
  /** The reason for the open form of a new item: a code or name that no item has, or a row. */
  newItemFor: { pendingBarcodeValue: string } | { pendingName: string } | { pendingItemRowKey: string } | null;
  /** A figure that can mean several things, while it is asked which. */
  ofWhich: { figure: string; meanings: readonly FigureMeaning[]; answer: (meant?: FigureMeaning) => void } | null;
  /** The item of which a box was scanned, by this code, while it is asked how many that holds. */
  boxSizeFor: { itemId: number; code: string } | null;
  /** The row of which it is asked whether it goes. */
  confirmDeleteRowKey: string | null;
  /** The typed prices of which it is asked whether they become the items' prices. */
  priceUpdateChanges: readonly PriceChange[] | null;
  /** What is unlikely about the bill, while it is asked whether that is meant. */
  doubt: BillFault | null;
  /** The product of which there isn't enough to save the sale. Only the checkout looks at that. */
  outOfStockItemName: string | null;
  /** What kept the bill from being saved, until that is put right. */
  fault: BillFault | null;
}

export const NOTHING_GOING_ON: EntryState = {
  search: '',
  opened: null,
  saving: false,
  awaitsAuthority: false,
  newItemFor: null,
  ofWhich: null,
  boxSizeFor: null,
  confirmDeleteRowKey: null,
  serialPickerRowKey: null,
  lowStockRowKey: null,
  priceUpdateChanges: null,
  doubt: null,
  outOfStockItemName: null,
  fault: null,
};

/** Why a draft takes no changes, if so: it is on its way to the books, or the user may only look at it. */
export type Lock = 'saving' | 'rights' | null;

/** Everything that the views of a bill show. Each change makes a new one. */
export interface BillState<Draft extends BillDraft = BillDraft> extends EntryState {
  /** The draft that is shown. */
  draft: Draft;
  /** One for each tab of the editor, the shown one among them. The checkout has only that one. */
  drafts: readonly Draft[];
  figures: BillFigures<CartRow>;
  lock: Lock;
}
