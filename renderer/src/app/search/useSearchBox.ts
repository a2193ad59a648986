import { useEffect, useRef, useState } from 'react';

/** The panel closes this long after the box has lost the focus, so that a click on one of its rows still arrives. */
const BLUR_DELAY_MS = 150;

/** Whether the panel under a search box shows: it opens with the focus, and closes soon after that has gone. */
export function useSearchBox() {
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
