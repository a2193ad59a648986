import type { Phase } from '#forms/bill';

/** The steps from Save to the receipt. Before and after them, the sale is being entered. */
export const PHASES = {
  /** Save was pressed before the party's own prices had been read. */
  readingPrices: { saving: true, takesItems: false, prompts: false },
  /** Save was pressed, and the cashier is asked whether the typed prices become the items' prices. */
  askingAboutPrices: { saving: false, takesItems: false, prompts: true },
  /** Until the sale is stored or refused. Storing it lowers the stock, and its own rows must not warn of that. */
  storing: { saving: true, takesItems: false, prompts: false },
  /** Until the tax authority has answered. The cart is already that of the next sale. */
  reporting: { saving: true, takesItems: true, prompts: true },
} satisfies Record<string, Phase>;
