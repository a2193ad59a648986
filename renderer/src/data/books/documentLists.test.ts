/*
 * Holds the reference column to its text type through the measures that a chart offers.
 */
import { expect, it } from 'vitest';
import { offerOf } from '#kit/visualiser/grouping';
import { DOC_CONFIG } from './documentLists';

it('offers no chart of document numbers, though they have no prefix', () => {
  const { measures } = offerOf(DOC_CONFIG['purchase-bills'].columns, [{ id: 1, cells: { ref: '4711' } }]);
  // Both come from the columns, as the row has no cell for either.
  expect(measures.map(({ key }) => key)).toEqual(['total', 'balance']);
});
