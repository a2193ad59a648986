// The codes, names and references that no two records of a kind share.
import { str } from '#shared/records/values';
import { codeKey } from '#shared/rules/itemCodes';
import type { Books, Fields, Row } from './books';
import { withFields, type Kind } from './kind';

/** The existing record that a create means, because another till has made the same thing. */
export const sameRecord = (books: Books, kind: Kind, sent: Fields): Row | undefined =>
  sent.apart === true ? undefined : kind.twin?.(books, sent);

/** The records under a code, name or reference. Older shops can have several that differ in letter case. */
export function recordsNamed(books: Books, { name, unique }: Kind, text: string): Row[] {
  return books.where(`kind = ? AND name = ?${unique?.inAnyCase ? ' COLLATE NOCASE' : ''}`, name, text);
}

/** Gives the row the name that it asks for, with a suffix if that is taken. */
export function withName(books: Books, kind: Kind, row: Row, before: Row | undefined): Row {
  if (!kind.unique) return row;
  const { field, as } = kind.unique;
  const isTaken = (text: string) =>
    text !== before?.name &&
    (recordsNamed(books, kind, text).some(({ id }) => id !== row.id) || kind.unique?.isTaken?.(books, text, row.id));
  let text = str(row.fields[field]);
  // A till that doesn't know of the suffix yet still sends the number without it.
  if (as === 'number' && before?.name === text + suffixOf(row)) text += suffixOf(row);
  while (isTaken(text)) text += suffixOf(row);
  const isRenamed = before !== undefined && codeKey(str(before.name)) !== codeKey(text);
  return { ...withFields(row, { [field]: text, ...(isRenamed && { renamed: true }) }), name: text };
}

/**
 * Gives a code or name that has become free to the record that had asked for it and got a suffix. So two items can swap
 * their codes.
 */
export function passOnName(books: Books, kind: Kind, { name }: Pick<Row, 'name'>): void {
  if (kind.unique?.as !== 'name' || name === null) return;
  const { field } = kind.unique;
  // "." is the character that follows "-", so this range holds all names with a suffix.
  const like = kind.unique.inAnyCase ? 'COLLATE NOCASE' : '';
  const suffixed = books.where(`kind = ? AND name > ? ${like} AND name < ? ${like}`, kind.name, `${name}-`, `${name}.`);
  const heir = suffixed.find((row) => codeKey(str(row.name)) === codeKey(name + suffixOf(row)));
  if (!heir) return;
  const asked = str(heir.fields[field]).slice(0, name.length);
  books.write(withName(books, kind, withFields(heir, { [field]: asked }), heir));
}

const suffixOf = ({ id }: Row): string => `-R${id}`;
