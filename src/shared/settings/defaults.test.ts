/*
 * Checks that the two sets of defaults fit together, and that `mergeIn` joins settings exactly one
 * level deep without changing its input.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULTS, HOST_DEFAULTS } from './defaults';
import { mergeIn } from './merge';
import { docNumberFormat } from './settings';

describe('the settings that a shop starts with', () => {
  it('hold what nothing uses any more, though no code may read it', () => {
    // @ts-expect-error The screens' type leaves this switch out.
    expect(DEFAULTS.checks.txn_roundOff).toBe(true);
    // @ts-expect-error The host's type leaves this one out.
    expect(HOST_DEFAULTS.checks.it_lowstock).toBe(true);
    // @ts-expect-error The type of the texts leaves this one out.
    expect(DEFAULTS.vals.prefixSale).toBe('None');
  });

  it('are whole again when the host reports its own defaults', () => {
    // The host's `print` has no `printerScale`, and its `toggles` are empty. Both must come
    // through the merge as the screens have them.
    expect(mergeIn(DEFAULTS, HOST_DEFAULTS)).toEqual(DEFAULTS);
  });

  it('number an unknown document kind by its key', () => {
    expect(docNumberFormat(DEFAULTS, 'sale-order').prefix).toBe('SO');
    expect(docNumberFormat(DEFAULTS, 'gate-pass')).toEqual({ prefix: 'gate-pass', startNumber: 1, digits: 1 });
  });
});

describe('merging a patch', () => {
  const base = { print: { color: 'red', size: { w: 1, h: 2 } }, rates: [1, 2], name: 'a' as string | null };

  it.each([
    [
      'joins records key by key',
      { print: { color: 'blue' } },
      { ...base, print: { color: 'blue', size: { w: 1, h: 2 } } },
    ],
    ['replaces what lies deeper', { print: { size: { w: 5 } } }, { ...base, print: { color: 'red', size: { w: 5 } } }],
    ['replaces lists', { rates: [3] }, { ...base, rates: [3] }],
    ['replaces by null', { name: null }, { ...base, name: null }],
    ['keeps unknown keys', { cursors: { a: 1 } }, { ...base, cursors: { a: 1 } }],
    ['takes nothing for an empty patch', undefined, base],
  ])('%s', (_name, patch, expected) => {
    // A deep copy, because `base` compared with itself would hide a change.
    const before = structuredClone(base);
    expect(mergeIn<object>(base, patch)).toEqual(expected);
    expect(base).toEqual(before);
  });

  it('keeps the identity of groups that it does not touch', () => {
    // `toBe` asks for the very same object; a copy with equal content would fail.
    expect(mergeIn(base, { name: 'b' }).print).toBe(base.print);
  });
});
