export interface PageSizeDef {
  value: string;
  label: string;
  /** The heading under which a list of papers shows it. */
  group: string;
  /** In portrait. */
  widthMm: number;
  heightMm: number;
}

const A4: PageSizeDef = { value: 'A4', label: 'A4', group: 'ISO A Series', widthMm: 210, heightMm: 297 };

/** The papers that reports print on. */
const PAGE_SIZES: readonly PageSizeDef[] = [
  { value: 'A3', label: 'A3', group: 'ISO A Series', widthMm: 297, heightMm: 420 },
  A4,
  { value: 'A5', label: 'A5', group: 'ISO A Series', widthMm: 148, heightMm: 210 },
  { value: 'A6', label: 'A6', group: 'ISO A Series', widthMm: 105, heightMm: 148 },
  { value: 'B4', label: 'B4 (JIS)', group: 'ISO/JIS B Series', widthMm: 257, heightMm: 364 },
  { value: 'B5', label: 'B5 (JIS)', group: 'ISO/JIS B Series', widthMm: 182, heightMm: 257 },
  { value: 'Letter', label: 'Letter', group: 'North America', widthMm: 215.9, heightMm: 279.4 },
  { value: 'Legal', label: 'Legal', group: 'North America', widthMm: 215.9, heightMm: 355.6 },
  { value: 'Tabloid', label: 'Tabloid / Ledger', group: 'North America', widthMm: 279.4, heightMm: 431.8 },
  { value: 'Executive', label: 'Executive', group: 'North America', widthMm: 184.15, heightMm: 266.7 },
  { value: 'Statement', label: 'Statement / Half Letter', group: 'North America', widthMm: 139.7, heightMm: 215.9 },
  { value: 'Folio', label: 'Folio', group: 'Other', widthMm: 210, heightMm: 330 },
];

export const PAGE_SIZE_GROUPS = [...new Set(PAGE_SIZES.map(({ group }) => group))].map((group) => ({
  group,
  sizes: PAGE_SIZES.filter((size) => size.group === group),
}));

export const ORIENTATIONS = [
  { value: 'portrait', label: 'Portrait' },
  { value: 'landscape', label: 'Landscape' },
] as const;
export type Orientation = (typeof ORIENTATIONS)[number]['value'];

export type Margins = Record<'top' | 'right' | 'bottom' | 'left', number>;
export const PAGE_MARGIN_MM: Margins = { top: 18, right: 16, bottom: 18, left: 16 };

/** A key that names no paper gives A4. */
export const getPageSize = (value: string | undefined): PageSizeDef =>
  PAGE_SIZES.find((size) => size.value === value) ?? A4;

/** A sheet as it is held for reading, upright or turned. */
export type Paper = Pick<PageSizeDef, 'widthMm' | 'heightMm'>;

export function paperOf(value: string | undefined, orientation: Orientation | undefined): Paper {
  const { widthMm, heightMm } = getPageSize(value);
  return orientation === 'landscape' ? { widthMm: heightMm, heightMm: widthMm } : { widthMm, heightMm };
}

/** The size as printing takes it, in micrometres. */
export function pageSizeToPrintOption(value: string, orientation: Orientation): { width: number; height: number } {
  const { widthMm, heightMm } = paperOf(value, orientation);
  return { width: Math.round(widthMm * 1000), height: Math.round(heightMm * 1000) };
}

/** Converts a length on paper to the pixels of a page. */
export const pixelsOf = (millimetres: number): number => (millimetres * 96) / 25.4;
