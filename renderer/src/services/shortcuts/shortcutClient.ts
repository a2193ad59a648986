import { Listeners } from '#basics/listeners';
import type { HostApi } from '#bridge/channels';
import { acceleratorFromEvent, displayAccelerator, isSameAccelerator } from '#shared/shortcuts/accelerator';
import { DEFAULT_SHORTCUTS, type NewShortcut, type ShortcutBinding } from '#shared/shortcuts/shortcuts';

type Callback = (actionId: string) => void;

const handlers = new Map<string, Set<Callback>>();
const listeners = new Listeners();
const handled = new Listeners();
let bindings: readonly ShortcutBinding[] = DEFAULT_SHORTCUTS;

/** The bindings as this page last heard of them. */
export const currentBindings = (): readonly ShortcutBinding[] => bindings;

/** The key of an action, as people read it; empty if it has none. */
export const keyOf = (actionId: string): string =>
  displayAccelerator(bindings.find(({ id }) => id === actionId)?.accelerator ?? '');

export const onBindingsChanged = listeners.add;

export async function getBindings(): Promise<readonly ShortcutBinding[]> {
  const host = globalThis.api?.shortcuts;
  return host ? setCurrentBindings(await host.getBindings()) : bindings;
}

export const updateBinding = (id: string, accelerator: string): Promise<readonly ShortcutBinding[]> =>
  change('Customizing', (host) => host.updateBinding(id, accelerator));

export const addBinding = (input: NewShortcut): Promise<readonly ShortcutBinding[]> =>
  change('Adding', (host) => host.addBinding(input));

export const removeBinding = (id: string): Promise<readonly ShortcutBinding[]> =>
  change('Removing', (host) => host.removeBinding(id));

/** Runs the callback whenever the action fires; the function returned ends that. */
export function registerHandler(actionId: string, callback: Callback): () => void {
  const registered = handlers.get(actionId) ?? new Set();
  handlers.set(actionId, registered.add(callback));
  handled.tell();
  return () => {
    registered.delete(callback);
    handled.tell();
  };
}

export const onHandledChanged = handled.add;

/** Whether a shortcut would do something on the page that is open now. */
export const isHandled = (actionId: string): boolean => (handlers.get(actionId)?.size ?? 0) > 0;

function dispatch(actionId: string): void {
  for (const callback of [...(handlers.get(actionId) ?? [])]) callback(actionId);
}

/** Starts the shortcuts of this window: its keys, and what is chosen in the application menu. */
export async function init(): Promise<() => void> {
  // Without the user's own combinations the built-in ones still work.
  await getBindings().catch(() => undefined);
  const { api } = globalThis;
  const watch = (event: KeyboardEvent): void => handleKey(event);
  const ends = [
    api?.shortcuts.onTrigger(dispatch),
    api?.menu.onChanged(() => void getBindings().catch(() => undefined)),
  ];
  window.addEventListener('keydown', watch);
  return () => {
    window.removeEventListener('keydown', watch);
    for (const end of ends) end?.();
  };
}

/** Runs the shortcut of a key press, unless a field that records keys, or something else, has handled it. */
function handleKey(event: KeyboardEvent): void {
  // A browser that fills in a field by itself reports a key press without a key.
  if (!event.key || event.defaultPrevented || isTyping(event)) return;
  const accelerator = acceleratorFromEvent(event);
  const binding = bindings.find((candidate) => isSameAccelerator(candidate.accelerator, accelerator));
  if (!binding) return;
  event.preventDefault();
  // A key that is held too long would print a receipt again and again.
  if (!event.repeat) dispatch(binding.id);
}

/**
 * Whether the key types a character into a field. A shortcut of a single letter must not keep people from typing it.
 */
function isTyping({ key, target, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  const plain = !ctrlKey && !metaKey && !altKey && !/^F\d+$/.test(key);
  return plain && target instanceof Element && target.matches('input, textarea, select, [contenteditable]');
}

async function change(
  doing: string,
  request: (host: HostApi['shortcuts']) => Promise<ShortcutBinding[]>,
): Promise<readonly ShortcutBinding[]> {
  const host = globalThis.api?.shortcuts;
  if (!host) throw new Error(`${doing} shortcuts is only supported in the desktop app for now`);
  return setCurrentBindings(await request(host));
}

function setCurrentBindings(list: readonly ShortcutBinding[]): readonly ShortcutBinding[] {
  bindings = list;
  listeners.tell();
  return list;
}
