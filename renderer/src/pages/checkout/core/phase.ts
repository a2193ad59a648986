import type { PriceChange } from '#forms/bill';

/** Where a sale is on its way from the first scan to the receipt. After the last phase comes the first again. */
export type Phase =
  | { kind: 'entering' }
  /** Save was pressed before the party's own prices had been read. */
  | { kind: 'readingPrices' }
  /** Save was pressed, and the cashier is asked whether the typed prices become the items' prices. */
  | { kind: 'askingAboutPrices'; changes: readonly PriceChange[] }
  /** Until the sale is in the database, or was refused. */
  | { kind: 'storing' }
  /** Until the tax authority has answered. The cart is the next sale's already. */
  | { kind: 'reporting' };

interface PhaseRules {
  /** Save does nothing meanwhile. */
  saving: boolean;
  /** Else what is scanned waits for its turn. */
  takesItems: boolean;
  /** Whether a row may bring up its serial picker or its low-stock notice. */
  prompts: boolean;
}

export const PHASES: Record<Phase['kind'], PhaseRules> = {
  entering: { saving: false, takesItems: true, prompts: true },
  readingPrices: { saving: true, takesItems: false, prompts: false },
  askingAboutPrices: { saving: false, takesItems: false, prompts: true },
  // A sale that was just stored has lowered the stock, which is no news for its own rows.
  storing: { saving: true, takesItems: false, prompts: false },
  reporting: { saving: true, takesItems: true, prompts: true },
};
