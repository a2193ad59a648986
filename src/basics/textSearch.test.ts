/*
 * Checks which names `finderFor` picks for what is typed, with the names first put through
 * `comparable`, as the finder expects.
 */
import { expect, it } from 'vitest';
import { comparable } from './comparable';
import { finderFor } from './textSearch';

const BOOKS = [
  'Physics Class 10 (Punjab Textbook Board)',
  'Physics Class 100',
  'Les Misérables',
  'Pir-e-Kamil',
  'بانگِ درا',
  'آبِ حیات',
  'کھدر سفید',
];

// "class 10" also finds "Class 100", as the whole text typed may stand anywhere. "10 physics" is
// found only word by word, and there a digit after "10" rules "100" out.
it.each([
  ['', BOOKS],
  ['physics ', BOOKS.slice(0, 2)],
  ['class 10', BOOKS.slice(0, 2)],
  ['class ۱۰', BOOKS.slice(0, 2)],
  ['10 physics', [BOOKS[0]]],
  ['punjab 10 phys', [BOOKS[0]]],
  ['sics 10', []],
  ['miserables les', [BOOKS[2]]],
  ['pir e kamil', [BOOKS[3]]],
  ['بانگ درا', [BOOKS[4]]],
  ['اب حيات', [BOOKS[5]]],
  ['کہدر', [BOOKS[6]]],
  ['كهدر', [BOOKS[6]]],
])('finds with "%s" what has it, or its words in any order', (typed, books) =>
  expect(BOOKS.filter((book) => finderFor(typed)(comparable(book)))).toEqual(books),
);

// "lay's 12" finds nothing, since a point between two digits stays: "1.2" never becomes "12".
it.each([
  ['lays', 'Lay’s Masala 1.2 oz'],
  ['lays oz', 'Lay’s Masala 1.2 oz'],
  ["lay's 12", undefined],
  ['b12', 'Vitamin B-12'],
  ['B-12 vitamin', 'Vitamin B-12'],
  ['panadol cf', 'Panadol C.F.'],
  ['co-amox', 'Coamoxiclav'],
  ['(x', undefined],
])('finds with "%s" what is written with other marks in its words', (typed, name) =>
  expect(
    ['Lay’s Masala 1.2 oz', 'Vitamin B-12', 'Panadol C.F.', 'Coamoxiclav'].find((one) =>
      finderFor(typed)(comparable(one)),
    ),
  ).toBe(name),
);
