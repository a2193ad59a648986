import { getSettings } from '#data/settings/settingsStore';
import type { ItemRow } from '#shared/records/items';
import type { RowFigures } from '#shared/rules/bill';
import { isLow } from '#shared/rules/stock';
import { hasSerials } from './itemLabels';
import type { CartRow } from './rows';

/** The dialogs that a sale opens by itself, each for one row. */
export interface Prompts {
  /** The row for which a serial number is picked. */
  serialPickerRowKey: string | null;
  /** The row whose item is running low. */
  lowStockRowKey: string | null;
}

/** The rows for which each dialog has been open already. It doesn't open for them again. */
interface AnsweredRows {
  skippedSerialRowKeys: Set<string>;
  notifiedLowStockRowKeys: Set<string>;
}

/**
 * At first there are none, except in a stored bill that is opened again: its items have left the stock already, so
 * nobody has to be warned of a low stock.
 */
export const answeredRowsOf = (rows: readonly CartRow[]): AnsweredRows => ({
  skippedSerialRowKeys: new Set(),
  notifiedLowStockRowKeys: new Set(rows.filter(({ priceHeld }) => priceHeld).map(({ key }) => key)),
});

/**
 * The dialogs for these rows. One that is open stays open while its row exists. Otherwise it opens for the first row
 * that needs it, if `mayAsk`.
 */
export function promptsFor(
  rows: readonly RowFigures<CartRow>[],
  open: Prompts,
  answered: AnsweredRows,
  mayAsk: boolean,
): Prompts {
  const { checks, txnEntry } = getSettings();
  const lacksSerial = (item: ItemRow, { key, serial }: CartRow): boolean =>
    hasSerials(item) && !serial && !answered.skippedSerialRowKeys.has(key);
  // Ten phones are one product, though each has a row of its own for its serial number.
  const isNotified = ({ id }: ItemRow): boolean =>
    rows.some(({ row }) => row.itemId === id && answered.notifiedLowStockRowKeys.has(row.key));
  const isNewsOfLowStock = (item: ItemRow): boolean => isLow(item) && !isNotified(item);

  const ifStillThere = (key: string | null): string | null =>
    key !== null && rows.some(({ row }) => row.key === key) ? key : null;
  // This runs at every scan, so it doesn't look through the rows for a dialog that the settings have turned off.
  const firstThat = (needsPrompt: (item: ItemRow, row: CartRow) => boolean, isWanted: boolean): string | null => {
    const found = isWanted && mayAsk ? rows.find(({ row, item }) => item && needsPrompt(item, row)) : undefined;
    return found?.row.key ?? null;
  };
  return {
    serialPickerRowKey: ifStillThere(open.serialPickerRowKey) ?? firstThat(lacksSerial, checks.ai_serialTracking),
    lowStockRowKey:
      ifStillThere(open.lowStockRowKey) ?? firstThat(isNewsOfLowStock, checks.it_stock && txnEntry.showLowStockDialog),
  };
}
