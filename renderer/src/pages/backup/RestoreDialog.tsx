import { ArrowUploadRegular } from '@fluentui/react-icons';
import { ActionDialog } from '#kit';
import { restoreBackup, type RestoreSource } from './backups';

/** A backup as the dialog names it. */
export interface RestoreTarget {
  subtitle: string;
  source: RestoreSource;
}

interface RestoreDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  target: RestoreTarget | undefined;
}

/** Asks before a backup takes the place of the shop's data. It can't be closed until that is done or has failed. */
export function RestoreDialog({ target, ...frame }: RestoreDialogProps) {
  return (
    <ActionDialog
      {...frame}
      title="Restore this backup?"
      subtitle={target?.subtitle}
      icon={<ArrowUploadRegular />}
      accent="red"
      note="Restoring replaces your current data and restarts TAVO. This cannot be undone."
      noteIntent="warning"
      primaryLabel="Restore"
      danger
      successTitle="Backup Restored"
      successMessage="TAVO is restarting to load the restored data."
      onSubmit={() => target && restoreBackup(target.source)}
    />
  );
}
