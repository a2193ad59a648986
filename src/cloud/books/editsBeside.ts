// Tills send an edited record whole. What its user hasn't touched must not undo what another till has changed meanwhile.
import { str } from '#shared/records/values';
import { STAMP } from '#shared/sync/lostRecords';
import type { Fields, Row } from './books';
import { recordsIn, withFields, type Kind } from './kind';

/** A value that an edit has replaced. */
interface Replaced extends Fields {
  field: string;
  was: unknown;
  /** The stamp of the last copy that had it. */
  until: string;
  /** Which row of which till sent the edit. */
  by: string;
}

/** How many replaced values of a record are remembered. An edit of an older copy holds for all its fields. */
const KEPT = 40;

/** `after` with a note of what it has otherwise than `before`. */
export function noteReplaced({ together }: Kind, before: Row | undefined, after: Row, sent: Fields): Row {
  if (!together || !before) return after;
  const fields = Object.keys(after.fields).filter(
    (field) => !Array.isArray(after.fields[field]) && !isSame(before.fields[field], after.fields[field]),
  );
  const replaced = fields.map((field): Replaced => ({
    field,
    was: before.fields[field] ?? null,
    until: before.stamp,
    by: senderOf(sent),
  }));
  return withFields(after, { replaced: [...recordsIn(before.fields.replaced), ...replaced].slice(-KEPT) });
}

/** An edit without the fields that stand in it only as the till had pulled them before another one changed them. */
export function withoutOutdated({ together }: Kind, before: Row, sent: Fields): Fields {
  const editedFrom = str(sent.edited_from);
  if (!together || !STAMP.test(editedFrom)) return sent;
  const pulled = new Map<string, unknown>();
  for (const { field, was, until, by } of recordsIn(before.fields.replaced))
    if (str(until) >= editedFrom && by !== senderOf(sent) && !pulled.has(str(field))) pulled.set(str(field), was);

  const isUntouched = (field: string): boolean =>
    !(field in sent) || isSame(sent[field], pulled.has(field) ? pulled.get(field) : before.fields[field]);
  const isOutdated = (field: string): boolean => {
    const group = together.find((fields) => fields.includes(field)) ?? [field];
    return group.some((one) => pulled.has(one)) && group.every(isUntouched);
  };
  return Object.fromEntries(Object.entries(sent).filter(([field]) => !isOutdated(field)));
}

/** The name of an edit ends in its time. */
const senderOf = ({ edit_uid }: Fields): string => str(edit_uid).replace(/-\d{4}-\d\d-\d\d.*$/, '');

/** A till's table has a null or 0 where nothing was sent. */
const isSame = (one: unknown, other: unknown): boolean => (str(one) || '0') === (str(other) || '0');
