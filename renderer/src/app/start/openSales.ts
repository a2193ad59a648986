import { sleep } from '#basics/sleep';
import { isDraftStored, tellWhetherStored } from '#data/books';
import { dropDraft, waitingDrafts } from '#data/drafts/drafts';
import type { NavKey } from '#data/navigation/nav';
import { notify } from '#kit';
import { isLeftBy, type DraftPlace, type KeptDraft } from '#shared/drafts/drafts';
import { DOC_KINDS } from '#shared/rules/documentKinds';

/** How often it is looked whether somebody has gone on with what was open. */
const LOOKS_EVERY_MS = 2000;
/** After that it has been read, and on a phone it covers what is needed next. What is open waits where it was entered. */
const SHOWS_MS = 60_000;

/**
 * Tells of sales and documents that were left open, in case nobody looks where they were entered. Each message shows
 * for a minute, unless nothing waits there any more before that, or `end` comes. Who may enter none hears nothing of
 * them.
 */
export async function tellOfOpenSales(
  personId: string,
  end: AbortSignal,
  mayAddOn: (page: NavKey) => boolean,
  openCheckout: () => void,
): Promise<void> {
  const places = new Set<DraftPlace>();
  const isAsked = (draft: KeptDraft): boolean => !isLeftBy(draft, personId);
  for (const { id, place } of (await waitingDrafts()).filter(isAsked)) {
    if (await isDraftStored(id)) {
      dropDraft(id);
      if (await isDraftStored(id, true)) tellWhetherStored(`The last ${nameOf(place)}`, true);
    } else if (mayAddOn(place === 'checkout' ? 'tavo' : place)) places.add(place);
  }
  if (end.aborted) return;
  const over = AbortSignal.any([end, AbortSignal.timeout(SHOWS_MS)]);
  const ended = new Promise((resolve) => over.addEventListener('abort', resolve, { once: true }));
  for (const place of places)
    notify({
      ...(place === 'checkout' ? openSale(openCheckout) : unsaved(DOC_KINDS[place])),
      intent: 'info',
      until: Promise.race([ended, noneWaitsAt(place, isAsked, over)]),
    });
}

async function noneWaitsAt(place: DraftPlace, isAsked: (draft: KeptDraft) => boolean, end: AbortSignal): Promise<void> {
  while (!end.aborted && (await isOneWaitingAt(place, isAsked))) await sleep(LOOKS_EVERY_MS);
}

/** Where nobody answers now, what was open still waits. */
const isOneWaitingAt = (place: DraftPlace, isAsked: (draft: KeptDraft) => boolean): Promise<boolean> =>
  waitingDrafts().then(
    (drafts) => drafts.some((draft) => draft.place === place && isAsked(draft)),
    () => true,
  );

const nameOf = (place: DraftPlace): string => (place === 'checkout' ? 'sale' : DOC_KINDS[place].txnTitle);

const openSale = (run: () => void) => ({ title: 'A sale is still open', action: { label: 'Go on with it', run } });

const unsaved = ({ txnTitle, addLabel }: Record<'txnTitle' | 'addLabel', string>) => ({
  title: `A new ${txnTitle} was not saved`,
  body: `Press “${addLabel}” to go on with it.`,
});
