import type { HistoryChange, HistoryRecords, HistoryTable } from '#shared/erp/history';
import { HISTORY_TABLES, noRecords } from '#shared/erp/history';
import { HISTORY_READINGS, type HistoryPart, type HistorySlice } from '#shared/erp/read/history';
import { unpack, type Keys } from '#shared/erp/read/reading';
import { erpRepository } from './erpRepository';
import { layOverRecords } from './historyChanges';

/** The host and the page take about 16 ms each for this many keys, a wait that nobody notices. */
const SLICE_KEYS = 500;
/** The host reads the next slice while the page builds the last. */
const SLICES_ASKED = 3;

interface Read {
  /** The changes since the read began. A slice may show them or not. */
  meanwhile: HistoryChange[];
  /** The books were replaced, or a change was missed, so the slices don't belong together. */
  isVoid: boolean;
}

const reads = new Set<Read>();

/**
 * Reads a part of the history in slices, and hands it to `take` as it is at that moment: no change can come between
 * the two. `pause` is awaited after each slice, with the share that is done.
 */
export async function readHistory(
  part: HistoryPart,
  take: (records: HistoryRecords) => void,
  pause?: (share: number) => Promise<void>,
): Promise<void> {
  const read: Read = { meanwhile: [], isVoid: false };
  reads.add(read);
  try {
    const records = await gather(part, read, pause).catch((error: unknown) => {
      // A failure in books that have been replaced since says nothing about the new ones.
      if (!read.isVoid) throw error;
      return noRecords();
    });
    if (read.isVoid) return readHistory(part, take, pause);
    for (const change of read.meanwhile) layOverRecords(records, change);
    take(records);
  } finally {
    reads.delete(read);
  }
}

export function tellReads(change: HistoryChange): void {
  for (const { meanwhile } of reads) meanwhile.push(change);
}

/** Makes every read that is under way begin again. */
export function voidReads(): void {
  for (const read of reads) read.isVoid = true;
}

async function gather(part: HistoryPart, read: Read, pause?: (share: number) => Promise<void>) {
  const keysByTable = await erpRepository.historyKeys(part);
  const workOf = (table: HistoryTable, keys: Keys = []) => countOf(keys) * (WORK_PER_KEY[table] ?? 1);
  const allWork = HISTORY_TABLES.reduce((sum, table) => sum + workOf(table, keysByTable[table]), 0);
  const records = noRecords();
  let work = 0;
  for (const table of HISTORY_TABLES) {
    for await (const { keys, slice } of slicesOf(table, keysByTable[table] ?? [])) {
      if (read.isVoid) return records;
      append(records, HISTORY_READINGS[table].build(slice.rows.map(unpack)));
      work += workOf(table, keys);
      await pause?.(work / allWork);
    }
  }
  return records;
}

/** For an even progress bar: a document comes with its lines, and of payments only the cheques are read. */
const WORK_PER_KEY: Partial<Record<HistoryTable, number>> = { sales: 4, purchases: 4, quotes: 4, payments: 0.1 };

const countOf = (keys: Keys): number => ('to' in keys ? keys.to - keys.from + 1 : keys.length);

/** The slices of one table in the order of their keys. */
async function* slicesOf(table: HistoryTable, all: Keys): AsyncGenerator<{ keys: Keys; slice: HistorySlice }> {
  const asked: { keys: Keys; answer: Promise<HistorySlice> }[] = [];
  let place = 0;
  for (;;) {
    for (; asked.length < SLICES_ASKED && place < countOf(all); place += SLICE_KEYS) {
      const keys = sliceAt(all, place);
      const answer = erpRepository.historySlice(table, keys);
      // It is awaited further down. If the read has ended by then, nobody needs to hear of its failure.
      answer.catch(() => undefined);
      asked.push({ keys, answer });
    }
    const oldest = asked.shift();
    if (!oldest) return;
    const slice = await oldest.answer;
    if ('from' in all) place = Math.max(place, (slice.next ?? Infinity) - all.from);
    yield { keys: oldest.keys, slice };
  }
}

const sliceAt = (all: Keys, place: number): Keys =>
  'from' in all
    ? { from: all.from + place, to: Math.min(all.to, all.from + place + SLICE_KEYS - 1) }
    : all.slice(place, place + SLICE_KEYS);

function append(records: Record<string, object[]>, more: Partial<Record<string, object[]>>): void {
  for (const [name, rows = []] of Object.entries(more)) records[name]?.push(...rows);
}
