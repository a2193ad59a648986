import type { ItemRow } from '#shared/records/items';
import type { ScreenSettings } from '#shared/settings/settings';
import type { BillKind } from './billKinds';

type Item = ItemRow | null | undefined;

// The labels that a new row of an item gets.
export const defaultBatchFor = (item: Item): string => item?.batches[0]?.batchNo ?? '';
export const defaultExpFor = (item: Item): string => item?.expiryDate ?? '';
export const defaultMfgFor = (item: Item): string => item?.mfgDate ?? '';

/** Whether the rows of a bill show their batches, so that they can be told apart by them. */
export const showsBatches = ({
  isInvoice,
  checks,
}: Pick<BillKind, 'isInvoice'> & Pick<ScreenSettings, 'checks'>): boolean =>
  isInvoice && checks.ai_mrp && checks.ai_mrpBatchTracking;

export const hasSerials = (item: Item): boolean => (item?.serials.length ?? 0) > 0;
