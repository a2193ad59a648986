import { ArrowUploadRegular } from '@fluentui/react-icons';
import { waitingDrafts } from '#data/drafts/drafts';
import { ActionDialog, notify, useLoaded, useTarget, type DialogState } from '#kit';
import type { LaterChanges, LaterChangesQuestion } from '#shared/backup/backups';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { describeBackup, restoreBackup, type RestoreSource } from './backups';
import { LaterChangesDialog } from './LaterChangesDialog';
import { KEPT_COPY, booksOf } from './texts';

/** A backup as the dialog names it. */
export interface RestoreTarget {
  subtitle: string;
  source: RestoreSource;
}

interface RestoreDialogProps extends DialogState {
  target: RestoreTarget | undefined;
}

const DONE = { title: 'Backup Restored', body: 'TAVO is restarting to load the restored data.' };

/** Asks before a backup takes the place of the shop's data. It can't be closed until that is done or has failed. */
export function RestoreDialog({ target, open, onOpenChange }: RestoreDialogProps) {
  const { target: question, show: ask, dialog: asking } = useTarget<LaterChangesQuestion>();
  // A shop that is damaged may tell neither.
  const unsaved = useLoaded(open && target, readUnsaved);
  const books = useLoaded(open && target, readBooks);

  const begin = async (): Promise<void | false> => {
    const asked = target && (await restoreBackup(target.source));
    if (!asked) return;
    ask(asked);
    onOpenChange(false);
    return false;
  };
  const answer = async (laterChanges: LaterChanges): Promise<void> => {
    if (target) await restoreBackup(target.source, laterChanges);
    asking.onOpenChange(false);
    notify(DONE);
  };

  return (
    <>
      <ActionDialog
        open={open}
        onOpenChange={onOpenChange}
        title="Restore this backup?"
        subtitle={target?.subtitle}
        icon={<ArrowUploadRegular />}
        accent="red"
        note={[
          ...(books ? [`Your books afterwards: ${books}.`] : []),
          'Restoring replaces your current data and restarts TAVO. This cannot be undone.',
          KEPT_COPY,
          ...(unsaved ? [`What was left open and never saved is lost: ${unsaved}.`] : []),
        ].join(' ')}
        noteIntent="warning"
        primaryLabel="Restore"
        danger
        successTitle={DONE.title}
        successMessage={DONE.body}
        onSubmit={begin}
      />
      <LaterChangesDialog {...asking} backup={target?.subtitle} question={question} onAnswer={answer} />
    </>
  );
}

/** What a backup holds. Of one that can't be read, the restore says why. */
const readBooks = async ({ source }: RestoreTarget): Promise<string> => booksOf(await describeBackup(source));

/** What was being entered in windows that have closed since. */
async function readUnsaved(): Promise<string> {
  const kinds = (await waitingDrafts()).map(({ place }) => (place === 'checkout' ? 'Sale' : DOC_KINDS[place].txnTitle));
  return [...new Set(kinds)].join(', ');
}
