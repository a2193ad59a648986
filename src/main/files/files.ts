import { basename, resolve } from 'node:path';
import { forgetOldest } from '#basics/forgetOldest';
import { ATTACHED, type FileFilter, type OpenDialogAnswer } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import type { Clock } from '../clock/clock';
import type { Log } from '../log';
import type { FileDialogs } from './fileDialogs';
import { readChosen, writeChosen } from './ownFiles';
import { imagesDir, readUploadedImageAsDataUrl, saveUploadedImage } from './storedImages';

interface Options {
  dataFolder: string;
  dialogs: FileDialogs;
  clock: Clock;
  log: Log;
}

/**
 * Lets pages read and write files that the user chose, and stored pictures. Only paths that a dialog returned to the same
 * page are allowed, and of these only what screens have a use for: a page may have answered the dialog itself.
 */
export function registerFilesIpc(bridge: BridgeServer, { dataFolder, dialogs, clock, log }: Options): void {
  const readable = new Set<string>();
  const writable = new Set<string>();
  const images = imagesDir(dataFolder);
  // By now others may have made a file of the name that somebody chose.
  bridge.onShift(() => [readable, writable].forEach((places) => places.clear()));

  const pick = async (
    caller: Caller,
    { filters = [], multiple = false }: { filters?: FileFilter[]; multiple?: boolean } = {},
  ): Promise<OpenDialogAnswer> => {
    const paths = await dialogs.open(caller, { filters, multiple });
    for (const path of paths) readable.add(placeFor(caller, path));
    forgetOldest(readable);
    return { canceled: paths.length === 0, paths };
  };

  bridge.register('files', {
    pick,
    pickImages: (caller, options) => pick(caller, { ...options, filters: [ATTACHED.image] }),
    async pickAttached(caller, kind) {
      const [path] = await dialogs.open(caller, { filters: [ATTACHED[kind]], multiple: false });
      return path ? basename(path) : null;
    },
    async pickSaveLocation(caller, { defaultPath = '', filters = [] } = {}) {
      const path = await dialogs.save(caller, { defaultPath, filters });
      if (path !== null) writable.add(placeFor(caller, path));
      forgetOldest(writable);
      return { canceled: path === null, path };
    },
    async readAsBase64(caller, path) {
      if (!readable.has(placeFor(caller, path))) throw new Error('Choose the file in the dialog first.');
      return (await readChosen(dataFolder, path)).toString('base64');
    },
    async writeBase64(caller, path, base64) {
      // It is good for one new file. Afterwards, somebody may have changed what lies there.
      if (!writable.delete(placeFor(caller, path))) throw new Error('Choose where to save the file first.');
      await writeChosen(dataFolder, path, Buffer.from(base64, 'base64'));
      return { path };
    },
    saveStoredImage: (_caller, base64, sourcePath, category) =>
      saveUploadedImage(images, base64, sourcePath, category, clock.now(), log),
    readStoredImageAsDataUrl: (_caller, reference) => readUploadedImageAsDataUrl(images, reference, log),
  });
}

/** Another person may sit at the next page. */
const placeFor = ({ id }: Caller, path: string): string => `${id} ${resolve(path)}`;
