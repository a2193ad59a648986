import { useCallback, useEffect, useRef, useState } from 'react';
import { reasonOf, notifyFailure } from '#kit';
import type { BackupEntry, HostBackupSettings, ShownBackupSettings } from '#shared/backup/backups';
import { getBackupSettings, listBackups, setBackupSettings } from './backups';

/** The list of backups and their settings, as a page has them. */
export interface Backups {
  /** Undefined until they are loaded. */
  settings: ShownBackupSettings | undefined;
  /** Newest first. */
  list: readonly BackupEntry[];
  /** Why the last load failed. */
  failure: string | undefined;
  /** Reads both again. Never fails. */
  reload: () => Promise<void>;
  /** Answers whether the settings were stored; a failure was told to the user. */
  change: (patch: Partial<HostBackupSettings>) => Promise<boolean>;
}

export function useBackups(): Backups {
  const [settings, setSettings] = useState<ShownBackupSettings>();
  const [list, setList] = useState<readonly BackupEntry[]>([]);
  const [failure, setFailure] = useState<string>();
  const changes = useRef(0);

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
