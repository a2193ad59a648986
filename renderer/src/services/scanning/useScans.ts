import { useEffect, useEffectEvent } from 'react';
import { takeScans, type ScanTaker } from './takers';

/** Hands what is scanned to a form while it is open, wherever the cursor is. */
export function useScans(open: boolean, form: Omit<ScanTaker, 'isBill'>): void {
  const take = useEffectEvent(form.take);
  const takeBack = useEffectEvent(() => form.takeBack?.());
  useEffect(() => (open ? takeScans({ take: (code) => take(code), takeBack: () => takeBack() }) : undefined), [open]);
}
