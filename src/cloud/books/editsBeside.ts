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

/** `after` with a note of what it has otherwise than `before`, and of the copy that was edited. */
export function noteReplaced({ together }: Kind, before: Row | undefined, after: Row, sent: Fields): Row {
  if (!together) return after;
  const copy = before ? copyEdited(before, sent) : BEFORE_ALL;
  const copies = copy === undefined ? [] : [{ edit: str(sent.edit_uid), copy }];
  const noted = withFields(after, { copies: [...recordsIn(after.fields.copies), ...copies].slice(-KEPT) });
  if (!before) return noted;
  const fields = Object.keys(after.fields).filter(
    (field) => !Array.isArray(after.fields[field]) && !isSame(before.fields[field], after.fields[field]),
  );
  const replaced = fields.map((field): Replaced => ({
    field,
    was: before.fields[field] ?? null,
    until: before.stamp,
    by: senderOf(sent),
  }));
  return withFields(noted, { replaced: [...recordsIn(before.fields.replaced), ...replaced].slice(-KEPT) });
}

/** An edit without the fields that stand in it only as the till had pulled them before another one changed them. */
export function withoutOutdated({ together }: Kind, before: Row, sent: Fields): Fields {
  const copy = copyEdited(before, sent);
  if (!together || copy === undefined) return sent;
  const pulled = new Map<string, unknown>();
  for (const { field, was, until, by } of recordsIn(before.fields.replaced)) {
    if (str(until) < copy) continue;
    // From its own edit on, the till has what it sent.
    if (by === senderOf(sent)) pulled.delete(str(field));
    else if (!pulled.has(str(field))) pulled.set(str(field), was);
  }

  const isUntouched = (field: string): boolean =>
    !(field in sent) || isSame(sent[field], pulled.has(field) ? pulled.get(field) : before.fields[field]);
  const isOutdated = (field: string): boolean => {
    const group = together.find((fields) => fields.includes(field)) ?? [field];
    return group.some((one) => pulled.has(one)) && group.every(isUntouched);
  };
  return Object.fromEntries(Object.entries(sent).filter(([field]) => !isOutdated(field)));
}

/** Less than any stamp: the till has made the record, and pulled no copy of it yet. */
const BEFORE_ALL = '';

/**
 * The stamp of the copy that a till has edited. One that has pulled none since its last edit names the time of that edit
 * instead, and still has what it had then.
 */
function copyEdited({ fields }: Row, sent: Fields): string | undefined {
  const from = str(sent.edited_from);
  if (STAMP.test(from)) return from;
  const lastEdit = `${senderOf(sent)}-${from}`;
  const noted = recordsIn(fields.copies).find(({ edit }) => edit === lastEdit);
  return noted && str(noted.copy);
}

/** The name of an edit ends in its time. */
const senderOf = ({ edit_uid }: Fields): string => str(edit_uid).replace(/-\d{4}-\d\d-\d\d.*$/, '');

/** A till's table has a null or 0 where nothing was sent. */
const isSame = (one: unknown, other: unknown): boolean => (str(one) || '0') === (str(other) || '0');
