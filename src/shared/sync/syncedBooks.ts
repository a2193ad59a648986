import type { ErpExecutor } from '../db/executor';
import type { Books } from '../erp/books/books';
import { SyncEngine, type EngineDevice, type SyncSteps } from './engine';
import { FORGET_MARK } from './books/exchange';
import { KEEP_PRINTED_NUMBERS } from './books/printedNumbers';
import { hasSentAny, heldOnlyHere } from './onlyHere';
import type { WipeOutcome } from './status';

export interface SyncedBooksOptions {
  books: Pick<Books, 'executor' | 'changeInBackground' | 'numberSalesAfter' | 'onReset' | 'resetUnless'>;
  device: Omit<EngineDevice, 'inTurn' | 'numberSalesAfter'>;
  steps: SyncSteps;
  /** Whether any page has a sale that isn't stored yet. */
  isSaleOpen(): boolean | Promise<boolean>;
}

/** The sync engine on the books of this device. */
export function openSyncedBooks({ books, device, steps, isSaleOpen }: SyncedBooksOptions) {
  const engine = new SyncEngine(
    {
      ...device,
      inTurn: (work) => books.changeInBackground(work),
      numberSalesAfter: (known) => books.numberSalesAfter(known),
    },
    steps,
  );

  books.onReset(async () => {
    engine.endCycle('The sync was stopped, because the books were emptied.');
    await books.executor.writeTx([FORGET_MARK, ...KEEP_PRINTED_NUMBERS]);
    // With the old cursors the next pull would ask only for later changes, and the empty books would stay empty.
    await device.clearCursors();
  });

  const reasonToKeep = async (exec: ErpExecutor): Promise<WipeOutcome | undefined> => {
    if (engine.getSyncStatus().running) return { kind: 'running' };
    const count = await steps.countPending(exec);
    if (count > 0) return { kind: 'pending', count };
    const neverSent = (await steps.countNeverSent?.(exec)) ?? 0;
    if (neverSent > 0) return { kind: 'neverSent', count: neverSent };
    const what = await heldOnlyHere(exec);
    if (what.length > 0) return { kind: 'onlyHere', what };
    if (await hasSentAny(exec, engine.unlisted)) return { kind: 'unlisted' };
    return (await isSaleOpen()) ? { kind: 'saleOpen' } : undefined;
  };

  /** Empties the books, unless something in them would be lost. Nothing can be stored between check and deletion. */
  const wipeIfSynced = async (): Promise<WipeOutcome> => (await books.resetUnless(reasonToKeep)) ?? { kind: 'wiped' };
  return { engine, wipeIfSynced };
}
