/*
 * Checks what becomes of text typed into a box for figures: `typedFigure` first drops grouping
 * commas and the box's own sign, then `figureProblem` judges what is left. Text that can't be read
 * has to stay as it was typed, so that the refusal can quote it.
 */
import { expect, it } from 'vitest';
import { discountProblem, figureProblem, moneyProblem, typedFigure } from './typedFigures';

it.each([
  ['1,250', '1250'],
  ['1,00,000', '100000'],
  ['12,34,567.50', '1234567.50'],
  // The commas before have gone while it was typed.
  ['1250,000', '1250000'],
  ['.5', '.5'],
  ['۱,۲۵۰٫۵', '1250.5'],
  ['১২৫', '125'],
  ['', ''],
])('reads %s as %s', (text, figure) => {
  expect([typedFigure(text), figureProblem(typedFigure(text))]).toEqual([figure, undefined]);
});

it.each([
  '1,5',
  '12,50',
  '0,125',
  '1,2505',
  ',5',
  '1,250,5',
  '1.250,000',
  '1,',
  '1/2',
  '-1',
  '12a',
  '1.2.3',
  '1 2',
  '.',
])('leaves %s as it was typed, and refuses it', (text) => {
  expect(typedFigure(text)).toBe(text);
  // Both messages quote the text, so this holds for 1,5 with its doubtful comma as well as for
  // 12a.
  expect(figureProblem(text)).toContain(`"${text}"`);
});

it.each([
  ['5%', '%', '5'],
  ['12.5 %', '%', '12.5'],
  ['3*', '×', '3'],
  ['1,250X', '×', '1250'],
  // What comes after it is no sign of the box.
  ['3*5', '×', '3*5'],
  ['5%', '×', '5%'],
  ['%', '%', '%'],
])('reads %s in a box with the sign %s as %s', (text, sign, figure) => {
  expect(typedFigure(text, sign)).toBe(figure);
});

it('takes a sign where a figure may have one', () => {
  const texts = ['-1,250.5', '-5', '5-', '--5'];
  expect(texts.filter((text) => figureProblem(typedFigure(text), true))).toEqual(['5-', '--5']);
  expect(typedFigure('-1,250.5')).toBe('-1250.5');
});

it('refuses money that has parts of a paisa', () => {
  // 5000.500 passes, as only a digit from 1 to 9 behind the second decimal makes parts of a paisa.
  expect(['5000.55', '5000.500', '.5', '', '5000.555', '0.001'].filter(moneyProblem)).toEqual(['5000.555', '0.001']);
});

it('refuses a discount of more than everything', () => {
  // An empty box counts as 0 here, so it is no problem.
  expect(['100', '99.5', ''].map(discountProblem)).toEqual([undefined, undefined, undefined]);
  expect(discountProblem('150')).toContain('at most 100');
});
