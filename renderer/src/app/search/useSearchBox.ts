import { useEffect, useRef, useState } from 'react';

/** The panel closes this long after the box has lost the focus, so that a click on one of its rows still arrives. */
const BLUR_DELAY_MS = 150;

interface SearchBox {
  open: boolean;
  setOpen: (open: boolean) => void;
  /** The panel opens with the focus and closes soon after it has gone. */
  focusProps: { onFocus: () => void; onBlur: () => void };
}

export function useSearchBox(): SearchBox {
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [open, setOpen] = useState(false);
  useEffect(() => () => clearTimeout(closing.current), []);

  return {
    open,
    setOpen,
    focusProps: {
      onFocus: () => {
        clearTimeout(closing.current);
        setOpen(true);
      },
      onBlur: () => void (closing.current = setTimeout(() => setOpen(false), BLUR_DELAY_MS)),
    },
  };
}
