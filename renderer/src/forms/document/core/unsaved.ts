import { z } from 'zod';
import { notify } from '#kit/toasts/notify';
import type { DocKey } from '#shared/records/documents';
import { BILL_FIELDS, takeKeptBill, type KeptBill } from '../../bill';
import type { DocumentDraft } from './draft';

const draftSchema: z.ZodType<DocumentDraft> = z.object(BILL_FIELDS);

/** The new documents of a kind that were open when their editor went, in the order of their tabs. */
export async function takeUnsaved(place: DocKey, authorId: string): Promise<readonly KeptBill<DocumentDraft>[]> {
  const found: KeptBill<DocumentDraft>[] = [];
  for (;;) {
    const kept = await takeKeptBill({ place, authorId }, draftSchema);
    if (!kept) break;
    found.unshift(kept);
  }
  const own = found.filter(({ author }) => author.id === authorId);
  if (own.length > 0)
    notify({
      title: own.length === 1 ? 'What was not saved is open again' : `${own.length} unsaved documents are open again`,
      body: 'Look through each tab, then save or close it.',
      intent: 'info',
    });
  return found;
}
