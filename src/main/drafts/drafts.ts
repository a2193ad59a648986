import { join } from 'node:path';
import { forgetOldest } from '#basics/forgetOldest';
import type { BridgeServer, Caller } from '#bridge/server';
import { readJsonFile, writeJsonFile } from '#platform/files';
import {
  LOST_DRAFTS,
  createDrafts,
  readDrafts,
  type DraftAuthor,
  type DraftPlace,
  type Drafts,
  type KeptDraft,
} from '#shared/drafts/drafts';
import { needOfDraft } from '#shared/erp/writeNeeds';
import { isMet } from '#shared/permissions/needs';
import { systemClock } from '../clock/clock';
import type { Log } from '../log';
import { joinWrites } from '../settings/joinWrites';
import type { SignedIn } from '../staff/signedIn';

/** Each change writes all drafts, so nobody may fill the host. A bill of 1000 rows has 500,000 letters. */
const MOST = { drafts: 100, lettersOfOne: 1_000_000, letters: 2_000_000 };

/** The drafts of all pages, in a file of their own: a backup of the shop holds no half-entered sale. */
export async function openDrafts(dataFolder: string, bridge: BridgeServer, log: Log) {
  const path = join(dataFolder, 'drafts.json');
  const read = (): Promise<readonly KeptDraft[]> =>
    readJsonFile(path).then(readDrafts, (error: unknown) => {
      log.error({ err: error }, 'The open sales can not be read');
      return LOST_DRAFTS;
    });
  const stored = await read();
  let latest: readonly KeptDraft[] = stored;
  const writes = joinWrites(systemClock, () =>
    writeJsonFile(path, latest).catch((error: unknown) => log.warn({ err: error }, 'The open sales can not be kept')),
  );
  const drafts = createDrafts<Caller>(stored, {
    most: MOST,
    isOpen: (page) => bridge.isConnected(page),
    save(all) {
      latest = all;
      void writes.ask();
    },
  });
  return {
    ...drafts,
    /** Writes waiting changes now. */
    flush: writes.flush,
    /** Takes in the file of another shop. */
    reload: async () => drafts.replaceAll(await read()),
  };
}

/** A draft isn't its author's alone: at a change of shift, all who may enter such a document go on with it. */
export function registerDraftsIpc(
  bridge: Pick<BridgeServer, 'register'>,
  drafts: Drafts<Caller>,
  signedIn: Pick<SignedIn, 'rights' | 'author'>,
): void {
  const openPlaces = async (): Promise<(place: DraftPlace) => boolean> => {
    const now = await signedIn.rights();
    if (now.kind === 'owner') return () => true;
    return (place) => now.kind === 'limited' && isMet(needOfDraft(place), now.grid);
  };
  const mayChange = async (id: string): Promise<boolean> => {
    const draft = drafts.find(id);
    return !draft || (await openPlaces())(draft.place);
  };
  /** On which page each was entered last, and by whom. */
  const entered = new Map<string, { page: Caller; author: DraftAuthor }>();
  bridge.register('drafts', {
    async keep(caller, draft) {
      if (!(await mayChange(draft.id)) || !(await openPlaces())(draft.place)) return;
      // The last changes of whoever went may come after the next sign-in, from the same page. Otherwise a draft is of
      // whoever is there now: nobody's name stands on what another has changed.
      const last = entered.get(draft.id);
      const isLate = last?.page === caller && last.author.id === draft.author.id;
      const author = isLate ? last.author : await signedIn.author();
      entered.set(draft.id, { page: caller, author });
      forgetOldest(entered);
      drafts.keep(caller, { ...draft, author });
    },
    async drop(_caller, id) {
      if (!(await mayChange(id))) return;
      entered.delete(id);
      drafts.drop(id);
    },
    // Nobody leaves one in the name of another.
    release: async (_caller, id, leftBy) => drafts.release(id, leftBy && (await signedIn.author()).id),
    take: async (caller, wanted) => ((await openPlaces())(wanted.place) ? drafts.take(caller, wanted) : null),
    async waiting() {
      const isOpen = await openPlaces();
      return drafts.waiting().filter(({ place }) => isOpen(place));
    },
  });
}
