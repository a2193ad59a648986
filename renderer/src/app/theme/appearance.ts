import type { Theme } from '@fluentui/react-components';
import { DEFAULT_LANGUAGE, isRtl } from '#data/translations/languages';
import { FONT_SCALE_BY_KEY, getDarkThemeFor, getLightThemeFor } from '#kit/theme/accents';
import type { AppearanceSettings } from '#shared/settings/settings';

/** How much Fluent UI's font sizes grow with the text size. The page's root font size has factors of its own. */
const TEXT_PX_FACTOR: ReadonlyMap<string, number> = new Map([
  ['sm', 0.88],
  ['md', 1],
  ['lg', 1.18],
]);

/** The look of the page that follows from the appearance settings. */
interface Look {
  theme: Theme;
  dark: boolean;
  language: string;
  dir: 'ltr' | 'rtl';
  /** The font size of the root element, in percent. */
  rootFontSize: string;
}

/** Works out the look from the settings. An empty or unknown value counts as the default. */
export function lookOf(appearance: Partial<AppearanceSettings>, systemPrefersDark: boolean): Look {
  const dark = appearance.themeMode === 'dark' || (appearance.themeMode === 'system' && systemPrefersDark);
  const language = appearance.language || DEFAULT_LANGUAGE;
  const fontSize = appearance.fontSize ?? '';
  return {
    theme: themeFor(appearance.accent || 'teal', dark, TEXT_PX_FACTOR.get(fontSize) ?? 1),
    dark,
    language,
    dir: isRtl(language) ? 'rtl' : 'ltr',
    rootFontSize: `${Math.round((FONT_SCALE_BY_KEY.get(fontSize) ?? 1) * 100)}%`,
  };
}

function themeFor(accent: string, dark: boolean, textFactor: number): Theme {
  const theme = dark ? getDarkThemeFor(accent) : getLightThemeFor(accent);
  return textFactor === 1 ? theme : scaleText(theme, textFactor);
}

/** The theme with its font sizes and line heights multiplied. Only those in pixels change. */
function scaleText(theme: Theme, factor: number): Theme {
  const scaled = Object.entries(theme)
    .filter(([token, value]) => /^(fontSize|lineHeight)/.test(token) && /^[\d.]+px$/.test(String(value)))
    .map(([token, value]) => [token, `${Math.round(parseFloat(String(value)) * factor * 100) / 100}px`]);
  return { ...theme, ...Object.fromEntries(scaled) };
}
