import type { Rights } from '#data/rights/rights';
import type { ToastMessage } from '#kit/toasts/notify';
import type { BillFigures } from '#shared/rules/bill';
import type { BillKind } from './billKinds';
import type { BillDraft } from './draft';
import type { PriceChange } from './priceChanges';
import type { AnsweredRows, Prompts } from './prompts';
import type { CartRow, RowTerms } from './rows';
import type { Turns } from './turns';

/** What entering a bill needs of the screen around it. */
export interface EntryServices {
  notify(message: ToastMessage): void;
  /** The rights of whoever is signed in at that moment. */
  can: Rights['can'];
  /** Moves the focus to the search box. */
  focusSearch(): void;
}

/** What goes on around a bill while it is entered, and is no part of it. */
export interface EntryState extends Prompts {
  /** The text of the search box. */
  search: string;
  /** From Save until the tax authority has answered. Save does nothing meanwhile. */
  saving: boolean;
  /** What the open form for a new item is for: a code that no item has, or a row. */
  newItemFor: { pendingBarcodeValue: string } | { pendingItemRowKey: string } | null;
  /** The row that waits for the answer whether it goes. */
  confirmDeleteRowKey: string | null;
  /** The typed prices of which it is asked whether they become the items' prices. */
  priceUpdateChanges: readonly PriceChange[] | null;
}

export const NOTHING_GOING_ON: EntryState = {
  search: '',
  saving: false,
  newItemFor: null,
  confirmDeleteRowKey: null,
  serialPickerRowKey: null,
  lowStockRowKey: null,
  priceUpdateChanges: null,
};

/** Everything that the views of a bill show. Each change makes a new one. */
export interface BillState<Draft extends BillDraft = BillDraft> extends EntryState {
  draft: Draft;
  figures: BillFigures<CartRow>;
}

/** The checkout or the editor, as the operations that they share see it. */
export interface BillKeeper<Draft extends BillDraft> {
  kind: BillKind;
  services: EntryServices;
  turns: Turns;
  answered: AnsweredRows;
  state(): BillState<Draft>;
  set(patch: Partial<EntryState>): void;
  /** Changes the draft, and shows it with everything that follows from it. */
  change(to: (draft: Draft) => Draft, patch?: Partial<EntryState>): void;
  /** The same for keys typed into a box, which may turn out to be a scanner's. */
  type(to: (draft: Draft) => Draft): void;
  termsFor(draft: Draft): RowTerms;
}
