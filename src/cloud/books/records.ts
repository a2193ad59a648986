// How a record of any kind is stored, deleted and shown.
import { num, str } from '#shared/records/values';
import { LOST_VERSION, STAMP, isLostName, lostIdIn } from '#shared/sync/lostRecords';
import { Refusal } from '../endpoint';
import { digest } from '../passwords';
import { fieldsOfDeleted, laterSelf, latestFromBackup, wasEditedSince } from './backups';
import { latestOf, type Books, type Fields, type Row } from './books';
import { LINE_REFERENCES, linesOf, recordsIn, withFields, type Kind, type References } from './kind';
import { noteReplaced, withoutOutdated } from './editsBeside';
import { passOnName, sameRecord, withName } from './names';

/** Creates the record, or with an `id` updates it. */
export function save(books: Books, kind: Kind, sent: Fields): Row {
  if (sent.id === undefined || sent.id === null) return create(books, kind, sent);
  const row = books.issued(kind.name, sent.id);
  return row.gone ? announceAgain(books, kind, row) : store(books, kind, row, sent, row);
}

/** Deletes a record and takes back what it moved. With `told` false the deletion feed doesn't list it. */
export function remove(books: Books, kind: Kind, row: Row, { told = !kind.outsideFeed } = {}): void {
  if (row.gone) return;
  // The till that has deleted it gets it back with the next pull.
  if (kind.isNeeded?.(books, row)) return books.restamp(row.id);
  const emptied = { name: null, parent: null, account: null, price: 0, fields: fieldsOfDeleted(row) };
  books.write({ ...row, ...emptied, gone: 1, list: told ? 'deletions' : null });
  kind.book?.(books, row, -1);
  kind.removed?.(books, row);
  passOnName(books, kind, row);
}

/** Deletes a record, or the one that was sent in its place. */
export function removeForGood(books: Books, kind: Kind, row: Row): void {
  const alive = latestOf(books, row);
  if (alive) remove(books, kind, alive);
}

/** The record as it comes down. */
export function show(books: Books, kind: Kind, row: Row): Fields {
  const line = (fields: Fields) => ({ ...kind.lines?.defaults, ...withLiveIds(books, fields, LINE_REFERENCES) });
  return {
    ...withLiveIds(books, plainFields({ ...row.fields, in_backup: undefined }), kind.references),
    ...(kind.lines && { items: linesOf(row).map(line) }),
    ...headerOf(row),
    ...kind.show?.(books, row),
  };
}

export const headerOf = ({ id, client_uid, stamp }: Row): Fields => ({
  id,
  client_uid,
  updated_at: stamp,
  last_updated: stamp,
});

function create(books: Books, kind: Kind, sent: Fields): Row {
  const { known_at: _, in_backup: __, ...repeatable } = sent;
  const identity = { client_uid: str(sent.client_uid) || null, digest: digest(JSON.stringify(repeatable)) };
  const known = books.createdAs(kind.name, sent.client_uid);
  if (known?.gone) return editGone(books, kind, known, identity, sent);
  // The first answer was lost, and the record may have been edited before it was sent again.
  if (known && known.digest !== identity.digest) return store(books, kind, { ...known, ...identity }, sent, known);
  if (known) return books.write(known);
  const shared = latestFromBackup(books, kind, sent);
  if (shared?.isCorrected) {
    const isNumbered = kind.unique?.as === 'number';
    return isNumbered
      ? replace(books, kind, shared.row, identity, sent)
      : store(books, kind, shared.row, sent, shared.row);
  }
  const later = shared?.row ?? laterSelf(books, kind, sent);
  if (later?.gone) return announceAgain(books, kind, later);
  // The lines and payments of the till's document are out of date, so it deletes that one and takes in this.
  if (later && kind.unique?.as === 'number')
    return announceAgain(books, kind, { ...books.add(kind.name), ...identity, gone: 1 });
  if (later) return books.write(later);
  const twin = sameRecord(books, kind, sent);
  if (twin) return join(books, kind, twin, sent);

  if (sent.replaces) return replace(books, kind, books.issued(kind.name, sent.replaces), identity, sent);
  return store(books, kind, { ...books.add(kind.name, lostIdIn(identity.client_uid)), ...identity }, sent);
}

/**
 * The till had no answer to its create, and another one has replaced or deleted the record since. If the till has edited
 * it meanwhile, that edit is the latest.
 */
function editGone(books: Books, kind: Kind, known: Row, identity: Partial<Row>, sent: Fields): Row {
  const alive = latestOf(books, known);
  if (!alive || known.digest === identity.digest || isRepeatedEdit(alive, sent))
    return announceAgain(books, kind, known);
  books.write({ ...known, client_uid: null });
  return replace(books, kind, known, identity, sent);
}

/** The first till's record stands, and gains what only the second one has noted of the same thing. */
function join(books: Books, kind: Kind, twin: Row, sent: Fields): Row {
  if (isRepeatedEdit(twin, sent)) return books.write(twin);
  const missing = Object.entries(sent).filter(([field]) => !twin.fields[field]);
  const offered = Object.entries({ ...Object.fromEntries(missing), ...kind.joined?.(books, twin, sent) });
  const news = Object.fromEntries(offered.filter(([, value]) => value !== undefined));
  const joined = noteReplaced(kind, twin, withFields(twin, { ...fieldsOf(books, kind, news), shared: 1 }), sent);
  return store(books, kind, joined, news, joined);
}

/** The till that still sends a deleted record may be past its deletion in the feed. */
const announceAgain = (books: Books, kind: Kind, row: Row): Row =>
  kind.outsideFeed ? row : books.write({ ...row, list: 'deletions' });

/**
 * A replacement of a record that another till has deleted changes nothing, whichever of the two comes first. The same
 * holds for a repeated edit after another till's replacement. The sender gets the id of a deleted record, and deletes
 * its own row at the next feed.
 */
function replace(books: Books, kind: Kind, replaced: Row, identity: Partial<Row>, sent: Fields): Row {
  const alive = latestOf(books, replaced);
  const isRepeated = isRepeatedEdit(alive, sent) || wasEditedSince(alive, sent);
  if (isRepeated && alive === replaced) return books.write(replaced);

  const row = {
    ...books.add(kind.name, lostIdIn(identity.client_uid)),
    ...identity,
    lineage: replaced.lineage ?? replaced.id,
  };
  if (!alive || isRepeated) return announceAgain(books, kind, { ...row, gone: 1 });
  remove(books, kind, alive);
  const stored = store(books, kind, withFields(row, { edits: editsOf(alive) }), sent);
  kind.replaced?.(books, alive, stored);
  return stored;
}

const editsOf = (row: Row | undefined): string[] => (Array.isArray(row?.fields.edits) ? row.fields.edits.map(str) : []);

/** Whether this edit was stored already, and comes again because its answer was lost. */
export const isRepeatedEdit = (row: Row | undefined, sent: Fields): boolean =>
  editsOf(row).includes(str(sent.edit_uid));

/** How many of a record's latest edits are remembered, to recognise a repeated one. */
const KEPT_EDITS = 20;

function store(books: Books, kind: Kind, target: Row, whole: Fields, before?: Row): Row {
  if (before && (isRepeatedEdit(before, whole) || wasEditedSince(before, whole))) return books.write(before);
  const sent = before ? withoutOutdated(kind, before, whole) : whole;
  const known = editsOf(target);
  const edits = (sent.edit_uid ? [...known, str(sent.edit_uid)] : known).slice(-KEPT_EDITS);

  const arrival = { books, sent, before };
  const edited = withFields(target, { ...fieldsOf(books, kind, sent), edits });
  const taken = noteReplaced(kind, before, edited, sent);
  const missing = kind.needs.find((field) => (taken.fields[field] ?? null) === null);
  if (missing) throw new Refusal(422, `The record has no ${missing}.`);

  const named = withName(books, kind, taken, before);
  const completed = kind.complete?.(named, arrival) ?? named;
  if (before) kind.book?.(books, before, -1);
  const row = books.write(
    { ...completed, list: kind.listOf ? kind.listOf(completed.fields) : kind.name },
    { isEdit: true, version: lostVersionIn(sent) },
  );
  kind.book?.(books, row, 1);
  kind.stored?.(row, arrival);
  if (before && before.name !== row.name) passOnName(books, kind, before);
  return row;
}

/** The name of an edit ends in its time. That of a lost version is the stamp that this service had given it. */
function lostVersionIn({ client_uid, edited_from, edit_uid }: Fields): string | undefined {
  if (edited_from !== LOST_VERSION && !isLostName(client_uid)) return undefined;
  const time = str(edit_uid).slice(-'2000-01-01 00:00:00.000000'.length);
  return STAMP.test(time) ? time : undefined;
}

function fieldsOf(books: Books, kind: Kind, sent: Fields): Fields {
  const checked = (fields: Fields, references: References = {}): Fields => {
    for (const [field, of] of Object.entries(references)) if (fields[field]) books.issued(of, fields[field]);
    return plainFields(fields);
  };
  const lines = kind.lines && sent[kind.lines.sentAs];
  return {
    ...checked(sent, kind.references),
    // The last four digits tell a card apart; whoever reads the service's file has no use for more.
    ...(sent.cc_no ? { cc_no: str(sent.cc_no).slice(-4) } : {}),
    ...(Array.isArray(lines) && { items: recordsIn(lines).map((line) => checked(line, LINE_REFERENCES)) }),
  };
}

/**
 * Fields that are not stored: those that mean something only to one till or request, and those that must not be kept.
 */
const NOT_KEPT = new Set([
  ...['id', 'sync', 'remote_id', 'synced_last_updated', 'client_uid', 'replaces', 'updated_at', 'last_updated'],
  ...['items', 'edits', 'edit_uid', 'edited', 'known_at', 'renamed', 'bank_detail', 'image_base64', 'password', 'cvv'],
  ...['adjusted', 'stock', 'edited_from'],
]);

const isPlain = (value: unknown): boolean => value === null || typeof value === 'string' || Number.isFinite(value);

const plainFields = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([field, value]) => !NOT_KEPT.has(field) && isPlain(value)));

/** Ids of deleted records become none. A till would wait for ever for a record that is gone. */
function withLiveIds(books: Books, fields: Fields, references: References = {}): Fields {
  const shown = { ...fields };
  for (const [field, of] of Object.entries(references))
    if (num(fields[field]) !== 0 && !books.has(of, fields[field])) shown[field] = of === 'companies' ? 0 : null;
  return shown;
}
