import type { DocKey } from '../records/documents';
import type { ScreenSettings } from '../settings/settings';

interface Referenced {
  ref?: string;
}

/** The number in a reference made of the prefix, perhaps a hyphen, and digits; 0 in any other. */
export function referenceNumber(ref: string, prefix: string): number {
  if (ref.length <= prefix.length || ref.slice(0, prefix.length).toLowerCase() !== prefix.toLowerCase()) return 0;
  const [, digits] = /^-?(\d+)$/.exec(ref.slice(prefix.length)) ?? [];
  const number = Number(digits ?? 0);
  // Beyond this, a number plus 1 is the same number again.
  return number < Number.MAX_SAFE_INTEGER ? number : 0;
}

export const largestNumber = (prefix: string, records: Iterable<Referenced>): number => {
  let largest = 0;
  for (const { ref } of records) if (ref) largest = Math.max(largest, referenceNumber(ref, prefix));
  return largest;
};

/** `series` are the letters of the till, if it has any: INV-KM13. */
export const formatReference = (prefix: string, number: number, digits = 1, series = ''): string =>
  `${prefix}-${series}${String(number).padStart(digits, '0')}`;

/** How the shop numbers a kind of document: the prefix of its references, and the one with a number. */
export function numberingOf(
  { docNumberFormats, sync: { series } }: Pick<ScreenSettings, 'docNumberFormats' | 'sync'>,
  docKey: DocKey,
  fallbackPrefix = '',
) {
  const { prefix: typed = '', startNumber = 1, digits = 1 } = docNumberFormats[docKey] ?? {};
  const prefix = typed || fallbackPrefix;
  return {
    prefix: series ? `${prefix}-${series}` : prefix,
    start: startNumber || 1,
    refOf: (number: number): string => formatReference(prefix, number, digits || 1, series),
  };
}

/** The reference after the largest one of its prefix in the lists: after EXP-3 and exp-007 comes EXP-8. */
export const nextRef = (prefix: string, ...lists: Iterable<Referenced>[]): string =>
  formatReference(prefix, Math.max(0, ...lists.map((list) => largestNumber(prefix, list))) + 1);

interface Sequence {
  /** How many documents hold each number. */
  taken: Map<number, number>;
  largest?: number;
}

/**
 * Keeps the largest number of each prefix at hand, among the documents that `holds` picks. After the first question for
 * a prefix only those count that `update` names.
 */
export function createReferenceCounter<Doc extends Referenced>(all: () => Iterable<Doc>, holds: (doc: Doc) => boolean) {
  const sequences = new Map<string, Sequence>();

  const count = (prefix: string, sequence: Sequence, doc: Doc, by: 1 | -1): void => {
    const number = doc.ref && holds(doc) ? referenceNumber(doc.ref, prefix) : 0;
    if (number === 0) return;
    const holders = (sequence.taken.get(number) ?? 0) + by;
    if (holders > 0) sequence.taken.set(number, holders);
    else sequence.taken.delete(number);
    if (sequence.largest !== undefined && number > sequence.largest) sequence.largest = number;
  };

  return {
    largest(prefix: string): number {
      let sequence = sequences.get(prefix);
      if (!sequence) {
        sequence = { taken: new Map() };
        sequences.set(prefix, sequence);
        for (const doc of all()) count(prefix, sequence, doc, 1);
      }
      return (sequence.largest ??= largestOf(sequence.taken.keys()));
    },
    update({ gone, added }: { gone: readonly Doc[]; added: readonly Doc[] }): void {
      for (const [prefix, sequence] of sequences) {
        // Added documents are counted first: an edited one is in both lists, and its number stays taken throughout.
        for (const doc of added) count(prefix, sequence, doc, 1);
        for (const doc of gone) count(prefix, sequence, doc, -1);
        if (sequence.largest && !sequence.taken.has(sequence.largest)) delete sequence.largest;
      }
    },
    /** Counts afresh when next asked. */
    forget: () => sequences.clear(),
  };
}

function largestOf(numbers: Iterable<number>): number {
  let largest = 0;
  for (const number of numbers) if (number > largest) largest = number;
  return largest;
}
