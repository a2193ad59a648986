import { describe, expect, it } from 'vitest';
import { pageSizeToPrintOption, paperOf, pixelsOf } from './pageSizes';
import {
  gridReportFirstPage,
  gridReportPage,
  multiSectionReportPage,
  type ReportGrid,
  type Stationery,
} from './reportPage';

const stationery: Stationery = { paper: paperOf('A4', 'portrait'), company: 'Corner Shop', generatedOn: 'today' };
const listOf = (count: number): ReportGrid => ({
  title: 'Items',
  columns: [
    { key: 'name', label: 'Name' },
    { key: 'stock', label: 'Stock', align: 'right' },
  ],
  rows: Array.from({ length: count }, (_, stock) => ({ cells: { stock } })),
});
const bodyRows = (page: string): string[] => page.match(/<tr><td class.*?<\/tr>/g) ?? [];

it.each([
  ['A4', 'portrait', 210_000, 297_000],
  ['A4', 'landscape', 297_000, 210_000],
  ['Executive', 'portrait', 184_150, 266_700],
  ['Napkin', 'portrait', 210_000, 297_000],
] as const)('asks for %s in %s in micrometres', (size, orientation, width, height) => {
  expect(pageSizeToPrintOption(size, orientation)).toEqual({ width, height });
});

describe('the page of a list', () => {
  it('prints a missing cell empty and a zero as a zero, and counts its records', () => {
    const page = gridReportPage(listOf(1), stationery);
    expect(bodyRows(page)).toEqual(['<tr><td class="left"></td><td class="right">0</td></tr>']);
    expect(page).toContain('>1 record<');
    expect(gridReportPage(listOf(0), stationery)).toMatch(/>0 records<.*<\/thead><tbody><\/tbody><tfoot>/s);
  });

  it('prints typed markup as plain text', () => {
    const text = '</title><img src=x> & "';
    const list = { title: text, columns: [{ key: 'a', label: text }], rows: [{ cells: { a: text } }] };
    const typed = { ...stationery, company: text, generatedOn: text };
    for (const page of [gridReportPage(list, typed), multiSectionReportPage(text, [list], typed)]) {
      expect(page).not.toContain('<img');
      expect(page).toContain('<td class="left">&lt;/title&gt;&lt;img src=x&gt; &amp; &quot;</td>');
    }
  });

  it('carries the Urdu font only when it has such letters', () => {
    const withFont = { ...stationery, fontDataUrl: 'data:font' };
    expect(gridReportPage(listOf(1), withFont)).not.toContain('data:font');
    expect(gridReportPage(listOf(1), { ...withFont, company: 'دکان' })).toContain('data:font');
  });

  describe('on narrow paper', () => {
    const widthsOn = (size: string, cells: Record<string, string>): number[] => {
      const paper = paperOf(size, 'portrait');
      const columns = Object.entries(cells).map(([key, text]) => ({
        key,
        label: key,
        align: text.startsWith('Rs') ? ('right' as const) : ('left' as const),
      }));
      const page = gridReportPage({ title: '', columns, rows: [{ cells }] }, { ...stationery, paper });
      return [...page.matchAll(/min-width:(\d+)px/g)].map(([, width]) => Number(width));
    };

    it.each([
      ['A6', { Phone: '+923001234567', Amount: 'Rs 1,234,567', Note: 'Incomprehensible handwriting' }],
      ['A5', { Date: '27/12/2026', Total: 'Rs 123,456.5', Balance: 'Rs 98,765,432.5', Party: 'Abdulrehman and Sons' }],
    ])('keeps dates and amounts whole on %s, at the cost of words', (size, cells) => {
      const [wide, narrow] = [widthsOn('A4', cells), widthsOn(size, cells)];
      expect(narrow.slice(0, -1)).toEqual(wide.slice(0, -1));
      expect(narrow.reduce((sum, width) => sum + width)).toBeLessThanOrEqual(
        pixelsOf(paperOf(size, 'portrait').widthMm - 2 * 16),
      );
    });

    it('gives an amount the room of its currency too', () => {
      const [bare = 0, whole = 0] = widthsOn('A4', { Total: '98,765,432.5', Balance: 'Rs 98,765,432.5' });
      expect(whole - bare).toBeGreaterThan(15);
    });
  });

  it('holds one sheet of rows for a preview, and counts them all', () => {
    const page = gridReportFirstPage(listOf(50_000), stationery);
    expect(bodyRows(page).length).toBeLessThan(100);
    expect(page).toContain('>50000 records<');
  });
});

it.each([
  [[3, 0], '3 records across 2 sections'],
  [[1], '1 record across 1 section'],
])('puts lists of %j rows into one document without a footer', (counts, told) => {
  const page = multiSectionReportPage('Combined Export', counts.map(listOf), stationery);
  expect(page).toContain(`>${told}<`);
  expect(page.match(/<h2 class="section-title">/g)).toHaveLength(counts.length);
  expect(page).not.toContain('<tfoot>');
});
