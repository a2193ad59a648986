/*
 * Checks which entered fields `changesOf` keeps as changes to a record as its form opened. Only
 * the names of the kept fields are compared, not their values.
 */
import { expect, it } from 'vitest';
import { changesOf } from './changes';

const OPENED = {
  name: 'Soap',
  price: 0,
  size: '',
  expiryDate: null,
  batches: [
    { id: 7, batchNo: 'B1', qty: 5 },
    { id: 8, batchNo: 'B2', qty: 1 },
  ],
};
/**
 * Entered lines carry no `id`, which must not count as a difference.
 */
const [first, second] = [
  { batchNo: 'B1', qty: 5 },
  { batchNo: 'B2', qty: 1 },
];

// Lines are compared by position, so swapping two is a change, while '' entered over a null is
// none.
it.each<[string, object, string[]]>([
  ['nothing entered', {}, []],
  ['all as it was', { name: 'Soap', price: 0, size: '', expiryDate: '', batches: [first, second] }, []],
  ['a field that the form leaves out', { name: undefined, price: 5 }, ['price']],
  ['an emptied text', { name: '' }, ['name']],
  ['an emptied number', { price: null }, ['price']],
  ['a new text', { size: 'L' }, ['size']],
  ['a changed line', { batches: [first, { batchNo: 'B2', qty: 2 }] }, ['batches']],
  ['a removed line', { batches: [first] }, ['batches']],
  ['lines in another order', { batches: [second, first] }, ['batches']],
  ['an emptied list', { batches: [] }, ['batches']],
])('finds the changed fields of %s', (_, entered, fields) => {
  expect(Object.keys(changesOf(OPENED, entered))).toEqual(fields);
});
