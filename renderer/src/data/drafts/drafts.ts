import type { HostApi } from '#bridge/channels';
import { untilAnswered } from '#bridge/client';
import { onHostRestarted } from '#device/connection';
import type { DraftAuthor, DraftPlace, KeptDraft, WantedDraft } from '#shared/drafts/drafts';

/** The time in which a change is kept. All changes within it are sent as one, so that typing stays fast. */
const KEPT_WITHIN_MS = 150;

/** Keeps what is entered on one screen outside its page, until it is stored or cleared. */
export interface DraftKeeper<Draft> {
  /** To be called with all drafts of the screen that are worth keeping, whenever one may have changed. */
  follow(drafts: readonly Draft[]): void;
  /** Sends the last changes. The drafts stay for whoever opens the screen next. */
  end(): void;
}

const keptHere = new Set<string>();
/** The host may end before it has noted that this one is gone, and would keep it for ever. */
let lastDropped: string | undefined;

/** Whether a draft was entered since this page was loaded. Then whoever entered it knows of it. */
export const isFromThisPage = (id: string): boolean => keptHere.has(id);

export function createDraftKeeper<Draft extends { id: string }>(
  place: DraftPlace,
  author: DraftAuthor,
): DraftKeeper<Draft> {
  let latest: readonly Draft[] = [];
  let kept = new Map<string, Draft>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const send = (): void => {
    clearTimeout(timer);
    timer = undefined;
    for (const draft of latest) {
      if (kept.get(draft.id) === draft) continue;
      keptHere.add(draft.id);
      tell((drafts) => drafts.keep({ id: draft.id, place, author, changedAt: Date.now(), content: draft }));
    }
    const next = new Map(latest.map((draft) => [draft.id, draft]));
    for (const id of kept.keys()) if (!next.has(id)) dropDraft(id);
    kept = next;
  };
  const stopFollowing = onHostRestarted(() => {
    kept = new Map();
    if (lastDropped) dropDraft(lastDropped);
    send();
  });

  return {
    follow(drafts) {
      latest = drafts;
      const isOneGone = [...kept.keys()].some((id) => !drafts.some((draft) => draft.id === id));
      if (isOneGone) send();
      else if (drafts.some((draft) => kept.get(draft.id) !== draft)) timer ??= setTimeout(send, KEPT_WITHIN_MS);
    },
    end() {
      stopFollowing();
      send();
      for (const id of kept.keys()) releaseDraft(id);
    },
  };
}

/** To be called when a document was stored, or cleared by the user. */
export function dropDraft(id: string): void {
  keptHere.delete(id);
  lastDropped = id;
  tell((drafts) => drafts.drop(id));
}

/** Leaves a draft to whoever opens its screen next, or to its author alone if it is `leftBy` somebody who was asked about it. */
export const releaseDraft = (id: string, leftBy?: string): void => tell((drafts) => drafts.release(id, leftBy));

/**
 * A draft that no open page has. A host that ends meanwhile is asked again when it is back. None if they can't be read
 * then: that must not keep the screen from opening.
 */
export const takeDraft = (wanted: WantedDraft): Promise<KeptDraft | null> =>
  untilAnswered(async () => (await keptDrafts()).take(wanted)).catch(() => null);

export const waitingDrafts = async (): Promise<KeptDraft[]> => (await keptDrafts()).waiting();

/** A draft that can't be kept is still on the screen, so nobody is told. */
function tell(message: (drafts: HostApi['drafts']) => void): void {
  void keptDrafts()
    .then(message)
    .catch(() => undefined);
}

/** The desktop's pages load nothing of a database of their own. */
const keptDrafts = async (): Promise<HostApi['drafts']> =>
  globalThis.api ? globalThis.api.drafts : (await import('./localDrafts')).localDrafts;
