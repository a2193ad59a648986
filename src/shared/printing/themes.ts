import { lookUp } from '#basics/lookUp';
import type { PrintSettings } from '../settings/settings';

interface ThermalTheme {
  /** The style of the rules between sections. */
  div: 'dashed' | 'solid' | 'double' | 'dotted';
  /** A black bar across the top. */
  band: boolean;
  /** Colour of the company's name. */
  hdrColor: string;
  /** Centres the header's lines. */
  center: boolean;
  /** Boxes the receipt and its items. */
  grid?: boolean;
}

const thermal = (div: ThermalTheme['div'], look: Partial<ThermalTheme> = {}): ThermalTheme => ({
  div,
  band: false,
  hdrColor: '#000',
  center: true,
  ...look,
});

export const TH_THEMES: Readonly<Record<number, ThermalTheme>> = {
  1: thermal('dashed'),
  2: thermal('solid', { band: true }),
  3: thermal('dashed'),
  4: thermal('double', { center: false }),
  5: thermal('dashed', { band: true }),
  6: thermal('solid', { center: false }),
  7: thermal('dotted'),
  8: thermal('dashed', { band: true }),
  9: thermal('solid', { band: true, grid: true }),
};

export const thermalTheme = (theme: number): ThermalTheme => TH_THEMES[theme] ?? thermal('dashed');

/** How wide a receipt shows on the screen, by its roll. */
export const TH_WIDTHS: Readonly<Record<PrintSettings['pageSize'], string>> = {
  '2': '230px',
  '3': '300px',
  '4': '360px',
  custom: '320px',
};

/** How wide it prints, in millimetres. */
export const TH_MM: Readonly<Record<PrintSettings['pageSize'], number>> = { '2': 58, '3': 68, '4': 88, custom: 80 };

interface RegularTheme {
  /** The title of documents that bring none of their own. */
  title: string;
  /** Headings stand on bars of the accent colour. */
  band: boolean;
  /** Headings are written in the accent colour, unless they stand on bars. */
  accent: boolean;
  /** Colour of every rule. */
  border: string;
  /** Rules between all cells of the items. */
  grid?: boolean;
  serif?: boolean;
  /** A double frame around the page on the screen. */
  double?: boolean;
}

export const REG_THEMES = (accent: string) =>
  ({
    professional: { title: 'Tax Invoice', band: true, accent: false, border: '#111', grid: true },
    executive: { title: 'Tax Invoice', band: false, accent: true, border: '#1F1F1F', grid: true },
    tally: { title: 'Tax Invoice', band: false, accent: false, border: '#333' },
    landscape: { title: 'Tax Invoice', band: true, accent: true, border: '#D0D0D0' },
    advancedGst: { title: 'GST Invoice', band: true, accent: true, border: accent, grid: true },
    gst1: { title: 'GST Invoice', band: true, accent: true, border: '#D0D0D0' },
    gst2: { title: 'GST Invoice', band: false, accent: true, border: accent },
    gst3: { title: 'GST Invoice', band: true, accent: false, border: '#111', grid: true },
    gst4: { title: 'GST Invoice', band: false, accent: false, border: '#E0E0E0' },
    gst5: { title: 'GST Tax Invoice', band: true, accent: true, border: accent, serif: true },
    gst6: { title: 'GST Invoice', band: true, accent: true, border: '#B0B0B0', grid: true },
    theme1: { title: 'Invoice', band: false, accent: false, border: '#E0E0E0' },
    theme2: { title: 'INVOICE', band: false, accent: true, border: accent },
    doubleDivine: { title: 'Tax Invoice', band: true, accent: true, border: accent, grid: true, double: true },
    frenchElite: { title: 'Invoice', band: false, accent: true, border: '#242424', serif: true },
  }) satisfies Record<string, RegularTheme>;

export type RegularThemeKey = keyof ReturnType<typeof REG_THEMES>;

/** The names that earlier versions stored for the themes. */
const LEGACY_REG_THEME_KEYS: Readonly<Record<string, RegularThemeKey>> = {
  boxed: 'professional',
  landscape1: 'landscape',
  landscape2: 'landscape',
  tax1: 'gst1',
  tax2: 'gst1',
  gst: 'advancedGst',
  stylish: 'theme2',
  simple: 'theme1',
  billbook: 'gst6',
};

export function regularTheme(key: string, accent: string): RegularTheme {
  const themes: Record<string, RegularTheme> = REG_THEMES(accent);
  return lookUp(themes, lookUp(LEGACY_REG_THEME_KEYS, key) ?? key) ?? REG_THEMES(accent).professional;
}

/** Page widths in pixels. */
export const REG_PAGES: Readonly<Record<PrintSettings['regPageSize'], { w: number }>> = {
  A4: { w: 794 },
  A5: { w: 559 },
  Letter: { w: 816 },
};
