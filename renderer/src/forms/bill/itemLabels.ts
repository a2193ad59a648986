import type { ItemRow } from '#shared/records/items';
import type { ScreenSettings } from '#shared/settings/settings';
import type { BillKind } from './billKinds';

type Item = ItemRow | null | undefined;

/** What an invoice says of the goods that it hands over, until somebody picks another batch. */
export const labelsOfItem = (item: Item) => ({
  batch: item?.batches[0]?.batchNo ?? '',
  exp: item?.expiryDate ?? '',
  mfg: item?.mfgDate ?? '',
});

/** What is printed of an item as it is today, whenever it was sold. */
export const printedOfItem = (item: Item) => ({
  model: item?.modelNumber,
  size: item?.size,
  descr: item?.description,
});

/** The batch and its dates in a row, as its line stores them. */
export const labelsOf = (row: { batch: string; serial?: string; exp: string; mfg: string }) => ({
  ...(row.batch && { batchNo: row.batch }),
  ...(row.serial && { serialNo: row.serial }),
  ...(row.exp && { expDate: row.exp }),
  ...(row.mfg && { mfgDate: row.mfg }),
});

type Shop = Pick<BillKind, 'isInvoice'> & Pick<ScreenSettings, 'checks'>;

/** Whether the rows of a bill show their batches, so that they can be told apart by them. */
export const showsBatches = ({ isInvoice, checks }: Shop): boolean =>
  isInvoice && checks.ai_mrp && checks.ai_mrpBatchTracking;

/** Whether the rows of a bill show their serial numbers, and are asked for them. */
export const showsSerials = ({ isInvoice, checks }: Shop): boolean => isInvoice && checks.ai_serialTracking;

export const hasSerials = (item: Item): boolean => (item?.serials.length ?? 0) > 0;

export const hasBatchChoice = (item: Item): item is ItemRow => (item?.batches.length ?? 0) > 1;
