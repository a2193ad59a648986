import { useCallback, useEffect, useRef, useState } from 'react';
import { reasonOf, notifyFailure } from '#kit';
import type { BackupEntry, HostBackupSettings, ShownBackupSettings } from '#shared/backup/backups';
import { getBackupSettings, listBackups, setBackupSettings } from './backups';

export type Backups = ReturnType<typeof useBackups>;

/** The list of backups and their settings, as a page has them. */
export function useBackups() {
  /** Undefined until they are loaded. */
  const [settings, setSettings] = useState<ShownBackupSettings>();
  /** Newest first. */
  const [list, setList] = useState<readonly BackupEntry[]>([]);
  /** Why the last load failed. */
  const [failure, setFailure] = useState<string>();
  const changes = useRef(0);

  /** Reads both again. Never fails. */
  const reload = useCallback(async () => {
    try {
      const [current, backups] = await Promise.all([getBackupSettings(), listBackups()]);
      setSettings(current);
      setList(backups);
      setFailure(undefined);
    } catch (error) {
      setFailure(reasonOf(error, 'The backups could not be read.'));
    }
  }, []);
  useEffect(() => void reload(), [reload]);

  /** Answers whether the settings were stored; a failure was told to the user. */
  const change = async (patch: Partial<HostBackupSettings>): Promise<boolean> => {
    const number = ++changes.current;
    // Shown before it is stored, so that the next press on a stepper counts from the new value.
    setSettings((current) => current && { ...current, ...patch });
    try {
      const stored = await setBackupSettings(patch);
      if (number === changes.current) setSettings(stored);
      return true;
    } catch (error) {
      notifyFailure(error, { title: 'Could not save the backup settings' });
      await reload();
      return false;
    }
  };

  return { settings, list, failure, reload, change };
}
