/*
 * Compares the speed of lookups in a large set of books with that in a small one. Each round
 * hydrates the books with generated rows, then times a fixed series of lookups by id, text and
 * reference. The books have to be filled first, because a lookup that finds nothing throws.
 */
import { applyHydration, getItemById, getItemsByText, getPartyById, getTxnByRef } from '../renderer/src/data';
import { noBooks, type UnnumberedTxn } from '../src/shared/erp/delta';
import type { ItemRow } from '../src/shared/erp/items';
import type { PartyRow } from '../src/shared/erp/parties';
import { medianTime, type Benchmark } from './benchmark';

const upTo = <Row>(count: number, make: (id: number) => Row): Row[] => Array.from({ length: count }, (_, index) => make(index + 1));

const party = (id: number): PartyRow => ({
  ...{ id, name: `Party ${id}`, phone: '', openingBalance: 0, balance: 0, type: 'customer', email: '', gstin: '', address: '' },
});
const item = (id: number): ItemRow => ({
  ...{ id, name: `Item ${id}`, kind: 'product', categoryId: 1, unitId: 1, saleUnitId: null, purchaseUnitId: null, secondaryUnitId: null },
  ...{ conversionRate: null, brandId: null, salePrice: 10, purchasePrice: 8, stock: 100, barcode: `890${id}`, itemCode: `890${id}`, pctCode: '' },
  ...{ modelNumber: '', size: '', altBarcodes: [], boxBarcode: '', barcodeSymbology: 'code128', packQty: null, boxPrice: null, packCost: null },
  ...{ mrp: null, mrpDiscPercent: null, isWholesaleEnabled: false, wholesalePrice: null, minWholesaleQty: null, expiryDate: null, mfgDate: null },
  ...{ description: '', custom: { field1: '', field2: '', field3: '' }, image: null, bom: [], batches: [], serials: [] },
});
const sale = (pk: number, items: number, parties: number): UnnumberedTxn => ({
  ...{ docKey: 'sale-invoices', type: 'Sale Invoice', ref: `INV-${pk}`, date: '01/01/2024', partyId: pk % parties, itemId: (pk % items) + 1 },
  items: upTo(3, (line) => ({ itemId: ((pk * line) % items) + 1, qty: 1, unitId: 1, price: 10 })),
  ...{ total: 30, balance: 0, paymentMethod: 'cash', __src: { table: 'sales', pk } },
});

/** Fills the mirror with a shop. */
function openShop(sales: number, items: number, parties: number): void {
  applyHydration({
    ...noBooks().data,
    parties: upTo(parties, party),
    items: upTo(items, item),
    ledger: upTo(sales, (pk) => ({ id: pk, ...sale(pk, items, parties) })),
  });
}

/** Looks some records up in every way that a scan does. */
function lookUp(): void {
  for (let n = 0; n < 2_000; n++) {
    // Steps of 7 visit all ids from 1 to 100 in a scattered order (1, 8, 15 and so on), 20 times
    // over, as 7 and 100 share no factor. Both shops have these ids, so both do the same lookups.
    const id = 1 + ((n * 7) % 100);
    if (!getItemById(id) || !getPartyById(id) || !getItemsByText(`890${id}`)[0] || !getTxnByRef(`INV-${id}`)) throw new Error('Not found');
  }
}

async function timeIn(sales: number, items: number, parties: number): Promise<number> {
  openShop(sales, items, parties);
  return medianTime(lookUp, 101, 100);
}

export const benchmarks: Benchmark[] = [
  {
    name: 'mirror: lookups with 50,000 sales against 500',
    limit: 2,
    measure: async () => {
      // One after the other, since both shops fill the same books. The result is a ratio: 3 ms
      // against 2 ms gives 1.5.
      const small = await timeIn(500, 100, 100);
      return (await timeIn(50_000, 10_000, 2_000)) / small;
    },
  },
];
