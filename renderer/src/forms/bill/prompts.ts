import { getSettings } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import type { RowFigures } from '#shared/rules/bill';
import { hasSerials } from './itemLabels';
import type { CartRow } from './rows';

/** A product with this much or less in stock is low. */
export const LOW_STOCK_THRESHOLD = 2;

/** What a sale asks and tells by itself, each about one row. */
export interface Prompts {
  /** The row that a serial number is picked for. */
  serialPickerRowKey: string | null;
  /** The row whose item is running low. */
  lowStockRowKey: string | null;
}

/** The rows that need no prompt of a kind any more. */
interface AnsweredRows {
  skippedSerialRowKeys: Set<string>;
  notifiedLowStockRowKeys: Set<string>;
}

/**
 * None, but for the rows of a reopened bill: the stock has lost what they sold when the bill was stored, so that it is
 * low is no news.
 */
export const answeredRowsOf = (rows: readonly CartRow[]): AnsweredRows => ({
  skippedSerialRowKeys: new Set(),
  notifiedLowStockRowKeys: new Set(rows.filter(({ priceHeld }) => priceHeld).map(({ key }) => key)),
});

/**
 * What is open stays so as long as its row is there. Else the first row that needs it gets its prompt, if one may come
 * now.
 */
export function promptsFor(
  rows: readonly RowFigures<CartRow>[],
  open: Prompts,
  answered: AnsweredRows,
  mayAsk: boolean,
): Prompts {
  const { checks, txnEntry } = getSettings();
  const lacksSerial = ({ key, serial }: CartRow, item: ItemRow): boolean =>
    hasSerials(item) && !serial && !answered.skippedSerialRowKeys.has(key);
  const isNewsOfLowStock = ({ key }: CartRow, item: ItemRow): boolean =>
    isLow(item) && !answered.notifiedLowStockRowKeys.has(key);

  const ifStillThere = (key: string | null): string | null =>
    key !== null && rows.some(({ row }) => row.key === key) ? key : null;
  // Every scan comes through here, so rows are looked at only for prompts that the shop wants.
  const firstThat = (needsPrompt: (row: CartRow, item: ItemRow) => boolean, isWanted: boolean): string | null => {
    const found = isWanted && mayAsk ? rows.find(({ row, item }) => item && needsPrompt(row, item)) : undefined;
    return found?.row.key ?? null;
  };
  return {
    serialPickerRowKey: ifStillThere(open.serialPickerRowKey) ?? firstThat(lacksSerial, checks.ai_serialTracking),
    lowStockRowKey: ifStillThere(open.lowStockRowKey) ?? firstThat(isNewsOfLowStock, txnEntry.showLowStockDialog),
  };
}

const isLow = ({ kind, stock }: ItemRow): boolean =>
  kind === 'product' && stock !== null && stock <= LOW_STOCK_THRESHOLD;
