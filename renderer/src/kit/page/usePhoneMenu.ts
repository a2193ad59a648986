import { useEffect, useEffectEvent } from 'react';
import { useResponsiveLayout } from '../window/layout';
import { clearPageMenu, setPageMenu, type PageMenuItem } from './pageMenu';

/** Keeps a page's own entries in a phone's top bar. Each acts on the page as it is when it is chosen. */
export function usePhoneMenu(entries: readonly PageMenuItem[]): void {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const keys = entries.map(({ key }) => key).join();
  const choose = useEffectEvent((chosen: string) => entries.find(({ key }) => key === chosen)?.onClick());
  const offer = useEffectEvent(() =>
    setPageMenu(entries.map((entry) => ({ ...entry, onClick: () => choose(entry.key) }))),
  );
  useEffect(() => {
    if (!isPhone) return undefined;
    offer();
    return clearPageMenu;
  }, [isPhone, keys]);
}
