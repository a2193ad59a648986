import type { ErpExecutor } from '../../db/executor';
import { buildTaxInvoicePayloadFromSale, type TaxInvoicePayload } from '../../tax/invoice';
import { SALES } from './documents';
import { keysOfHistory } from './history';
import { hydrateItems } from './items';
import { hydrateParties } from './masterData';
import { read } from './reading';

/** What the tax authority is to hear of a sale. Undefined if it has heard of it, or needn't: no sale is reported twice. */
export async function readUnreportedSale(exec: ErpExecutor, ref: string): Promise<TaxInvoicePayload | undefined> {
  const { sales: keys } = await keysOfHistory(exec, { kind: 'sale', ref });
  const { sales } = await read(exec, SALES, keys);
  const sale = sales.find((one) => one.taxAuthorityStatus === 'pending' && !one.taxAuthorityError);
  if (!sale) return undefined;
  const itemIds = sale.items.map(({ itemId }) => itemId);
  const [party] = await hydrateParties(exec, [sale.partyId]);
  return buildTaxInvoicePayloadFromSale(sale, { items: await hydrateItems(exec, itemIds), party });
}
