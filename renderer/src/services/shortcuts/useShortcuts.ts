import { useEffect, useEffectEvent, useSyncExternalStore, type RefObject } from 'react';
import { isNavKey, type NavKey } from '#data/navigation/nav';
import { isDialogOpen } from '#kit';
import type { ShortcutBinding } from '#shared/shortcuts/shortcuts';
import {
  currentBindings,
  init,
  isHandled,
  onBindingsChanged,
  onHandledChanged,
  registerHandler,
} from './shortcutClient';

interface Covered {
  /** The view whose shortcut it is, if that may stand in a dialog itself. */
  over?: RefObject<Element | null>;
  inDialog?: () => void;
}

/** Runs the latest callback when the action fires, or `inDialog` while a dialog covers the view. */
export function useKeyboardShortcut(
  actionId: string,
  callback: (actionId: string) => void,
  { over, inDialog }: Covered = {},
): void {
  const run = useEffectEvent((id: string) => (isDialogOpen(over?.current) ? inDialog?.() : callback(id)));
  useEffect(() => registerHandler(actionId, (id) => run(id)), [actionId]);
}

export const useShortcutBindings = (): readonly ShortcutBinding[] =>
  useSyncExternalStore(onBindingsChanged, currentBindings);

/** The shortcut as it is set now, if the open page handles it. */
export function useHandledShortcut(actionId: string): ShortcutBinding | undefined {
  const isOn = useSyncExternalStore(onHandledChanged, () => isHandled(actionId));
  const binding = useShortcutBindings().find(({ id }) => id === actionId);
  return isOn && binding?.accelerator ? binding : undefined;
}

/** For the frame of a window, once: starts its shortcuts, and opens the pages of the navigation shortcuts. */
export function useWindowShortcuts(navigate: (key: NavKey) => void): void {
  const open = useEffectEvent(navigate);
  const bindings = useShortcutBindings();

  useEffect(() => {
    const started = init();
    return () => void started.then((end) => end());
  }, []);

  useEffect(() => {
    const ends = bindings.map(({ id, navKey = '' }) =>
      isNavKey(navKey) ? registerHandler(id, () => isDialogOpen() || open(navKey)) : undefined,
    );
    return () => ends.forEach((end) => end?.());
  }, [bindings]);
}
