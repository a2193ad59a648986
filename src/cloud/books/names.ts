// The codes, names and references that no two records of a kind share.
import { str } from '#shared/records/values';
import type { Books, Fields, Row } from './books';
import { withFields, type Kind } from './kind';

/**
 * The existing record that a create means, because another till has made the same thing. If that record was renamed,
 * the sender may know it as another one, so it doesn't count.
 */
export function sameRecord(books: Books, kind: Kind, sent: Fields): Row | undefined {
  if (kind.unique?.whenTaken !== 'same') return undefined;
  const holder = books.named(kind.name, folded(kind, str(sent[kind.unique.field])));
  return holder?.fields.renamed ? undefined : holder;
}

/** Gives the row the name that it asks for, with a suffix if that is taken. */
export function withName(books: Books, kind: Kind, row: Row, before: Row | undefined): Row {
  if (!kind.unique) return row;
  const { field, whenTaken } = kind.unique;
  const isTaken = (text: string) => (books.named(kind.name, folded(kind, text))?.id ?? row.id) !== row.id;
  let text = str(row.fields[field]);
  // A till that doesn't know of the suffix yet still sends the number without it.
  if (whenTaken === 'suffix' && before?.name === text + suffixOf(row)) text += suffixOf(row);
  while (isTaken(text)) text += suffixOf(row);
  const name = folded(kind, text);
  const isRenamed = before !== undefined && before.name !== name;
  return { ...withFields(row, { [field]: text, ...(isRenamed && { renamed: true }) }), name };
}

/**
 * Gives a code or name that has become free to the record that had asked for it and got a suffix. So two items can swap
 * their codes.
 */
export function passOnName(books: Books, kind: Kind, { name }: Row): void {
  if (kind.unique?.whenTaken !== 'same' || name === null) return;
  const { field } = kind.unique;
  // "." is the character that follows "-", so this range holds all names with a suffix.
  const suffixed = books.where('kind = ? AND name > ? AND name < ?', kind.name, `${name}-`, `${name}.`);
  const heir = suffixed.find((row) => row.name === folded(kind, name + suffixOf(row)));
  if (!heir) return;
  const asked = str(heir.fields[field]).slice(0, name.length);
  books.write(withName(books, kind, withFields(heir, { [field]: asked }), heir));
}

const suffixOf = ({ id }: Row): string => `-R${id}`;

/** Folds case only as far as the tables of the tills do. */
const folded = ({ unique }: Kind, text: string): string =>
  unique?.inAnyCase ? text.replace(/[A-Z]/g, (letter) => letter.toLowerCase()) : text;
