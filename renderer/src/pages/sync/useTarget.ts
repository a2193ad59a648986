import { useState } from 'react';

/** A dialog and the record that it is about, which stays in it while it fades out. */
export function useTarget<T>() {
  const [{ open, target }, setState] = useState<{ open: boolean; target?: T }>({ open: false });
  return {
    target,
    show: (record?: T) => setState({ open: true, target: record }),
    dialog: { open, onOpenChange: (isOpen: boolean) => setState({ open: isOpen, target }) },
  };
}
