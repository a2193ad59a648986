import { FluentProvider } from '@fluentui/react-components';
import { useLayoutEffect, useMemo, useSyncExternalStore, type ReactNode } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { lookOf } from './appearance';
import './page.css';

/** Applies the theme, text size, language and text direction of the settings to everything inside it. */
export function AppearanceProvider({ children }: { children: ReactNode }) {
  const { appearance } = useSettings();
  const prefersDark = useSystemPrefersDark();
  const look = useMemo(() => lookOf(appearance, prefersDark), [appearance, prefersDark]);

  useLayoutEffect(() => {
    const root = document.documentElement;
    root.lang = look.language;
    root.dir = look.dir;
    root.dataset.theme = look.dark ? 'dark' : 'light';
    root.style.fontSize = look.rootFontSize;
    rememberBackdrop(root, look.theme.colorNeutralBackground2);
  }, [look]);

  return (
    <FluentProvider theme={look.theme} dir={look.dir} style={{ height: '100%' }}>
      {children}
    </FluentProvider>
  );
}

/**
 * Stores the background colour for `backdrop.js`, which paints the next window with it before anything else is loaded.
 */
function rememberBackdrop(root: HTMLElement, color: string | undefined): void {
  root.style.backgroundColor = color ?? '';
  try {
    localStorage.setItem('tavo.backdrop', color ?? '');
  } catch {
    // Without storage the next window starts white.
  }
}

/** Whether the operating system prefers dark colours. Follows its changes. */
const useSystemPrefersDark = (): boolean => useSyncExternalStore(watchPreference, () => darkQuery().matches);

const darkQuery = (): MediaQueryList => matchMedia('(prefers-color-scheme: dark)');

function watchPreference(listener: () => void): () => void {
  const query = darkQuery();
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
