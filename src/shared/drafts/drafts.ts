import { z } from 'zod';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS, type DocKey } from '../records/documents';

/** Where an unsaved document is entered: at the checkout, or in the editor of its kind. */
export type DraftPlace = 'checkout' | DocKey;

export interface DraftAuthor {
  id: string;
  name: string;
}

interface SignedInPerson {
  id?: string | number | null | undefined;
  first_name?: string | null | undefined;
  username?: string | null | undefined;
}

/** A signed-in person, as the author of what they enter. */
export const authorOf = (person: SignedInPerson | null | undefined): DraftAuthor => ({
  id: String(person?.id ?? ''),
  name: person?.first_name || person?.username || 'somebody else',
});

/** A document that is being entered, as it is kept outside its page. */
export interface KeptDraft {
  /** The document is stored by this id too. So one that reached the books before its page ended is recognised. */
  id: string;
  place: DraftPlace;
  author: DraftAuthor;
  /** When it was last changed, in milliseconds. */
  changedAt: number;
  /** Only the page that made it knows its form, and checks it when it comes back. */
  content: unknown;
  /** Who has left it to its author, and isn't asked about it again. */
  leftBy?: readonly string[] | undefined;
}

export interface WantedDraft {
  place: DraftPlace;
  /** Who is signed in. Their own drafts come before those of others. */
  authorId: string;
}

export const isLeftBy = ({ leftBy }: KeptDraft, personId: string): boolean => leftBy?.includes(personId) === true;

export type Drafts<Page extends WithWindow> = ReturnType<typeof createDrafts<Page>>;

interface WithWindow {
  windowId?: string | undefined;
}

/** How many drafts are kept, and how many letters one may have, and all together. */
interface Most {
  drafts: number;
  lettersOfOne: number;
  letters: number;
}

interface Held<Page> {
  draft: KeptDraft;
  /** The page that showed it last. */
  page?: Page | undefined;
  isShown: boolean;
  /** In letters. None of one that was there at the start. */
  size?: number;
}

/** Keeps the drafts of a shop, each for one page at a time that `isOpen`. `save` runs after each change. */
export function createDrafts<Page extends WithWindow>(
  stored: readonly KeptDraft[],
  { isOpen, save, most }: { isOpen(page: Page): boolean; save(drafts: KeptDraft[]): void; most?: Most },
) {
  const held = new Map<string, Held<Page>>(stored.map((draft) => [draft.id, { draft, isShown: false }]));
  const saveAll = (): void => save([...held.values()].map(({ draft }) => draft));
  const isLeft = ({ page }: Held<Page>): boolean => !page || !isOpen(page);

  return {
    keep(page: Page, draft: KeptDraft): void {
      const size = most ? JSON.stringify(draft).length : 0;
      if (most && size > most.lettersOfOne) return;
      held.delete(draft.id);
      held.set(draft.id, { draft, page, isShown: true, size });
      // Where somebody has too many, those stay that they changed last.
      let { drafts, letters } = most ?? { drafts: Infinity, letters: Infinity };
      for (const [id, one] of [...held].reverse())
        if (one.draft.author.id === draft.author.id && (--drafts < 0 || (letters -= one.size ?? 0) < 0))
          held.delete(id);
      saveAll();
    },
    /** The document was stored, or cleared by the user. */
    drop(id: string): void {
      if (held.delete(id)) saveAll();
    },
    /** Hands a draft to this page that was open on it before, or on a page that is gone. */
    take(page: Page, { place, authorId }: WantedDraft): KeptDraft | null {
      const wasInThisWindow = ({ page: last }: Held<Page>): boolean =>
        page.windowId !== undefined && last !== page && last?.windowId === page.windowId;
      // After a crash of the browser each till gets back what it had.
      const rank = (one: Held<Page>): number =>
        (one.draft.author.id === authorId ? 2 : 0) + (wasInThisWindow(one) ? 1 : 0);
      const [best] = [...held.values()]
        .filter(({ draft }) => draft.place === place && !isLeftBy(draft, authorId))
        // While its page is open, a draft waits there for its author.
        .filter((one) => isLeft(one) || wasInThisWindow(one) || (one.page === page && !one.isShown))
        .sort((a, b) => rank(b) - rank(a) || b.draft.changedAt - a.draft.changedAt);
      if (!best) return null;
      Object.assign(best, { page, isShown: true });
      return best.draft;
    },
    find: (id: string) => held.get(id)?.draft,
    /** The page no longer shows it. Whoever was asked about it may leave it to its author, with all others there: it may be a hundred. */
    release(id: string, personId?: string): void {
      const one = held.get(id);
      if (!one) return;
      one.isShown = false;
      if (personId === undefined) return;
      const { place, author } = one.draft;
      for (const other of held.values()) {
        const { draft } = other;
        if (draft.place === place && draft.author.id === author.id && !isLeftBy(draft, personId))
          other.draft = { ...draft, leftBy: [...(draft.leftBy ?? []), personId] };
      }
      saveAll();
    },
    /** Those that no page shows. */
    waiting: () => [...held.values()].filter((one) => !one.isShown || isLeft(one)).map(({ draft }) => draft),
    /** Those that are being entered now. */
    shown: () => [...held.values()].flatMap(({ page, draft, isShown }) => (page && isShown ? [{ page, draft }] : [])),
    hasAny: () => held.size > 0,
    clear(): void {
      held.clear();
      saveAll();
    },
    /** Goes on with the stored drafts of another shop. */
    replaceAll(others: readonly KeptDraft[]): void {
      held.clear();
      for (const draft of others) held.set(draft.id, { draft, isShown: false });
    },
  };
}

/** One of another form would make all others unreadable. */
export const KEPT_DRAFT = z.object({
  id: z.string(),
  place: z.enum(['checkout', ...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS]),
  author: z.object({ id: z.string(), name: z.string() }),
  changedAt: z.number(),
  content: z.unknown(),
  leftBy: z.array(z.string()).optional(),
});

/** Stands for drafts that can't be read any more. It has no content, so the checkout says that a sale is lost. */
export const LOST_DRAFTS: readonly KeptDraft[] = [
  { id: 'lost', place: 'checkout', author: { id: '', name: 'Somebody' }, changedAt: 0, content: null },
];

export function readDrafts(stored: unknown): readonly KeptDraft[] {
  const { success, data } = z.array(KEPT_DRAFT).safeParse(stored ?? []);
  return success ? data : LOST_DRAFTS;
}
