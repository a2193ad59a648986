import type { ItemRow } from '#shared/records/items';
import type { ScreenSettings } from '#shared/settings/settings';
import type { BillKind } from './billKinds';

type Item = ItemRow | null | undefined;

// The labels that a new row of an item gets.
export const defaultBatchFor = (item: Item): string => item?.batches[0]?.batchNo ?? '';
export const defaultExpFor = (item: Item): string => item?.expiryDate ?? '';
export const defaultMfgFor = (item: Item): string => item?.mfgDate ?? '';

type Shop = Pick<BillKind, 'isInvoice'> & Pick<ScreenSettings, 'checks'>;

/** Whether the rows of a bill show their batches, so that they can be told apart by them. */
export const showsBatches = ({ isInvoice, checks }: Shop): boolean =>
  isInvoice && checks.ai_mrp && checks.ai_mrpBatchTracking;

/** Whether the rows of a bill show their serial numbers, and are asked for them. */
export const showsSerials = ({ isInvoice, checks }: Shop): boolean => isInvoice && checks.ai_serialTracking;

export const hasSerials = (item: Item): boolean => (item?.serials.length ?? 0) > 0;

export const hasBatchChoice = (item: Item): item is ItemRow => (item?.batches.length ?? 0) > 1;
