import { createDarkTheme, createLightTheme, type BrandVariants, type Theme } from '@fluentui/react-components';
import type { AccentKey, FontSizeKey } from '#shared/settings/settings';
import { buildRamp, readableOn, withCalmLights } from './ramp';
import { withOneScale } from './scale';

interface AccentTheme {
  key: AccentKey;
  label: string;
  color: string;
  hover: string;
  pressed: string;
  soft: string;
}

/** The accent colours in the order of their swatches. */
export const ACCENT_THEMES: readonly [AccentTheme, ...AccentTheme[]] = [
  { key: 'blue', label: 'Blue', color: '#0F6CBD', hover: '#115EA3', pressed: '#0F548C', soft: '#EFF6FC' },
  { key: 'teal', label: 'Teal', color: '#038387', hover: '#026D71', pressed: '#02585B', soft: '#E0F3F3' },
  { key: 'green', label: 'Green', color: '#0E700E', hover: '#0C5E0C', pressed: '#0A4E0A', soft: '#E7F4E7' },
  { key: 'purple', label: 'Purple', color: '#5C2E91', hover: '#4E2779', pressed: '#3F2062', soft: '#F0E9F7' },
  { key: 'red', label: 'Red', color: '#C50F1F', hover: '#A80B18', pressed: '#8A0812', soft: '#FDE7E9' },
  { key: 'orange', label: 'Orange', color: '#CA5010', hover: '#AC4310', pressed: '#8E370E', soft: '#FBE8DB' },
  { key: 'pink', label: 'Pink', color: '#C239B3', hover: '#A32D96', pressed: '#84237A', soft: '#FCEAF8' },
];

const ACCENT_BY_KEY: ReadonlyMap<string, AccentTheme> = new Map(ACCENT_THEMES.map((accent) => [accent.key, accent]));

/** The text sizes that a user can choose, with the factor of the page's root text size. */
export const FONT_SIZES: readonly { key: FontSizeKey; label: string; scale: number }[] = [
  { key: 'sm', label: 'Small', scale: 1 },
  { key: 'md', label: 'Default', scale: 1.1 },
  { key: 'lg', label: 'Large', scale: 1.25 },
];

export const FONT_SCALE_BY_KEY: ReadonlyMap<string, number> = new Map(FONT_SIZES.map(({ key, scale }) => [key, scale]));

/** The shades of an accent; of blue for a key that isn't in the table. Like the themes, each is built once. */
export const rampFor = builtOnce((accentKey): BrandVariants =>
  buildRamp(ACCENT_BY_KEY.get(accentKey) ?? ACCENT_THEMES[0]),
);
export const getLightThemeFor = builtOnce((accentKey): Theme => adapt(createLightTheme(rampFor(accentKey))));
export const getDarkThemeFor = builtOnce((accentKey): Theme =>
  adapt(withRaisedWells(withVisibleTint(createDarkTheme(withCalmLights(rampFor(accentKey)))))),
);

const adapt = (theme: Theme): Theme =>
  withArabicFont(withOneScale(withOneRed(withOneAmber(withReadableText(withPressedShade(theme))))));

/** Fluent UI's pressed buttons are almost black. A chosen toggle button looks like every other filled button. */
const withPressedShade = (theme: Theme): Theme => ({
  ...theme,
  colorBrandBackgroundPressed: theme.colorBrandBackgroundSelected,
  colorBrandBackgroundSelected: theme.colorBrandBackground,
});

/** The colours in which texts and figures stand out. */
const TEXT_COLORS = [
  'colorBrandForeground1',
  'colorBrandForegroundLink',
  'colorCompoundBrandForeground1',
  'colorNeutralForeground2BrandSelected',
  'colorStatusSuccessForeground1',
  'colorStatusWarningForeground1',
  'colorStatusWarningForeground3',
  'colorStatusDangerForeground1',
  'colorPaletteRedForeground1',
  'colorPaletteGreenForeground1',
  'colorPaletteYellowForeground1',
  'colorPaletteMarigoldForeground1',
] as const satisfies readonly (keyof Theme)[];

/** Fluent UI chooses these colours for contrast with the page, but they also stand in chosen rows. */
const withReadableText = (theme: Theme): Theme => ({
  ...theme,
  ...Object.fromEntries(
    TEXT_COLORS.map((token) => [token, readableOn(theme.colorNeutralBackground1Selected, theme[token])]),
  ),
});

/** The star of a required field gets the red of all other texts. */
const withOneRed = (theme: Theme): Theme => ({
  ...theme,
  colorPaletteRedForeground3: theme.colorStatusDangerForeground1,
});

/** Fluent UI makes badges that warn yellow, and all else that warns amber. */
const withOneAmber = (theme: Theme): Theme => ({
  ...theme,
  colorPaletteYellowBackground1: theme.colorStatusWarningBackground1,
  colorPaletteYellowBorder1: theme.colorStatusWarningBorder1,
  colorPaletteYellowForeground1: theme.colorStatusWarningForeground3,
  colorPaletteYellowForeground2: theme.colorStatusWarningForeground3,
});

/** The font itself is loaded by `page.css`. */
const withArabicFont = (theme: Theme): Theme => ({
  ...theme,
  fontFamilyBase: theme.fontFamilyBase.replace(/sans-serif$/, "'TAVO Arabic', sans-serif"),
});

/** Fluent UI tints areas with the accent's darkest shades, which are darker than the dark page itself. */
function withVisibleTint(theme: Theme): Theme {
  const tint = (share: number): string =>
    `color-mix(in srgb, ${theme.colorBrandBackground} ${share}%, ${theme.colorNeutralBackground1})`;
  return {
    ...theme,
    colorBrandBackground2: tint(30),
    colorBrandBackground2Hover: tint(40),
    colorBrandBackground2Pressed: tint(22),
  };
}

/** Fluent UI makes badges, tiles and disabled buttons almost black in the dark, where they look like holes in a card. */
const withRaisedWells = (theme: Theme): Theme => ({
  ...theme,
  colorNeutralBackground3: '#333333',
  colorNeutralBackground3Hover: '#3d3d3d',
  colorNeutralBackground3Pressed: '#2e2e2e',
  colorNeutralBackground4: '#333333',
  colorNeutralBackground5: '#3d3d3d',
  colorNeutralBackgroundDisabled: '#333333',
  colorNeutralForegroundDisabled: '#757575',
});

function builtOnce<T>(build: (key: string) => T): (key: string) => T {
  const built = new Map<string, T>();
  return (key) => {
    const value = built.get(key) ?? build(key);
    built.set(key, value);
    return value;
  };
}
