// The drafts of a page that has no host, in a database of the browser. One page at a time works with the shop's data.
import type { HostApi } from '#bridge/channels';
import { completed, keepOpen, settled } from '#device/indexedDb';
import { openOnce } from '#device/database/openOnce';
import { createDrafts, readDrafts, type KeptDraft } from '#shared/drafts/drafts';
import { openLocalBooks } from '../books/localBooks';

const STORE = 'drafts';
const ALL = 'all';
const PAGE = {};

const database = keepOpen('tavo.drafts', STORE);

const openLocalDrafts = openOnce(async () => {
  // From here on no other page changes them.
  const books = await openLocalBooks();
  const db = await database();
  const drafts = createDrafts(readDrafts(await settled(db.transaction(STORE).objectStore(STORE).get(ALL))), {
    isOpen: () => true,
    save: (all) => void store(all).catch((error: unknown) => console.warn('The open sales can not be kept', error)),
  });
  books.onReset(async () => drafts.clear());
  return drafts;
});

async function store(all: KeptDraft[]): Promise<void> {
  const transaction = (await database()).transaction(STORE, 'readwrite');
  transaction.objectStore(STORE).put(all, ALL);
  await completed(transaction);
}

export const localDrafts: HostApi['drafts'] = {
  keep: (draft) => void openLocalDrafts().then((drafts) => drafts.keep(PAGE, draft)),
  drop: (id) => void openLocalDrafts().then((drafts) => drafts.drop(id)),
  release: (id, leftBy) => void openLocalDrafts().then((drafts) => drafts.release(id, leftBy)),
  take: async (wanted) => (await openLocalDrafts()).take(PAGE, wanted),
  waiting: async () => (await openLocalDrafts()).waiting(),
};

/** Whether a sale is open that isn't stored yet, also one whose page isn't shown now. */
export const hasLocalDrafts = async (): Promise<boolean> => (await openLocalDrafts()).hasAny();
