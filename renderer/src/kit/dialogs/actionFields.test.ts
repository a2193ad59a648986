/*
 * Runs `checkFields` on a single field for a table of typed values and compares the error stored
 * under its key.
 */
import { describe, expect, it } from 'vitest';
import { checkFields, type ActionDialogField } from './actionFields';

describe('fields', () => {
  const field = (more: Partial<ActionDialogField>): ActionDialogField => ({ key: 'f', label: 'Rate', ...more });
  // Length is checked before the number: "many" has 4 characters, over the limit of 3. `Number`
  // would read "0x10" as 16, but the decimal pattern refuses it; "1e999" fits the pattern and
  // fails as Infinity.
  it.each<[Partial<ActionDialogField>, string, string | undefined]>([
    [{ required: true }, '  ', 'Rate is required'],
    [{}, '  ', undefined],
    [{ type: 'number' }, '-5', 'Rate cannot be negative'],
    [{ type: 'number' }, '0', undefined],
    [{ type: 'number', invalid: 'Enter a valid rate' }, '-0.5', 'Enter a valid rate'],
    [{ type: 'number', invalid: 'Enter a valid rate' }, 'five', 'Enter a valid rate'],
    [{ required: true, missing: 'Name it' }, ' ', 'Name it'],
    [{ type: 'number' }, ' 1.5e3 ', undefined],
    [{ type: 'number' }, '0x10', 'Rate must be a valid number'],
    [{ type: 'number' }, '1e999', 'Rate must be a valid number'],
    [{ type: 'number' }, '1,000', 'Rate must be a valid number'],
    [{ type: 'number', maxLength: 3 }, 'many', 'Rate cannot be longer than 3 characters'],
    [{ type: 'date' }, '31/02/2024', 'Rate must be a valid date (dd/mm/yyyy)'],
  ])('%j with "%s": %s', (more, value, error) => {
    // A value without a fault adds no key, so `f` is then undefined.
    expect(checkFields([field(more)], { f: value }).f).toBe(error);
  });
});
