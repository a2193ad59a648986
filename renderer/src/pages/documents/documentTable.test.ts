/*
 * Pins down when a typed reference narrows the list to one document: INV-11 must leave out
 * INV-112, while INV-1, which is no whole reference here, still finds all three.
 */
import { expect, it } from 'vitest';
import { comparable } from '#basics/comparable';
import { documentTable } from './documentTable';

const REFS = ['INV-11', 'INV-112', 'INV-119'];

it.each([
  ['INV-1', REFS],
  ['INV-11', ['INV-11']],
  [' INV-11 ', ['INV-11']],
  ['cash 11', REFS],
  ['INV-12', []],
])('finds a document by its whole number alone: "%s"', (typed, found) => {
  const isNumber = (text: string) => REFS.includes(text);
  const isFound = documentTable([], () => [], isNumber).finder?.(typed);
  expect(REFS.filter((ref) => isFound?.(comparable(`${ref} Cash Tea 11/01/2027`)))).toEqual(found);
});
