/**
 * Where something is put right that keeps a bill from being saved. Items that are missing come from the search box. The
 * view of a field marks it with `useFaultMark`, and the sentence then stands there.
 */
export type BillField = 'search' | 'party' | 'method' | 'bank' | 'date' | 'discount' | 'received';
export type RowField = 'item' | 'qty' | 'price' | 'discount';

/** What keeps a bill from being saved, as the sentence that stands at its field. */
export type BillFault = { field: BillField; message: string } | RowFault;

export interface RowFault {
  field: RowField;
  rowKey: string;
  message: string;
}

/** The fault, if it is in this row. */
export const faultIn = (key: string, fault: BillFault | null): RowFault | undefined =>
  fault && 'rowKey' in fault && fault.rowKey === key ? fault : undefined;

/** Whether the same is wrong at the same place. Two rows may lack the same, in the same words. */
export const isSameFault = (one: BillFault, other: BillFault | undefined): boolean =>
  one.message === other?.message && placeOf(one) === placeOf(other);

const placeOf = (fault: BillFault): string => ('rowKey' in fault ? `${fault.field} ${fault.rowKey}` : fault.field);
