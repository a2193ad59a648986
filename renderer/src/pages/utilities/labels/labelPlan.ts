import { getItemPack, getUsualPrice, fullName, packOf, priceRs, type ItemRow } from '#data/books';
import { isBoxScan } from '#forms/bill/lookups';
import { priceOfOne } from '#shared/rules/amounts';
import { barsWidthMm, type Label, type LabelSize } from '#shared/printing/labelPage';
import {
  labelCodeOf,
  misreading,
  storedCodesOf,
  type BarcodeType,
  type LabelCode,
  type StoredCode,
} from './labelCodes';

/** The user's choices, as the form holds them. */
export interface LabelChoices {
  /** Nothing chosen, or an item that is gone, means the first one. */
  itemId?: number;
  /** Nothing chosen, or a code that is gone, means the item's first one. */
  storedCode?: string;
  type: BarcodeType;
  quantity: string;
  size: LabelSize;
  showsName: boolean;
  showsPrice: boolean;
  showsCode: boolean;
  showsNote: boolean;
  note: string;
}

export const FIRST_CHOICES: LabelChoices = {
  type: 'CODE128',
  quantity: '6',
  size: '38 × 25 mm',
  showsName: true,
  showsPrice: true,
  showsCode: true,
  showsNote: false,
  note: '',
};

/** One label as it will be printed, with `count` of them. */
export interface LabelPlan {
  item: ItemRow;
  storedCodes: readonly StoredCode[];
  storedCode: string | undefined;
  code: LabelCode;
  /** Nobody has said how many the box holds whose code is printed. */
  lacksBoxSize: boolean;
  warning: string | undefined;
  texts: Omit<Label, 'image'>;
  count: number;
}

export function planLabels(item: ItemRow, choices: LabelChoices): LabelPlan {
  const storedCodes = storedCodesOf(item);
  const storedCode = (storedCodes.find(({ code }) => code === choices.storedCode) ?? storedCodes[0])?.code;
  const code = labelCodeOf(item, choices.type, storedCode);
  return {
    item,
    storedCodes,
    storedCode,
    code,
    lacksBoxSize: unpriced(item, storedCode) !== undefined,
    warning: unpriced(item, storedCode) ?? misreading(choices.type, code, storedCode) ?? tooFine(code, choices.size),
    texts: {
      name: choices.showsName ? fullName(item) : undefined,
      code: choices.showsCode ? code.shown : undefined,
      price: choices.showsPrice ? priceOf(item, storedCode) : undefined,
      note: choices.showsNote ? choices.note : undefined,
    },
    count: labelCountOf(choices.quantity),
  };
}

/** What the till charges for the code. Below a rupee it isn't rounded off, or the label of a gram would say that it is free. */
function priceOf(item: ItemRow, code = ''): string | undefined {
  if (unpriced(item, code)) return undefined;
  const price = isBoxScan(item, code) ? getUsualPrice(item, packOf(item)) : priceOfOne(item.salePrice);
  return priceRs(price);
}

const unpriced = (item: ItemRow, code = ''): string | undefined =>
  isBoxScan(item, code) && !getItemPack(item)
    ? 'These labels show no price, as nobody has said how many this box holds.'
    : undefined;

/** Most label printers have 8 dots to the millimetre, and blur bars of much less than two. */
const FINEST_BAR_MM = 0.21;

const tooFine = (code: LabelCode, size: LabelSize): string | undefined =>
  code.kind === 'bars' && barsWidthMm(size) / code.modules.length < FINEST_BAR_MM
    ? `This code is long for a label of ${size}: many printers blur bars this fine. Choose a wider label or QR.`
    : undefined;

/** A sheet has as many. */
export const MOST_LABELS = 24;

/** How many labels a typed quantity asks for. */
export const labelCountOf = (quantity: string): number =>
  Math.min(MOST_LABELS, Math.max(1, Math.floor(Number(quantity)) || 1));
