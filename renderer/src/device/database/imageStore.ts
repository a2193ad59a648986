import { completed, keepOpen, settled } from '../indexedDb';

/** A multiple of SQLite's page size. A sale changes a few dozen of those pages, spread over the whole image. */
const PIECE_BYTES = 32 * 1024;

interface Head {
  bytes: number;
  /** Counts the saves. By it a page knows whether the stored pieces are still those that it saved last. */
  save: number;
}

export type ImageStore = ReturnType<typeof openImageStore>;

/**
 * Stores the file image of an in-memory database between visits: in IndexedDB, cut into pieces. A save writes only the
 * pieces that have changed since the last one. Otherwise every sale would write the shop's whole history.
 */
export function openImageStore() {
  let last: { image: Uint8Array; save: number } = { image: new Uint8Array(), save: 0 };

  const database = keepOpen('tavo.database', 'pieces', 'head');

  return {
    /** The last saved image, or null when there is none. */
    async load(): Promise<Uint8Array | null> {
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

    /** Replaces the stored image, completely or not at all. Once it resolves, the image outlasts the page. */
    async save(image: Uint8Array): Promise<void> {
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
        // Without this the browser would commit the pieces that were written before the error.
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
    // The transaction had already ended.
  }
}

/** The numbers of the pieces in which an image differs from an earlier one. */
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

/** The image as 32-bit numbers, which compare faster. SQLite's page size leaves no bytes over. */
const inWords = ({ buffer, byteOffset, length }: Uint8Array): Int32Array =>
  new Int32Array(buffer, byteOffset, length / 4);
