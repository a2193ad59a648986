import { FluentProvider } from '@fluentui/react-components';
import { useLayoutEffect, useMemo, useSyncExternalStore, type ReactNode } from 'react';
import { useSettings } from '#data/settings/settingsStore';
import { lookOf } from './appearance';
import './page.css';

/** Shows everything beneath it in the theme, text size, language and direction of the settings, live. */
export function AppearanceProvider({ children }: { children: ReactNode }) {
  const { appearance } = useSettings();
  const prefersDark = useSystemPrefersDark();
  const { accent, fontSize, themeMode, language } = appearance;
  const look = useMemo(
    () => lookOf({ accent, fontSize, themeMode, language }, prefersDark),
    [accent, fontSize, themeMode, language, prefersDark],
  );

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

/** `backdrop.js` paints the next window with it before anything else is loaded. */
function rememberBackdrop(root: HTMLElement, color: string | undefined): void {
  root.style.backgroundColor = color ?? '';
  try {
    localStorage.setItem('tavo.backdrop', color ?? '');
  } catch {
    // A browser without storage opens its windows white.
  }
}

/** Whether the operating system asks for dark colours, now. */
const useSystemPrefersDark = (): boolean => useSyncExternalStore(watchPreference, () => darkQuery().matches);

const darkQuery = (): MediaQueryList => matchMedia('(prefers-color-scheme: dark)');

function watchPreference(listener: () => void): () => void {
  const query = darkQuery();
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
