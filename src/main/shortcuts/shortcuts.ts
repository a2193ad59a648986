import { join } from 'node:path';
import type { HostApi, MenuEntry } from '#bridge/channels';
import type { BridgeServer, Caller } from '#bridge/server';
import { JsonFile } from '#platform/files';
import { isPlainObject } from '#shared/settings/merge';
import {
  addShortcut,
  changeAccelerator,
  mergeBindings,
  removeShortcut,
  resetAccelerators,
  type ShortcutBinding,
  type StoredShortcuts,
} from '#shared/shortcuts/shortcuts';
import { buildMenu } from './menu';

/** The keyboard shortcuts. The user's changes are in `shortcuts.json`, which one call at a time changes. */
export type Shortcuts = Omit<HostApi['shortcuts'], 'onTrigger'>;

export function openShortcuts(dataFolder: string): Shortcuts {
  const file = new JsonFile(join(dataFolder, 'shortcuts.json'), parseStored);
  const change = async (edit: (stored: StoredShortcuts) => StoredShortcuts): Promise<ShortcutBinding[]> =>
    mergeBindings(await file.change(edit));
  return {
    getBindings: async () => mergeBindings(await file.read()),
    updateBinding: (id, accelerator) => change((stored) => changeAccelerator(stored, id, accelerator)),
    addBinding: (input) => change((stored) => addShortcut(stored, input)),
    removeBinding: (id) => change((stored) => removeShortcut(stored, id)),
    resetBindings: () => change(resetAccelerators),
  };
}

/** Answers the pages' calls about shortcuts and the application menu, which pages draw themselves. */
export function registerShortcutsIpc(bridge: BridgeServer, shortcuts: Shortcuts): { reinstallMenu(): Promise<void> } {
  let menu: MenuEntry[] = buildMenu([]);
  const buildAndInstallAppMenu = (bindings: ShortcutBinding[]): ShortcutBinding[] => {
    menu = buildMenu(bindings);
    bridge.push('menu:changed', menu);
    return bindings;
  };
  bridge.register('shortcuts', {
    getBindings: () => shortcuts.getBindings(),
    updateBinding: async (_caller, id, accelerator) =>
      buildAndInstallAppMenu(await shortcuts.updateBinding(id, accelerator)),
    resetBindings: async () => buildAndInstallAppMenu(await shortcuts.resetBindings()),
    addBinding: async (_caller, input) => buildAndInstallAppMenu(await shortcuts.addBinding(input)),
    removeBinding: async (_caller, id) => buildAndInstallAppMenu(await shortcuts.removeBinding(id)),
  });
  bridge.register('menu', {
    get: () => menu,
    choose: dispatchToFocusedWindow,
  });
  return { reinstallMenu: async () => void buildAndInstallAppMenu(await shortcuts.getBindings()) };
}

/** A menu command goes back to the window that sent it, because that is the one in focus. */
const dispatchToFocusedWindow = (page: Caller, actionId: string): void => page.push('shortcuts:trigger', actionId);

function parseStored(stored: unknown): StoredShortcuts {
  if (!isPlainObject(stored)) return { overrides: {}, custom: [] };
  // In files of versions without custom shortcuts, the whole document is the `overrides`.
  if (!('overrides' in stored) && !('custom' in stored)) return { overrides: texts(stored), custom: [] };
  return {
    overrides: isPlainObject(stored.overrides) ? texts(stored.overrides) : {},
    custom: Array.isArray(stored.custom) ? stored.custom.filter(isOwn).slice(-MOST) : [],
  };
}

const texts = (record: Record<string, unknown>): Record<string, string> =>
  Object.fromEntries(Object.entries(record).filter((entry): entry is [string, string] => typeof entry[1] === 'string'));

/** Each page gets all of them, and the file may come from a backup that somebody changed. */
const MOST = 200;

const isOwn = (value: unknown): value is ShortcutBinding =>
  isPlainObject(value) &&
  value.category === 'navigation' &&
  ['id', 'label', 'accelerator'].every((key) => typeof value[key] === 'string');
