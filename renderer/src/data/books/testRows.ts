import type { UnnumberedTxn } from '#shared/erp/delta';
import type { LedgerDocKey, LedgerTxnRow } from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import { eachPartyText, type PartyRow } from '#shared/records/parties';
import { DOC_KINDS } from '#shared/rules/documentKinds';

type Named<Row> = Partial<Row> & { id: number; name: string };

/** A product as the mirror holds it, with nothing filled in but what is given. */
export const testItem = (fields: Named<ItemRow>): ItemRow => ({
  kind: 'product',
  categoryId: null,
  unitId: null,
  saleUnitId: null,
  purchaseUnitId: null,
  secondaryUnitId: null,
  conversionRate: null,
  brandId: null,
  salePrice: 0,
  purchasePrice: 0,
  isPriceOfBill: false,
  stock: 0,
  barcode: '',
  itemCode: '',
  pctCode: '',
  modelNumber: '',
  size: '',
  altBarcodes: [],
  boxBarcode: '',
  barcodeSymbology: 'code128',
  packQty: null,
  boxPrice: null,
  packCost: null,
  mrp: null,
  mrpDiscPercent: null,
  isWholesaleEnabled: false,
  wholesalePrice: null,
  minWholesaleQty: null,
  expiryDate: null,
  mfgDate: null,
  description: '',
  custom: { field1: '', field2: '', field3: '' },
  image: null,
  bom: [],
  batches: [],
  serials: [],
  ...fields,
});

/** A customer as the mirror holds them, with nothing filled in but what is given. */
export const testParty = (fields: Named<PartyRow>): PartyRow => ({
  ...eachPartyText(() => ''),
  openingBalance: 0,
  balance: 0,
  type: 'customer',
  ...fields,
});

/** A paid document of party 1, or a return on its account, as it travels, with nothing else filled in but what is given. */
export const testTxn = (docKey: LedgerDocKey, pk: number, rest: Partial<LedgerTxnRow> = {}): UnnumberedTxn => ({
  docKey,
  type: DOC_KINDS[docKey].txnTitle,
  ref: `${docKey}-${pk}`,
  date: '01/01/2024',
  partyId: 1,
  itemId: rest.items?.[0]?.itemId ?? null,
  items: [],
  total: 100,
  paid: docKey.endsWith('return') ? 0 : (rest.total ?? 100),
  paymentMethod: 'cash',
  __src: { table: DOC_KINDS[docKey].table, pk },
  ...rest,
});
