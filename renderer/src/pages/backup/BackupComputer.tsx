/*
 * Shows the backups kept in a folder of this computer, makes new ones, and offers to restore or
 * delete those that are listed. One `useBackups` call at the top feeds the storage summary, the
 * backup panel and the grid, so they agree on the settings and entries. Making and deleting a
 * backup go to the host through `./backups`, then wait for `reload`, and only then report success.
 * Restoring is left to `RestoreDialog`: a row's menu merely hands it the target.
 */
import { useMemo } from 'react';
import { Button, Field, makeStyles, tokens } from '@fluentui/react-components';
import { FolderOpenRegular, SaveRegular } from '@fluentui/react-icons';
import { lastSegment } from '#basics/lastSegment';
import { usePermissions } from '#data/rights/usePermissions';
import {
  ConfirmDialog,
  SummaryCard,
  TONES,
  TavoDataGrid,
  formatDateTime,
  notify,
  useAction,
  useTarget,
  type GridColumn,
  type GridRow,
  notifyFailure,
} from '#kit';
import { Caption, CardHead, Panel, Row } from '#kit/page/cards';
import { LinesCard } from '#kit/page/MainWithSide';
import { CardGridButtons } from '#services/printing';
import type { BackupEntry, HostBackupSettings } from '#shared/backup/backups';
import { BackupPage } from './BackupPage';
import { createBackup, deleteBackup, pickBackupFolder, revealBackupFolder } from './backups';
import { RestoreDialog, type RestoreTarget } from './RestoreDialog';
import { formatBytes, marksOf, whereCopiesLie } from './texts';
import { useBackups, type Backups } from './useBackups';

/**
 * Until the settings have loaded, the tip names 5 backups. A stored count takes over after that: 8
 * gives "your 8 most recent local backups".
 */
const tipsFor = (settings: HostBackupSettings | undefined): string[] => [
  'Keep backups on a separate drive in case this computer fails',
  `We automatically keep your ${settings?.retentionCount ?? 5} most recent local backups`,
  'Restoring a backup replaces all current data — export first if unsure',
];

/**
 * The keys have to match those `rowOf` uses in `cells` and `sortVals`. A key renamed in one place
 * only leaves its column empty or sorts it wrongly.
 */
const BACKUP_COLUMNS: GridColumn[] = [
  // Sorted by the stored ISO time, which is exact to the millisecond.
  { key: 'date', label: 'Date', sortType: 'text', width: 150 },
  { key: 'size', label: 'Size', align: 'right', sortType: 'num', width: 100 },
  { key: 'location', label: 'Location', width: 200 },
];

/**
 * A path has no spaces to break at. `minWidth: 0` lets it become narrower than its text and
 * `anywhere` lets it wrap, so a long one doesn't push the Browse button out of the row.
 */
const useStyles = makeStyles({
  folder: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  path: { flex: '1 1 0', minWidth: 0, overflowWrap: 'anywhere' },
  grow: { flex: '1 1 0' },
});

/** Backups in a folder of this computer: the folder, a backup now, and the ones that are there. */
export function BackupComputer() {
  const backups = useBackups();
  const { settings, list } = backups;
  return (
    <BackupPage
      backups={backups}
      side={
        <>
          <SummaryCard
            label="Storage Used"
            value={formatBytes(list.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0))}
            subs={[
              { label: 'Backups kept', value: String(list.length) },
              { label: 'Folder', value: lastSegment(settings?.folder ?? '') },
            ]}
          />
          <LinesCard title="Good to know" lines={tipsFor(settings)} />
        </>
      }
    >
      <BackupNow {...backups} />
      <RecentBackups {...backups} />
    </BackupPage>
  );
}

/**
 * Takes the first entry as the newest, which relies on `listBackups` answering newest first. With
 * an empty list `newest` is undefined, and the caption then leaves out the size.
 */
function BackupNow({ settings, list: [newest], change, reload }: Backups) {
  const styles = useStyles();
  const mayChange = usePermissions().can('sync', 'edit');
  const { busy, run } = useAction();

  // A null folder means that the user chose none or that `pickBackupFolder` has already reported a
  // failure, so nothing more is said. The success message also needs a truthy answer from
  // `change`.
  const browse = async (): Promise<void> => {
    const folder = await pickBackupFolder();
    if (folder && (await change({ folder }))) notify('Backup folder updated');
  };
  // Waits for the reload before reporting success, so "Last local backup" and the grid can already
  // show the new entry. Errors are caught here, so `run` gets a promise that fulfils even when the
  // backup fails.
  const backUp = async (): Promise<void> => {
    try {
      await createBackup();
      await reload();
      notify({ title: 'Backup completed', body: 'Your data was saved.' });
    } catch (error) {
      notifyFailure(error, { title: 'Backup failed' });
    }
  };

  return (
    <Panel>
      <Field label="Backup Folder" hint={whereCopiesLie(settings)}>
        {(field) => (
          <div className={styles.folder}>
            <output {...field} dir="ltr" className={styles.path}>
              {settings?.folder}
            </output>
            {mayChange && (
              <Button icon={<FolderOpenRegular />} onClick={() => void browse()}>
                Browse
              </Button>
            )}
          </div>
        )}
      </Field>
      <Row wrap>
        <div className={styles.grow}>
          <Caption>
            Last local backup: {formatDateTime(newest?.createdAt)}
            {newest && ` · ${formatBytes(newest.sizeBytes)}`}
          </Caption>
        </div>
        <Button appearance="primary" icon={<SaveRegular />} disabledFocusable={busy} onClick={() => void run(backUp)}>
          {busy ? 'Backing up…' : 'Backup Now'}
        </Button>
      </Row>
    </Panel>
  );
}

function RecentBackups({ list, reload }: Backups) {
  const mayRestore = usePermissions().can('sync', 'edit');
  // Restoring and deleting each have their own target, as each has its own dialog. Taking `show`
  // out leaves `target` and `dialog` in the rest object for the JSX below.
  const { show: askToRestore, ...restoring } = useTarget<RestoreTarget>();
  const { show: askToDelete, ...deleting } = useTarget<BackupEntry>();
  // The menu items close over the edit right and both `show` functions, so these are dependencies
  // as much as the list is. Without `mayRestore` here, the menus would keep showing what an
  // earlier right allowed.
  const rows = useMemo(
    () =>
      list.map((backup): GridRow => {
        const { id, path, createdAt, isDisconnected } = backup;
        const restore = () => askToRestore({ subtitle: `From ${formatDateTime(createdAt)}`, source: { id } });
        // What can be done depends on the disk and the right. A disconnected backup offers neither
        // Restore nor Show in Folder, as its file can't be reached, but it can still be deleted
        // with the edit right. Without that right, a connected backup offers only Show in Folder,
        // and a disconnected one nothing.
        return {
          ...rowOf(backup),
          menuItems: [
            ...(mayRestore && !isDisconnected ? [{ label: 'Restore', onClick: restore }] : []),
            ...(isDisconnected ? [] : [{ label: 'Show in Folder', onClick: () => revealBackupFolder(path) }]),
            ...(mayRestore ? [{ label: 'Delete', color: TONES.red, onClick: () => askToDelete(backup) }] : []),
          ],
        };
      }),
    [list, mayRestore, askToRestore, askToDelete],
  );
  // Catches nothing itself: a failure skips the reload and the message, and rejects the promise
  // that `onConfirm` returns to the dialog.
  const remove = async ({ id }: BackupEntry): Promise<void> => {
    await deleteBackup(id);
    await reload();
    notify('Backup deleted');
  };
  // The card's buttons get the same columns and rows as the grid, so both work from one set of
  // data.
  const grid = { title: 'Recent Backups', columns: BACKUP_COLUMNS, rows };

  return (
    <Panel>
      <CardHead title="Recent Backups">
        <CardGridButtons {...grid} />
      </CardHead>
      <TavoDataGrid name="Backups" columns={BACKUP_COLUMNS} rows={rows} emptyText="No backups yet" />
      <RestoreDialog {...restoring.dialog} target={restoring.target} />
      <ConfirmDialog
        {...deleting.dialog}
        icon="trash"
        title="Delete this backup?"
        message={deletionOf(deleting.target)}
        onConfirm={() => deleting.target && remove(deleting.target)}
      />
    </Panel>
  );
}

/**
 * Runs on each render, also while no backup is chosen, hence the optional argument. The
 * disconnected case needs its own text because there the file survives and the entry comes back
 * with the disk.
 */
function deletionOf(backup: BackupEntry | undefined): string {
  const made = formatDateTime(backup?.createdAt);
  return backup?.isDisconnected
    ? `The disk with the backup from ${made} isn't connected. Its file stays there, and the backup is missing from the list until the disk is back.`
    : `This will permanently remove the backup from ${made}. This cannot be undone.`;
}

/**
 * Cells hold formatted text, `sortVals` the raw values to sort by. Sizes need the number: 9000000
 * is less than 10000000, but compared as text it would come after it.
 */
function rowOf(backup: BackupEntry): GridRow {
  const { id, createdAt, sizeBytes, path } = backup;
  // Without marks this is an empty string, and the location is the bare path. Marks "a" and "b" on
  // `/usb/x` give "(a, b) /usb/x".
  const marks = marksOf(backup).join(', ');
  return {
    id,
    cells: {
      date: formatDateTime(createdAt),
      size: formatBytes(sizeBytes),
      // The end of a long path is cut off.
      location: marks ? `(${marks}) ${path}` : path,
    },
    sortVals: { date: createdAt, size: sizeBytes },
  };
}
