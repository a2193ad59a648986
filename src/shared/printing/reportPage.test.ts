/*
 * Checks paper sizes and the pages of printed lists. Small grids are turned into HTML, and regular
 * expressions read the rows, text sizes and column widths back from the string, without a browser.
 * The expectations therefore depend on the exact markup, down to the order of attributes. The
 * tests for narrow paper compare the same cells on two sizes, after converting the widths to one
 * text size.
 */
import { describe, expect, it } from 'vitest';
import { pageSizeToPrintOption, paperOf, pixelsOf } from './pageSizes';
import {
  gridReportFirstPage,
  gridReportPage,
  multiSectionReportPage,
  orientationFor,
  type ReportGrid,
  type Stationery,
} from './reportPage';

const stationery: Stationery = { paper: paperOf('A4', 'portrait'), company: 'Corner Shop', generatedOn: 'today' };
/**
 * The rows hold only the stock, which counts up from 0. The name is left out on purpose, so that
 * the first row has both a missing cell and a zero.
 */
const listOf = (count: number): ReportGrid => ({
  title: 'Items',
  columns: [
    { key: 'name', label: 'Name' },
    { key: 'stock', label: 'Stock', align: 'right' },
  ],
  rows: Array.from({ length: count }, (_, stock) => ({ cells: { stock } })),
});
/**
 * Heading and footer rows don't count, as only rows that begin with a classed data cell match.
 * Without matches the result is null, hence the empty list.
 */
const bodyRows = (page: string): string[] => page.match(/<tr><td class.*?<\/tr>/g) ?? [];

// Executive paper is 7.25 by 10.5 inches, and 7.25 × 25.4 mm is 184.15 mm. The unknown size
// 'Napkin' has to give the same as A4.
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
    // The "s" flag lets the dots run across line breaks. An empty list still prints its heading
    // and its footer around an empty body.
    expect(gridReportPage(listOf(0), stationery)).toMatch(/>0 records<.*<\/thead><tbody><\/tbody><tfoot>/s);
  });

  it('says above the rows what they come to', () => {
    const figures = [{ label: 'Total Sale', value: 'Rs 10,400' }];
    expect(gridReportPage({ ...listOf(2), figures }, stationery)).toMatch(/Total Sale<b>Rs 10,400<\/b>.*<table/s);
  });

  it('prints typed markup as plain text', () => {
    // It starts by closing a title element, because the same text is also the title of the page.
    // Headings, cells, company and date get it too, so a single place that forgets to escape it
    // fails the test.
    const text = '</title><img src=x> & "';
    const list = { title: text, columns: [{ key: 'a', label: text }], rows: [{ cells: { a: text } }] };
    const typed = { ...stationery, company: text, generatedOn: text };
    for (const page of [gridReportPage(list, typed), multiSectionReportPage(text, [list], typed)]) {
      expect(page).not.toContain('<img');
      expect(page).toContain('<td class="left">&lt;/title&gt;&lt;img src=x&gt; &amp; &quot;</td>');
    }
  });

  it('carries the Urdu font only when it has such letters', () => {
    // Both pages are offered the font. Only the second has Urdu letters, and they are in the
    // company's name instead of the list.
    const withFont = { ...stationery, fontDataUrl: 'data:font' };
    expect(gridReportPage(listOf(1), withFont)).not.toContain('data:font');
    expect(gridReportPage(listOf(1), { ...withFont, company: 'دکان' })).toContain('data:font');
  });

  describe('on narrow paper', () => {
    // The columns follow the order of the keys. Texts that start with "Rs" are aligned to the
    // right, like amounts in a real report.
    const gridOf = (cells: Record<string, string>): ReportGrid => {
      const columns = Object.entries(cells).map(([key, text]) => ({
        key,
        label: key,
        align: text.startsWith('Rs') ? ('right' as const) : ('left' as const),
      }));
      return { title: '', columns, rows: [{ cells }] };
    };
    const textSizeOf = (page: string): number => Number(/<table style="font-size:([\d.]+)px/.exec(page)?.[1]);
    const pageOn = (size: string, cells: Record<string, string>): string =>
      gridReportPage(gridOf(cells), { ...stationery, paper: paperOf(size, 'portrait') });
    /** In letters as high as they are on wide paper. */
    const widthsOn = (size: string, cells: Record<string, string>): number[] => {
      const page = pageOn(size, cells);
      // Widths at different text sizes can't be compared directly. A column of 90px in letters of
      // 9px counts as 90 × 11 / 9 = 110px.
      return [...page.matchAll(/min-width:(\d+)px/g)].map(([, width]) => (Number(width) * 11) / textSizeOf(page));
    };

    it('makes the text smaller first, and then turns the page', () => {
      const bill = {
        Date: '27/12/2026',
        Number: 'INV-10001',
        Party: 'Muhammad',
        Total: 'Rs 12,345,678.5',
        Open: 'Rs 98,765,432.5',
      };
      const more = { ...bill, Due: '28/12/2026', Payment: 'Transfer', Status: 'Outstanding' };
      // Each look pairs two answers: whether the letters in portrait are smaller than 11px, and
      // which way the page should lie. Five columns need only smaller text on A5, whereas eight
      // shrink on A4 already and turn A5 to landscape.
      const looks = [bill, more].map((cells) =>
        ['A4', 'A5'].map((size) => [textSizeOf(pageOn(size, cells)) < 11, orientationFor(gridOf(cells), size)]),
      );
      expect(looks).toEqual([
        [
          [false, 'portrait'],
          [true, 'portrait'],
        ],
        [
          [true, 'portrait'],
          [true, 'landscape'],
        ],
      ]);
    });

    it.each([
      ['A6', { Phone: '+923001234567', Amount: 'Rs 1,234,567', Note: 'Incomprehensible handwriting' }],
      ['A5', { Date: '27/12/2026', Total: 'Rs 123,456.5', Balance: 'Rs 98,765,432.5', Party: 'Abdulrehman and Sons' }],
    ])('keeps dates and amounts whole on %s, at the cost of words', (size, cells) => {
      const [wide, narrow] = [widthsOn('A4', cells), widthsOn(size, cells)];
      // The last column holds the words, which may break, so it is left out. The others may lose
      // less than 2px, which allows for widths rounded to whole pixels.
      for (const [place, width] of wide.slice(0, -1).entries()) expect(narrow[place]).toBeGreaterThan(width - 2);
      // The paper's width less 16 mm on each side: 148 - 32 = 116 mm on A5. The columns together
      // must fit into that, in the same scaled unit.
      const room = pixelsOf(paperOf(size, 'portrait').widthMm - 2 * 16);
      expect(narrow.reduce((sum, width) => sum + width)).toBeLessThanOrEqual(
        (room * 11) / textSizeOf(pageOn(size, cells)),
      );
    });

    it('keeps an account number whole beside amounts', () => {
      const bank = { Number: 'PK36MEZN0001230104567891', Opening: 'Rs 98,765,432.5', Balance: 'Rs 219,277,908.4' };
      // The number has 24 characters, so its column has to be wider than 168px at the text size of
      // wide paper.
      for (const size of ['A4', 'A5']) expect(widthsOn(size, bank)[0]).toBeGreaterThan(7 * bank.Number.length);
    });

    it('gives an amount the room of its currency too', () => {
      // Both amounts have the same digits, so the difference in width has to come from the "Rs"
      // and its space.
      const [bare = 0, whole = 0] = widthsOn('A4', { Total: '98,765,432.5', Balance: 'Rs 98,765,432.5' });
      expect(whole - bare).toBeGreaterThan(15);
    });
  });

  it('holds one sheet of rows for a preview, and counts them all', () => {
    const page = gridReportFirstPage(listOf(50_000), stationery);
    // The limit is loose, as the test only cares that a preview doesn't build 50,000 rows. The
    // count above them must still be that of the whole list.
    expect(bodyRows(page).length).toBeLessThan(100);
    expect(page).toContain('>50000 records<');
  });
});

// An empty list still counts as a section and gets its heading. The second case checks that both
// words turn singular.
it.each([
  [[3, 0], '3 records across 2 sections'],
  [[1], '1 record across 1 section'],
])('puts lists of %j rows into one document without a footer', (counts, told) => {
  const page = multiSectionReportPage('Combined Export', counts.map(listOf), stationery);
  expect(page).toContain(`>${told}<`);
  expect(page.match(/<h2 class="section-title">/g)).toHaveLength(counts.length);
  expect(page).not.toContain('<tfoot>');
});
