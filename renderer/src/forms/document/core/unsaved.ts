import { z } from 'zod';
import { notify } from '#kit/toasts/notify';
import type { DocKey } from '#shared/records/documents';
import { BILL_FIELDS, takeKeptBill } from '../../bill';
import type { DocumentDraft } from './draft';

const draftSchema: z.ZodType<DocumentDraft> = z.object(BILL_FIELDS);

/** The new documents of a kind that were open when their editor went, in the order of their tabs. */
export async function takeUnsaved(place: DocKey, authorId: string): Promise<readonly DocumentDraft[]> {
  const found: DocumentDraft[] = [];
  for (;;) {
    const kept = await takeKeptBill({ place, authorId }, draftSchema);
    if (!kept) break;
    found.unshift(kept.draft);
  }
  if (found.length > 0)
    notify({
      title:
        found.length === 1 ? 'What was not saved is open again' : `${found.length} unsaved documents are open again`,
      body: 'Look through it, then save it or close its tab.',
      intent: 'info',
    });
  return found;
}
