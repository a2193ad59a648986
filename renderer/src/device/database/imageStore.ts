import { completed, keepOpen, settled } from '../indexedDb';

/** A multiple of the database's own pages. A sale touches a few dozen of those, all over the image. */
const PIECE_BYTES = 32 * 1024;

interface Head {
  bytes: number;
  /** Counts the saves, so that a page knows whether the stored pieces are the ones that it last saved. */
  save: number;
}

/** Where the image of a page's database is kept from one visit to the next. */
export interface ImageStore {
  /** The image that was saved last, or null when there is none. */
  load(): Promise<Uint8Array | null>;
  /** Replaces the stored image, whole or not at all. When it answers, the new one outlasts the page. */
  save(image: Uint8Array): Promise<void>;
}

/**
 * Keeps the image in IndexedDB, cut into pieces. A save writes only those that differ from the save before: else every
 * sale would write all that the shop has ever sold.
 */
export function openImageStore(): ImageStore {
  let last: { image: Uint8Array; save: number } = { image: new Uint8Array(), save: 0 };

  const database = keepOpen('tavo.database', 'pieces', 'head');

  return {
    async load() {
      const stores = (await database()).transaction(['pieces', 'head']);
      const [head, pieces] = await Promise.all([
        settled<Head | undefined>(stores.objectStore('head').get('head')),
        settled<Uint8Array[]>(stores.objectStore('pieces').getAll()),
      ]);
      if (!head) return null;
      const image = new Uint8Array(head.bytes);
      pieces.forEach((piece, place) => image.set(piece, place * PIECE_BYTES));
      last = { image, save: head.save };
      return image;
    },

    async save(image) {
      const change = (await database()).transaction(['pieces', 'head'], 'readwrite', { durability: 'strict' });
      const stored = completed(change);
      try {
        const [pieces, heads] = [change.objectStore('pieces'), change.objectStore('head')];
        const head = await settled<Head | undefined>(heads.get('head'));
        const isKnown = head !== undefined && head.save === last.save;
        if (!isKnown) pieces.clear();
        for (const place of changedPieces(image, isKnown ? last.image : new Uint8Array()))
          pieces.put(image.slice(place * PIECE_BYTES, (place + 1) * PIECE_BYTES), place);
        pieces.delete(IDBKeyRange.lowerBound(Math.ceil(image.length / PIECE_BYTES)));
        const next: Head = { bytes: image.length, save: (head?.save ?? 0) + 1 };
        heads.put(next, 'head');
        await stored;
        last = { image, save: next.save };
      } catch (error) {
        // Else the browser would keep the pieces that it has taken so far.
        abort(change);
        await stored.catch(() => undefined);
        throw error;
      }
    },
  };
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // It has ended by itself.
  }
}

/** Which pieces of an image differ from those of an earlier one. */
function* changedPieces(image: Uint8Array, earlier: Uint8Array): Generator<number> {
  const [now, before] = [inWords(image), inWords(earlier)];
  const words = PIECE_BYTES / 4;
  for (let start = 0; start < now.length; start += words) {
    const end = Math.min(start + words, now.length);
    let word = start;
    while (word < end && now[word] === before[word]) word++;
    if (word < end) yield start / words;
  }
}

/** Compared four bytes at a time. An image is made of whole pages, so none are left over. */
const inWords = ({ buffer, byteOffset, length }: Uint8Array): Int32Array =>
  new Int32Array(buffer, byteOffset, length / 4);
