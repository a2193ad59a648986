/*
 * Checks how a typed rate is read with the help of its two unit names, and when the opposite
 * reading is offered as well.
 */
import { expect, it } from 'vitest';
import { meaningOfRate } from './rateMeaning';

const unit = (short: string) => ({ full: short, short });

it.each([
  ['Pcs', 30, 'Tray', '1 Tray holds 30 Pcs', undefined],
  ['Tray', 30, 'Pcs', '1 Tray holds 30 Pcs', undefined],
  ['Pcs', 0.0833, 'Box', '1 Box holds 12 Pcs', undefined],
  ['Kg', 1000, 'g', '1 Kg holds 1000 g', undefined],
  ['Kg', 1, 'Ltr', '1 Ltr holds 1 Kg', undefined],
  // Either can be true, so the user may say which one is.
  ['Pcs', 10, 'Strip', '1 Pcs holds 10 Strip', '1 Strip holds 10 Pcs'],
  ['Pcs', 0.1, 'Strip', '1 Strip holds 10 Pcs', '1 Pcs holds 10 Strip'],
  ['Thaan', 12.5, 'Gaz', '1 Thaan holds 12.5 Gaz', '1 Gaz holds 12.5 Thaan'],
])('understands "1 %s = %d %s" as "%s"', (base, rate, second, says, otherwise) => {
  const meaning = meaningOfRate(rate, unit(base), unit(second));
  expect(meaning?.says).toBe(says);
  // The opposite is itself a rate for the same two units, so passing it back must yield the other
  // sentence: 0.1 for Pcs and Strip gives 10, which reads as a Pcs of 10 Strip.
  expect(meaning?.opposite && meaningOfRate(meaning.opposite, unit(base), unit(second))?.says).toBe(otherwise);
});

it.each([0, -1, NaN, Infinity])('says nothing of a rate of %d', (rate) =>
  expect(meaningOfRate(rate, unit('Pcs'), unit('Box'))).toBeUndefined(),
);
