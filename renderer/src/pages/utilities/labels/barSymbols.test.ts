/*
 * Checks the drawn modules against the fixed structure of each symbology, and the carried text
 * against what was typed.
 */
import { describe, expect, it } from 'vitest';
import { code128Modules, ean13Modules, modulesToSvg, widthsToModules } from './barSymbols';

describe('EAN-13', () => {
  it.each([
    ['5901234123457', '5901234123457'],
    ['a wrong check digit: 5901234123450', '5901234123457'],
    ['123', '0000000001236'],
    ['none', '0000000000000'],
  ])('of "%s" carries %s', (typed, text) => {
    const symbol = ean13Modules(typed);
    expect(symbol.text).toBe(text);
    // Guards of 3, 5 and 3 modules around two halves of 42 make 95. "123" is padded to
    // 000000000123, whose weighted sum 3 + 2 + 9 = 14 needs a 6.
    expect(symbol.modules).toMatch(/^101[01]{42}01010[01]{42}101$/);
  });
});

describe('Code 128', () => {
  // The check sign stands before the stop sign: value 12 is 112232 and value 1 is 222122.
  it.each([
    ['ITEM12', 'ITEM12', '112232'],
    ['', '', '222122'],
    ['سیب', '', '222122'],
    ['Café 5', 'Caf 5', undefined],
    ['0123456789', '0123456789', undefined],
  ])('of "%s" carries "%s" in code set B', (typed, text, check) => {
    const symbol = code128Modules(typed);
    expect(symbol.text).toBe(text);
    // Start, check and each character take 11 modules and the stop 13, so "ITEM12" has 101. Ten
    // digits must give 145; a switch to paired digits would give fewer.
    expect(symbol.modules).toHaveLength(11 * (text.length + 2) + 13);
    expect(symbol.modules.startsWith(widthsToModules('211214'))).toBe(true);
    // A check sign has six widths, an even number, so the stop after it still begins with a bar.
    expect(symbol.modules.endsWith(widthsToModules(`${check ?? ''}2331112`))).toBe(true);
  });
});

it('draws each bar once, and nothing else', () => {
  const svg = modulesToSvg('1101');
  expect(svg).toContain('viewBox="0 0 4 40"');
  expect(svg.match(/<rect [^>]*?width="\d+"/g)).toEqual(['<rect x="0" y="0" width="2"', '<rect x="3" y="0" width="1"']);
  expect(widthsToModules('12', false)).toBe('011');
});
