import { useCallback, useState } from 'react';

export interface DialogState {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/**
 * A dialog and the record that it is about. `show` stays the same function.
 *
 * It also serves a page with several dialogs of which one is open at a time: the record then has a `kind` that says
 * which.
 */
export function useTarget<T = never>() {
  const [{ open, target }, setState] = useState<{ open: boolean; target?: T }>({ open: false });
  const show = useCallback((record?: T) => setState({ open: true, target: record }), []);
  // When one dialog opens another, the first one's closing must not close the second.
  const onOpenChange = (isOpen: boolean): void =>
    setState((state) => (state.target === target ? { open: isOpen, target } : state));
  const dialog: DialogState = { open, onOpenChange };
  return { target, show, dialog };
}
