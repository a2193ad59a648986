import type { Phase } from '#forms/bill';

/** Where a sale is on its way from the first scan to the receipt, when it isn't being entered. */
export const PHASES = {
  /** Save was pressed before the party's own prices had been read. */
  readingPrices: { saving: true, takesItems: false, prompts: false },
  /** Save was pressed, and the cashier is asked whether the typed prices become the items' prices. */
  askingAboutPrices: { saving: false, takesItems: false, prompts: true },
  /**
   * Until the sale is in the database, or was refused. A sale that was just stored has lowered the stock, which is no
   * news for its own rows.
   */
  storing: { saving: true, takesItems: false, prompts: false },
  /** Until the tax authority has answered. The cart is the next sale's already. */
  reporting: { saving: true, takesItems: true, prompts: true },
} satisfies Record<string, Phase>;
