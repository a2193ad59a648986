/*
 * Checks the calls of `./backups` against a stubbed host: the upload in pieces, a refused restore,
 * and what is left without a host. The stub logs to `calls`, which each test starts with empty.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getBackupSettings, listBackups, restoreBackup, setBackupSettings } from './backups';

/**
 * Has to equal `UPLOAD_BYTES` in `./backups`, or the expected pieces no longer fit.
 */
const MEGABYTE = 1024 * 1024;
let calls: unknown[];
let refusal: string | undefined;

beforeEach(() => {
  calls = [];
  refusal = undefined;
  const backup = {
    async receive(uploadId: string | null, bytes: Uint8Array) {
      calls.push(['receive', uploadId, bytes.length, bytes[0]]);
      return 'upload-1';
    },
    async restore(source: object) {
      calls.push(['restore', source]);
      // Thrown after logging, so a test can see that the upload came first.
      if (refusal) throw new Error(refusal);
      return { restarting: true };
    },
  };
  vi.stubGlobal('api', { backup });
});
afterEach(() => vi.unstubAllGlobals());

it('hands a dropped file over in pieces', async () => {
  const file = new Uint8Array(2.5 * MEGABYTE);
  // Marks the start of each piece with 1, 2 and 3, which proves their order.
  [0, 1, 2].forEach((piece) => (file[piece * MEGABYTE] = piece + 1));
  await restoreBackup({ dropped: new Blob([file]) });
  expect(calls).toEqual([
    ['receive', null, MEGABYTE, 1],
    ['receive', 'upload-1', MEGABYTE, 2],
    ['receive', 'upload-1', MEGABYTE / 2, 3],
    ['restore', { uploadId: 'upload-1' }],
  ]);
});

it('says why a restore is refused', async () => {
  refusal = 'This backup file is corrupted and cannot be read.';
  // Even an empty file is sent as one piece of length 0, since the restore needs an upload id.
  await expect(restoreBackup({ dropped: new Blob([]) })).rejects.toThrow(refusal);
  expect(calls).toEqual([
    ['receive', null, 0, undefined],
    ['restore', { uploadId: 'upload-1' }],
  ]);
});

it('keeps the settings without a host, and says why it restores nothing', async () => {
  vi.stubGlobal('api', undefined);
  const defaults = { folder: '', autoEnabled: false, retentionCount: 5 };
  expect(await getBackupSettings()).toMatchObject(defaults);
  expect(await setBackupSettings({ folder: '/usb', retentionCount: 3 })).toMatchObject({
    folder: '',
    retentionCount: 3,
  });
  // Relies on the 3 stored by the call before.
  expect(await setBackupSettings({ folder: '/usb' })).toMatchObject({ folder: '', retentionCount: 3 });
  expect(await listBackups()).toEqual([]);
  await expect(restoreBackup({ id: 'a' })).rejects.toThrow('only be restored in the desktop app');
});
