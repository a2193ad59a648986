import { useState } from 'react';

/** Whether a dialog is part of the page: from its first opening on, for the life of the page. */
export function useLazyMount(open: boolean): boolean {
  const [mounted, setMounted] = useState(open);
  if (open && !mounted) setMounted(true);
  return mounted || open;
}
