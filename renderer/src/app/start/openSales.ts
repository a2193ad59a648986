import { isDraftStored } from '#data/books';
import { dropDraft, waitingDrafts } from '#data/drafts/drafts';
import { notify } from '#kit';
import type { DraftPlace } from '#shared/drafts/drafts';
import { DOC_KINDS } from '#shared/rules/documentKinds';

/** Tells of sales and documents that were left open, in case nobody looks where they were entered. */
export async function tellOfOpenSales(): Promise<void> {
  const places = new Set<DraftPlace>();
  for (const { id, place } of await waitingDrafts()) {
    if (await isDraftStored(id)) dropDraft(id);
    else places.add(place);
  }
  for (const place of places)
    notify({
      ...(place === 'checkout' ? OPEN_SALE : unsaved(DOC_KINDS[place].txnTitle)),
      intent: 'info',
      until: new Promise(() => undefined),
    });
}

const OPEN_SALE = { title: 'A sale is still open', body: 'Open the checkout to go on with it.' };

const unsaved = (document: string) => ({
  title: `A new ${document} was not saved`,
  body: 'Add another one to go on with it.',
});
