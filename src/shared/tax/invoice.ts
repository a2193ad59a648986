import type { LedgerLine, LedgerTxnRow } from '../records/documents';
import type { ItemRow } from '../records/items';
import type { StoredPaymentMethod } from '../records/money';
import type { PartyRow } from '../records/parties';
import { costOf } from '../rules/amounts';
import { pad2 } from '../rules/dates';
import type { ScreenSettings } from '../settings/settings';

/** A saved sale in a form of our own, from which each authority's invoice is made. */
export interface TaxInvoicePayload {
  usin: string;
  /** The moment of reporting, whatever date the sale bears. */
  dateTime: string;
  paymentMethod: StoredPaymentMethod;
  buyer: { name: string; phone?: string; ntn?: string; cnic?: string };
  totalSaleValue: number;
  totalTaxCharged: number;
  totalQuantity: number;
  totalDiscount: number;
  totalBillAmount: number;
  items: TaxInvoiceItem[];
}

export interface TaxInvoiceItem {
  itemCode: string;
  itemName: string;
  pctCode: string;
  quantity: number;
  taxRate: number;
  saleValue: number;
  discount: number;
  taxCharged: number;
  totalAmount: number;
}

/** The result of reporting a sale. With `mayBeReported` nobody knows whether the authority took it. */
export type TaxSubmitResult =
  | { ok: true; invoiceNumber: string; raw?: unknown }
  | { ok: false; error: string; mayBeReported?: boolean; raw?: unknown };

export type TaxSettings = Pick<ScreenSettings, 'taxIntegration' | 'vals'>;

export interface TaxAdapter {
  submitInvoice(payload: TaxInvoicePayload, settings: TaxSettings, send?: typeof fetch): Promise<TaxSubmitResult>;
}

export function buildTaxInvoicePayloadFromSale(
  sale: LedgerTxnRow,
  { items, party }: { items: readonly ItemRow[]; party: PartyRow | undefined },
): TaxInvoicePayload {
  return {
    usin: sale.ref,
    dateTime: nowDateTimeString(),
    paymentMethod: sale.paymentMethod,
    buyer: {
      name: party?.name || sale.partyName || 'Walk-in Customer',
      ...(party?.phone && { phone: party.phone }),
      ...(party?.gstin && { ntn: party.gstin }),
    },
    totalSaleValue: sale.subtotal ?? sale.total,
    totalTaxCharged: sale.tax ?? 0,
    totalQuantity: sale.items.reduce((sum, { qty }) => sum + qty, 0),
    totalDiscount: sale.discount ?? 0,
    totalBillAmount: sale.total,
    items: sale.items.map((line) =>
      describeLine(
        line,
        items.find(({ id }) => id === line.itemId),
        sale.taxRate ?? 0,
      ),
    ),
  };
}

/** The authorities take the document's rate on each line, and its tax and discount only in the totals. */
function describeLine({ qty, price }: LedgerLine, item: ItemRow | undefined, taxRate: number): TaxInvoiceItem {
  const saleValue = costOf(qty, price);
  return {
    itemCode: item?.itemCode || item?.barcode || '',
    itemName: item?.name ?? '',
    pctCode: item?.pctCode ?? '',
    quantity: qty,
    taxRate,
    saleValue,
    discount: 0,
    taxCharged: 0,
    totalAmount: saleValue,
  };
}

/** Local time as "2026-12-26 18:05:09". */
function nowDateTimeString(): string {
  const now = new Date();
  const date = [now.getFullYear(), pad2(now.getMonth() + 1), pad2(now.getDate())].join('-');
  return `${date} ${[now.getHours(), now.getMinutes(), now.getSeconds()].map(pad2).join(':')}`;
}
