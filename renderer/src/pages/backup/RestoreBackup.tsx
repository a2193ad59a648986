/*
 * Offers two ways to a restore: a file that was dropped or chosen, and a backup from the list.
 * Both become a `RestoreTarget` passed to `show`, and the one `RestoreDialog` at the end asks and
 * carries it out. A file first waits in `picked` until its own Restore button is clicked, while a
 * listed backup goes to the dialog at once. If the history of the books has failed, the page also
 * hints at which backup to take and offers `StartAfresh`.
 */
import { useState } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import {
  ArchiveRegular,
  ArrowUploadRegular,
  CheckmarkRegular,
  FolderOpenRegular,
  WarningRegular,
} from '@fluentui/react-icons';
import { lastSegment } from '#basics/lastSegment';
import { EmptyState, TONES, formatDateTime, notify, useTarget } from '#kit';
import { useHistory } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { EditGate } from '#forms/rights/EditGate';
import { AlertTip } from '#kit/page/AlertTip';
import { DropZone } from '#kit/page/DropZone';
import { Caption, IconTile, Panel, Row, Title } from '#kit/page/cards';
import { LinesCard } from '#kit/page/MainWithSide';
import { BackupPage } from './BackupPage';
import { pickBackupFile } from './backups';
import { RestoreDialog, type RestoreTarget } from './RestoreDialog';
import { StartAfresh } from './StartAfresh';
import { formatBytes, marksOf } from './texts';
import { useBackups } from './useBackups';

const RESTORE_TIPS = [
  'Only restore backups you trust — this replaces everything currently in TAVO',
  'Take a fresh local backup first if you might want to undo this',
  'Restoring does not affect backups already saved to this computer or Drive',
];

/**
 * `margin` and `padding` of 0 remove the indent that browsers give a `ul`. `minWidth: 0` and
 * `anywhere` let long file names wrap without pushing the button aside.
 */
const useStyles = makeStyles({
  texts: { flex: '1 1 0', minWidth: 0 },
  name: { fontWeight: tokens.fontWeightSemibold, overflowWrap: 'anywhere' },
  list: { display: 'flex', flexDirection: 'column', gap: tokens.spacingVerticalM, margin: 0, padding: 0 },
});

/** Puts a backup in the place of the shop's data. */
export function RestoreBackup() {
  const styles = useStyles();
  const backups = useBackups();
  // Separate from `target`, which belongs to the dialog. Nothing clears `picked`, so after a
  // cancelled or failed restore the file is still there to try again; another file replaces it.
  const [picked, setPicked] = useState<RestoreTarget>();
  const { target, show, dialog } = useTarget<RestoreTarget>();
  // Hides the whole panel for files. The list below doesn't depend on it and has only the
  // surrounding `EditGate`.
  const mayRestore = usePermissions().can('sync', 'edit');
  const isDamaged = useHistory().kind === 'failed';

  // Takes any file without checking its name or content. Only the handle is kept: the bytes are
  // read once the dialog describes the backup, and again for the restore, so an unreadable file
  // shows up there and not here.
  const drop = (file: File): void => {
    setPicked({ subtitle: file.name, source: { dropped: file } });
    notify({ title: 'Backup file loaded', body: file.name });
  };
  // With a host this yields a path, and the host reads the file itself without an upload. Null,
  // from a cancelled or failed choice, leaves an earlier `picked` in place.
  const choose = async (): Promise<void> => {
    const filePath = await pickBackupFile();
    if (filePath) setPicked({ subtitle: lastSegment(filePath), source: { filePath } });
  };

  // The hint for damaged books needs at least one backup; with an empty list the empty state
  // stands alone. A backup on a disconnected disk stays listed, but its button is disabled. Listed
  // backups are restored by their id, and the date and file name only serve as the dialog's
  // subtitle.
  return (
    <BackupPage
      backups={backups}
      side={<LinesCard title="Before you restore" lines={RESTORE_TIPS} icon={<WarningRegular color={TONES.amber} />} />}
    >
      <AlertTip
        intent="warning"
        title="Restoring replaces current data"
        detail="Any unsaved changes since your last backup will be overwritten. Back up first if unsure."
      />
      <EditGate module="sync">
        {mayRestore && (
          <Panel>
            <DropZone
              icon={<ArrowUploadRegular />}
              title="Drop a backup file here"
              hint="or click to browse for a .tvb file"
              button={{ label: 'Choose File', icon: <FolderOpenRegular /> }}
              low={!!picked}
              onDrop={drop}
              onBrowse={() => void choose()}
              onButton={() => void choose()}
            />
            {picked && (
              <Row>
                <IconTile icon={<CheckmarkRegular />} color="green" />
                <div className={styles.texts}>
                  <div className={styles.name}>{picked.subtitle}</div>
                  <Caption>Ready to restore</Caption>
                </div>
                <Button appearance="primary" onClick={() => show(picked)}>
                  Restore
                </Button>
              </Row>
            )}
          </Panel>
        )}
        <Panel>
          <Title>Available Backups</Title>
          {backups.list.length === 0 && (
            <EmptyState text="No backups yet" hint="Make one under Backup To Computer." icon={<ArchiveRegular />} />
          )}
          {isDamaged && backups.list.length > 0 && (
            <Caption>Restore the newest one that wasn't made before a restore.</Caption>
          )}
          <ul className={styles.list}>
            {backups.list.map((backup) => (
              <Row key={backup.id} role="listitem">
                <IconTile icon={<ArchiveRegular />} />
                <div className={styles.texts}>
                  <div className={styles.name}>{backup.fileName}</div>
                  <Caption>
                    {[formatDateTime(backup.createdAt), formatBytes(backup.sizeBytes), ...marksOf(backup)].join(' · ')}
                  </Caption>
                </div>
                <Button
                  disabled={backup.isDisconnected}
                  onClick={() =>
                    show({
                      subtitle: `From ${formatDateTime(backup.createdAt)} · ${backup.fileName}`,
                      source: { id: backup.id },
                    })
                  }
                >
                  Restore
                </Button>
              </Row>
            ))}
          </ul>
        </Panel>
        {isDamaged && <StartAfresh />}
      </EditGate>
      <RestoreDialog {...dialog} target={target} />
    </BackupPage>
  );
}
