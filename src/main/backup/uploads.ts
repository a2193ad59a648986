import { randomUUID } from 'node:crypto';
import { appendFile, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Caller } from '#bridge/server';
import { assertRoomFor } from '../files/receivedFiles';

export type Uploads = ReturnType<typeof openUploads>;

/** Files that were dropped on a page. Each is kept until it has been used or the page is closed. */
export function openUploads(dataFolder: string) {
  const folder = join(dataFolder, 'received');
  // A killed run may have left some.
  const emptied = rm(folder, { recursive: true, force: true }).catch(() => undefined);
  const uploads = new Map<string, { path: string; written: Promise<unknown> }>();

  const begin = (caller: Caller): string => {
    const id = randomUUID();
    uploads.set(id, { path: join(folder, id), written: emptied.then(() => mkdir(folder, { recursive: true })) });
    caller.onGone(() => void remove(id));
    return id;
  };
  const remove = async (id: string): Promise<void> => {
    const upload = uploads.get(id);
    uploads.delete(id);
    await upload?.written.catch(() => undefined);
    if (upload) await rm(upload.path, { force: true });
  };

  return {
    async receive(caller: Caller, uploadId: string | null, chunk: Uint8Array): Promise<string> {
      const id = uploadId ?? begin(caller);
      const upload = uploads.get(id);
      if (!upload) throw new Error('The file did not arrive whole. Drop it again.');
      upload.written = upload.written
        .then(() => assertRoomFor(chunk.length, dataFolder, dataFolder))
        .then(() => appendFile(upload.path, chunk));
      try {
        await upload.written;
      } catch (error) {
        // The part that arrived is removed, as it may be what fills the disk.
        await remove(id);
        throw error;
      }
      return id;
    },
    /** Runs `work` with the path of a received file, or with undefined if there is none, and then removes the file. */
    use: <T>(uploadId: string, work: (path: string | undefined) => Promise<T>) =>
      work(uploads.get(uploadId)?.path).finally(() => remove(uploadId)),
    removeAll: async (): Promise<void> => void (await Promise.all([...uploads.keys()].map(remove))),
  };
}
