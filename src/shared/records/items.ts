import type { StoredImageRef } from '../images/storedImageRef';

export interface CategoryRow {
  id: number;
  name: string;
}

export interface BrandRow {
  id: number;
  name: string;
}

export interface UnitRow {
  id: number;
  full: string;
  short: string;
}

/** One big unit is `factor` small units. */
export interface UnitConversionRow {
  id: number;
  bigUnitId: number;
  factor: number;
  smallUnitId: number;
}

export interface BomLine {
  id: number;
  lineType: 'material' | 'cost';
  rawMaterialId: number | null;
  label: string;
  /** In the material's base unit. */
  qty: number | null;
  unitId: number | null;
  /** Whether it was entered in the material's second unit, as 10 g of a butter that is counted in kg. */
  isInSecondUnit: boolean;
  pricePerUnit: number | null;
  cost: number;
}

export interface BatchLine {
  id: number;
  batchNo: string;
  qty: number;
}

export interface SerialLine {
  id: number;
  serialNo: string;
  /** Whether a customer has that piece now. */
  isSold: boolean;
}

export interface CustomItemFields {
  field1: string;
  field2: string;
  field3: string;
}

export const CUSTOM_FIELDS = ['field1', 'field2', 'field3'] as const;
export const CUSTOM_LABELS = { field1: 'Custom Field 1', field2: 'Custom Field 2', field3: 'Custom Field 3' } as const;

/** A product or service. Stock and prices count in its base unit, `unitId`. */
export interface ItemRow {
  id: number;
  name: string;
  kind: 'product' | 'service';
  categoryId: number | null;
  unitId: number | null;
  saleUnitId: number | null;
  purchaseUnitId: number | null;
  secondaryUnitId: number | null;
  /** How many secondary units make one base unit, whatever they are called: a twelfth of a carton that holds 12. */
  conversionRate: number | null;
  brandId: number | null;
  salePrice: number;
  purchasePrice: number;
  /** Whether nobody has typed that: it is what one came to in the latest bill, after discounts and with what was free. */
  isPriceOfBill: boolean;
  /** Null for a service. */
  stock: number | null;
  barcode: string;
  itemCode: string;
  pctCode: string;
  modelNumber: string;
  size: string;
  altBarcodes: string[];
  boxBarcode: string;
  barcodeSymbology: string;
  /** How many base units the box holds that `boxBarcode` is on. Null where the second unit says so, or nobody has. */
  packQty: number | null;
  /** What a whole box costs, if somebody typed that. Otherwise it costs what is in it. */
  boxPrice: number | null;
  packCost: number | null;
  mrp: number | null;
  mrpDiscPercent: number | null;
  isWholesaleEnabled: boolean;
  wholesalePrice: number | null;
  minWholesaleQty: number | null;
  expiryDate: string | null;
  mfgDate: string | null;
  description: string;
  custom: CustomItemFields;
  image: StoredImageRef | null;
  bom: BomLine[];
  batches: BatchLine[];
  serials: SerialLine[];
}

/** What is left of a deleted item that had a purchase price. */
export type GoneItem = Pick<ItemRow, 'id' | 'purchasePrice'>;

/** A kurta that comes in four sizes is four items of one name. Many shops have written the size into the name. */
export const nameWithSize = ({ name, modelNumber, size }: Pick<ItemRow, 'name' | 'modelNumber' | 'size'>): string =>
  [name, ...[modelNumber, size].filter((part) => part && !saysWhole(name, part))].join(' ');

/** Whether a name has these words in it. The M of "Men's Shirt" is no size. */
export const saysWhole = (name: string, words: string): boolean => spaced(name).includes(spaced(words));
const spaced = (text: string): string => ` ${text.replace(/[\s,()[\]-]+/g, ' ').trim()} `;

/** An item as the forms hand it over to be stored. What is left out is stored empty. */
export interface ItemInput extends Partial<
  Omit<ItemRow, 'id' | 'name' | 'isPriceOfBill' | 'custom' | 'bom' | 'batches' | 'serials'>
> {
  name: string;
  custom?: Partial<CustomItemFields>;
  bom?: (Partial<BomLine> & Pick<BomLine, 'lineType'>)[];
  batches?: (Partial<BatchLine> & Pick<BatchLine, 'batchNo'>)[];
  serials?: (Partial<SerialLine> & Pick<SerialLine, 'serialNo'>)[];
}

/** The fields of an item that an edit changes. All others stay as they are stored. */
export type ItemChanges = Partial<ItemInput>;

/** An edit of an item. `itemEditOf` makes one. */
export interface ItemEdit {
  id: number;
  changes: ItemChanges;
  opened: OpenedItem;
  countedAt?: CountedAt;
}

/** When somebody typed the stock; just now when absent. What was moved since comes on top. */
export type CountedAt = number;

/** What an edit's form showed when it opened, by which what was entered is understood. */
export interface OpenedItem extends Pick<
  ItemRow,
  | 'itemCode'
  | 'altBarcodes'
  | 'salePrice'
  | 'purchasePrice'
  | 'packQty'
  | 'boxPrice'
  | 'packCost'
  | 'mrp'
  | 'mrpDiscPercent'
  | 'wholesalePrice'
  | 'minWholesaleQty'
> {
  /** Null when the form showed none, as for a service. */
  stock: number | null;
  batches: NonNullable<ItemInput['batches']>;
  serials: NonNullable<ItemInput['serials']>;
}

/** What a bulk update or a count changes of an item. */
export interface ItemFigures {
  id: number;
  salePrice?: number;
  purchasePrice?: number;
  /** The prices that the new ones were typed over. */
  was?: { salePrice?: number; purchasePrice?: number };
  /** As somebody has counted it. */
  stock?: number;
  countedAt?: CountedAt;
  /** Why it was counted. */
  reason?: string;
}

/** One line of a stock adjustment, with what its header says. */
export interface AdjustmentRow {
  id: number;
  adjustmentId: number;
  itemId: number;
  date: string;
  qty: number;
  type: string;
  warehouseId: number | null;
  referenceNo: string;
  reason: string;
  note: string;
}
