/*
 * Checks that secondOfName finds an existing record despite differences in case, spaces and
 * punctuation, yet keeps names apart when their numbers differ.
 */
import { expect, it } from 'vitest';
import { applyHydration, bump } from '#data/books';
import { testItem, testParty } from '#data/books/testRows';
import { noBooks } from '#shared/erp/read/testSnapshot';
import { secondOfName } from './takenNames';

it('asks about a name that is said as another one, however it is written', () => {
  const items = ['Panadol 500mg', 'Lay’s Masala', 'Milk 1.5L'].map((name, place) => testItem({ id: place + 1, name }));
  applyHydration({ ...noBooks(), items, parties: [testParty({ id: 1, name: 'Al-Shifa Clinic' })] });
  bump();
  // The replace cuts the answer off at " (" or " is", leaving the bare name; a free name stays
  // undefined.
  const asked = ['panadol 500 mg', 'Lays Masala', 'Milk 15L', 'Milk 1.5 L', 'Panadol 50 0mg'].map((name) =>
    secondOfName('item', name)?.replace(/ (is|\().*/, ''),
  );
  expect(asked).toEqual(['Panadol 500mg', 'Lay’s Masala', undefined, 'Milk 1.5L', undefined]);
  expect(secondOfName('party', 'Alshifa clinic')).toContain('Al-Shifa Clinic');
  // Id 1 is the Panadol itself, so saving it again asks nothing.
  expect(secondOfName('item', 'Panadol 500 mg', 1)).toBeUndefined();
});
