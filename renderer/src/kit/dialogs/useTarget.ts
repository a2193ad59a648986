import { useCallback, useState, type ReactElement } from 'react';

export interface DialogState {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** A dialog and the record that it is about. `show` stays the same function. */
export function useTarget<T = never>() {
  const [{ open, target }, setState] = useState<{ open: boolean; target?: T }>({ open: false });
  const show = useCallback((record?: T) => setState({ open: true, target: record }), []);
  // When one dialog opens another, the first one's closing must not close the second.
  const onOpenChange = (isOpen: boolean): void =>
    setState((state) => (state.target === target ? { open: isOpen, target } : state));
  const dialog: DialogState = { open, onOpenChange };
  return { target, show, dialog };
}

export type DrawDialog = (frame: DialogState) => ReactElement;

export type ShowDialog = (draw: DrawDialog) => void;

/**
 * The one open dialog of a page, which renders `dialog`. `show` stays the same function. Closing takes the dialog off the
 * page: one that then asks on needs `useTarget`.
 */
export function useDialog(): { show: ShowDialog; dialog: ReactElement | undefined } {
  const { target: draw, show, dialog } = useTarget<DrawDialog>();
  return { show, dialog: dialog.open ? draw?.(dialog) : undefined };
}
