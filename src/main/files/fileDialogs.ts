import { existsSync } from 'node:fs';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import type { FileFilter } from '#bridge/channels';
import type { Caller } from '#bridge/server';
import type { Dialogs } from '#platform/dialogs';
import { placeToSave } from './ownFiles';
import type { PageDialogs } from './pageDialogs';

/** Asks people for files, in the system's own dialog where there is one, else in the page that asks. */
export interface FileDialogs {
  open(caller: Caller, options: { filters: FileFilter[]; multiple: boolean }): Promise<string[]>;
  save(caller: Caller, options: { defaultPath: string; filters: FileFilter[] }): Promise<string | null>;
  folder(caller: Caller): Promise<string | null>;
}

/** `returnTo` resolves when somebody goes back to the window that asks, in front of the dialog. `forgetPlace` is for the next person. */
export function createFileDialogs(
  native: Dialogs,
  inPage: PageDialogs,
  returnTo: (caller: Caller) => Promise<unknown> | undefined,
): FileDialogs & { forgetPlace(): void } {
  /** Where somebody saved last. The next file is offered there. */
  let place = '';
  const askOne = async (
    caller: Caller,
    mode: 'save' | 'folder',
    defaultPath: string,
    filters: FileFilter[],
  ): Promise<string | null> => (await inPage.ask(caller, { mode, multiple: false, filters, defaultPath }))[0] ?? null;
  const askToSave = async (caller: Caller, defaultPath: string, filters: FileFilter[]): Promise<string | null> => {
    const chosen = await native.saveFile({ defaultPath, filters, until: returnTo(caller) });
    if (chosen === undefined) return askOne(caller, 'save', defaultPath, filters);
    if (chosen === null) return null;
    const path = await placeToSave(chosen);
    // In a shared folder another user may have put a link there since. The dialog has asked only about the file that it named.
    const isOther = path !== resolve(chosen) && existsSync(path);
    const question = {
      kind: 'question',
      title: 'Replace file',
      text: `${path} is there already. Replace it?`,
    } as const;
    return isOther && !(await native.showMessage(question)) ? null : path;
  };
  return {
    open: async (caller, { filters, multiple }) =>
      (await native.openFiles({ filters, multiple, until: returnTo(caller) })) ??
      inPage.ask(caller, { mode: 'open', multiple, filters, defaultPath: '' }),
    save: async (caller, { defaultPath, filters }) => {
      const isName = defaultPath !== '' && !isAbsolute(defaultPath);
      const path = await askToSave(caller, isName ? join(place, defaultPath) : defaultPath, filters);
      if (path !== null) place = dirname(path);
      return path;
    },
    forgetPlace: () => void (place = ''),
    folder: async (caller) => {
      const chosen = await native.chooseFolder({ until: returnTo(caller) });
      return chosen === undefined ? askOne(caller, 'folder', '', []) : chosen;
    },
  };
}
