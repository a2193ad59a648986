import { listenForKeyboardWedgeScans } from '#services/scanning';
import type { BillDraft } from './draft';
import type { BillState } from './entry';
import { isItemCode } from './lookups';
import type { BillEntry } from './operations';

interface Typed<Draft> {
  draft: Draft;
  search: string;
}

/**
 * Takes what a scanner reads into a bill, wherever the focus is. A scanner types like a person, only faster, so its
 * first keys land in the field that has the focus; `show` then brings the bill back to what it was without them.
 */
export function createScans<Draft extends BillDraft>(
  state: () => BillState<Draft>,
  show: (draft: Draft, patch: { search: string }) => void,
) {
  /** The bill without the keys of what may be a scan. */
  let untyped: Typed<Draft> | undefined;
  const takeBack = (): (() => void) => {
    const { draft, search } = state();
    untyped = { draft, search };
    return () => {
      if (untyped) show(untyped.draft, { search: untyped.search });
      untyped = undefined;
    };
  };
  return {
    /** Must hear of every change that isn't typed, so that it outlasts the scan. */
    outlast(to: (draft: Draft) => Draft, { search }: { search?: string } = {}): void {
      if (untyped) untyped = { draft: to(untyped.draft), search: search ?? untyped.search };
    },
    /** Another bill is shown now, to which no key of a scan was typed. */
    forget(): void {
      untyped = undefined;
    },
    /** The answer ends it. */
    listen(entry: ScanTaker): () => void {
      return listenForKeyboardWedgeScans((code) => takeScan(code, state(), entry), { takeBack, isKnown: isItemCode });
    },
  };
}

type ScanTaker = Pick<BillEntry, 'applyBarcode' | 'availableSerialsFor' | 'closeSerialPicker'>;

/** A scanned code is the serial number that is being asked for, or else an item. */
function takeScan(code: string, { figures, serialPickerRowKey }: BillState, entry: ScanTaker): void {
  const asked = figures.rows.find(({ row }) => row.key === serialPickerRowKey);
  const serials = asked?.item ? entry.availableSerialsFor(asked.row.key, asked.item) : [];
  const serial = serials.find((one) => one.toLowerCase() === code.toLowerCase());
  if (serial === undefined) entry.applyBarcode(code);
  else entry.closeSerialPicker(serial);
}
