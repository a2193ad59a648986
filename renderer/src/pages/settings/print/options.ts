/*
 * Holds the fixed choices of the print settings: theme cards for receipts and for full sheets,
 * theme colours, paper sizes, scales and wording lists. It is plain data, built once when the
 * module loads. Both theme lists share the ThemeCard shape and differ in the type of its key, a
 * number for thermal themes and a RegularThemeKey for the others.
 */
import type { SegmentOption } from '#kit';
import type { RegularThemeKey } from '#shared/printing/themes';
import { SHEET_SIZES, type PrintSettings } from '#shared/settings/settings';

export interface ThemeCard<Key> {
  key: Key;
  label: string;
  sub?: string;
}

/**
 * Key 9 stands before 1 to 8, so a card's position says nothing about its theme. Find a theme by
 * its key, not by its index.
 */
export const THERMAL_THEMES: readonly ThemeCard<number>[] = [
  { key: 9, label: 'Premium Boxed', sub: 'Bordered' },
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((key) => ({ key, label: `Theme ${key}` })),
];

/**
 * The numbers are typed as const so that the mapped keys become the six literals gst1 to gst6. As
 * plain numbers they would give the wider type of gst followed by any number.
 */
export const REGULAR_THEMES: readonly ThemeCard<RegularThemeKey>[] = [
  { key: 'professional', label: 'Professional', sub: 'Bordered' },
  { key: 'executive', label: 'Executive' },
  { key: 'tally', label: 'Tally' },
  { key: 'landscape', label: 'Landscape' },
  { key: 'advancedGst', label: 'Advanced GST' },
  ...([1, 2, 3, 4, 5, 6] as const).map((number) => ({ key: `gst${number}` as const, label: `GST Theme ${number}` })),
  { key: 'theme1', label: 'Theme 1' },
  { key: 'theme2', label: 'Theme 2' },
  { key: 'doubleDivine', label: 'Double Divine' },
  { key: 'frenchElite', label: 'French Elite' },
];

/**
 * ColourSwatches compares these strings exactly with the stored colour, so even a change of letter
 * case would leave a colour stored earlier without a marked swatch.
 */
export const THEME_COLORS = [
  { color: '#0F6CBD', name: 'Blue' },
  { color: '#C0392B', name: 'Red' },
  { color: '#107C10', name: 'Green' },
  { color: '#6B4FBB', name: 'Purple' },
  { color: '#F7630C', name: 'Orange' },
  { color: '#0B5394', name: 'Navy' },
  { color: '#242424', name: 'Black' },
] as const;

export const THERMAL_PAGE_SIZES: readonly SegmentOption<PrintSettings['pageSize']>[] = [
  { key: '2', label: '2 Inch', sub: '58mm' },
  { key: '3', label: '3 Inch', sub: '68mm' },
  { key: '4', label: '4 Inch', sub: '88mm' },
  { key: 'custom', label: 'Custom', sub: '(Chars)' },
];

export const REG_PAGE_SIZES = SHEET_SIZES.map((key) => ({ key, label: key }));

export const PRINTING_TYPES = ['Text Printing', 'Local Language Printing', 'Label Printing'];

/** In percent, from 100 down to 15. */
export const PRINTER_SCALES = Array.from({ length: 18 }, (_, step) => 100 - 5 * step);

export const AMOUNT_WORDS = ['Pakistani', 'International'];
