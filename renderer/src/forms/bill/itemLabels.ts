import type { ItemRow } from '#shared/records/items';

type Item = ItemRow | null | undefined;

// The labels that a new row of an item gets.
export const defaultBatchFor = (item: Item): string => item?.batches[0]?.batchNo ?? '';
export const defaultExpFor = (item: Item): string => item?.expiryDate ?? '';
export const defaultMfgFor = (item: Item): string => item?.mfgDate ?? '';

export const hasSerials = (item: Item): boolean => (item?.serials.length ?? 0) > 0;
