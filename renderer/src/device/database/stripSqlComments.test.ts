/*
 * Checks what counts as a comment in SQL text and what is left in its place.
 */
import { expect, it } from 'vitest';
import { stripSqlComments } from './stripSqlComments';

it.each([
  ['a -- b\nc', 'a \nc'],
  ['a -- b', 'a '],
  ['one/* two */three', 'one three'],
  ['a /*/ b */ c', 'a   c'],
  ['a /* b', 'a  '],
  [`'--' "/* */" \`--\``, `'--' "/* */" \`--\``],
  ["'it''s -- here' -- gone", "'it''s -- here' "],
  ["'a\\' -- gone", "'a\\' "],
  ["a 'b -- c\n/* d */", "a 'b -- c\n/* d */"],
  ["a 'b'' -- c", "a 'b'' -- c"],
  ['1 - -1 / 2 * 3', '1 - -1 / 2 * 3'],
])('%j becomes %j', (text, stripped) => expect(stripSqlComments(text)).toBe(stripped));
