import { MOST_PARTS, takeScans } from '#services/scanning';
import type { BillState } from './billState';
import type { BillDraft } from './draft';
import type { BillFault } from './faults';

interface Typed<Draft> {
  draft: Draft;
  search: string;
  /** The marked field, which the first key of a scan may seem to put right. */
  fault: BillFault | null;
}

/** Hands each scanned code to `take` before there is a bill, until the answer is called. No scan presses a button. */
export const listenBeforeBill = (take: (code: string) => void): (() => void) => takeScans({ take, isBill: true });

/**
 * Takes what a scanner reads into a bill, wherever the focus is. A scanner types like a person, only faster, so its
 * first keys land in the field that has the focus; `show` then brings the bill back to what it was without them.
 */
export function createScans<Draft extends BillDraft>(
  state: () => BillState<Draft>,
  show: (draft: Draft, patch: Omit<Typed<Draft>, 'draft'>) => void,
) {
  /** The bill before each part of what may be a scan. */
  let untyped: Typed<Draft>[] = [];
  const takeBack = (): (() => void) => {
    const { draft, search, fault } = state();
    const before = { draft, search, fault };
    untyped = [...untyped.slice(1 - MOST_PARTS), before];
    return () => {
      if (untyped.includes(before)) show(before.draft, { search: before.search, fault: before.fault });
      untyped = [];
    };
  };
  return {
    /** To be called with each change that isn't typed, so that it isn't undone together with the keys of a scan. */
    outlast(to: (draft: Draft) => Draft, { search }: { search?: string } = {}): void {
      for (const before of untyped) {
        before.draft = to(before.draft);
        before.search = search ?? before.search;
      }
    },
    /** To be called when another draft is shown, into which no key of a scan was typed. */
    forget(): void {
      untyped = [];
    },
    /** Hands each scanned code to `take`, until the answer is called. */
    listen: (take: (code: string) => void): (() => void) => takeScans({ take, takeBack, isBill: true }),
  };
}
