import { useCallback, useState } from 'react';

/** A dialog and the record that it is about, which stays in it while it fades out. `show` stays the same function. */
export function useTarget<T>() {
  const [{ open, target }, setState] = useState<{ open: boolean; target?: T }>({ open: false });
  const show = useCallback((record?: T) => setState({ open: true, target: record }), []);
  return {
    target,
    show,
    dialog: { open, onOpenChange: (isOpen: boolean) => setState({ open: isOpen, target }) },
  };
}
