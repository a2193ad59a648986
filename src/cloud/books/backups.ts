// What a till sends out of a restored backup was written before the backup was made. The shop may have sent the same
// records since, and may have changed or deleted them: then what the shop has done later stands.
import { str } from '#shared/records/values';
import { latestOf, type Books, type Fields, type Row } from './books';
import { linesOf, type Kind } from './kind';

const MADE_AS = "json_extract(fields, '$.made_as')";

export const MADE_AS_INDEX = `
  CREATE INDEX IF NOT EXISTS records_made_as ON records (shop, kind, ${MADE_AS}) WHERE ${MADE_AS} IS NOT NULL;
`;

/** A deleted record keeps the name of what it was, so that no backup brings it back. */
export const fieldsOfDeleted = ({ fields: { made_as, in_backup } }: Row): Fields =>
  made_as ? { made_as, ...(in_backup !== undefined && { in_backup }) } : {};

/**
 * The record that another till has sent already, since one of the two has it out of the other's backup. `isCorrected` if
 * this till has a later form than the backup. A deleted one is sent as a new one: who goes back to a backup wants that too.
 *
 * Without a backup the names tell nothing: a copied data folder makes other records under the same ones.
 */
export function latestFromBackup(
  books: Books,
  kind: Kind,
  sent: Fields,
): { row: Row; isCorrected: boolean } | undefined {
  const { made_as, known_at, replaces, edit_uid } = sent;
  // Those with a twin are joined as records that two tills have each made.
  if (!made_as || known_at !== undefined || replaces || kind.twin) return undefined;
  const forms = books.where(`kind = ? AND ${MADE_AS} = ? ORDER BY gone, id DESC`, kind.name, str(made_as));
  const [inBackup] = [sent, ...forms.map(({ fields }) => fields)].flatMap(({ in_backup }) => in_backup ?? []);
  const [row] = forms.flatMap((form) => latestOf(books, form) ?? []);
  if (inBackup === undefined || !row || hasLostItem(books, row)) return undefined;
  const { key, time } = EDIT_NAME.exec(str(edit_uid))?.groups ?? {};
  return { row, isCorrected: time ? time !== inBackup : Number(key) > Number(inBackup) };
}

/** An adjustment stays when its item is deleted. If the item has come back since, it is another one. */
const hasLostItem = (books: Books, row: Row): boolean =>
  row.kind === 'adjustments' && linesOf(row).some(({ product_id }) => !books.has('products', product_id));

/** The record that a row of a backup has become. Also a deleted one, if none of that name is left. */
export function laterSelf(books: Books, kind: Kind, { known_at, made_as, replaces }: Fields): Row | undefined {
  if (typeof known_at !== 'string' || !made_as) return undefined;
  // Of such an edit `wasEditedSince` tells. Sales and purchases have no time of change, but nobody has saved one anew
  // while the record stands that the till knows.
  if (replaces && (known_at || books.live(kind.name, replaces))) return undefined;
  const sql = `kind = ? AND ${MADE_AS} = ? ORDER BY gone, id DESC LIMIT 1`;
  const [latest] = books.where(sql, kind.name, str(made_as));
  return latest;
}

/** Whether the record was edited after the till had last heard of it and made this edit, which a backup has kept. */
export function wasEditedSince(row: Row | undefined, { known_at, edit_uid, replaces }: Fields): boolean {
  if (!row || typeof known_at !== 'string') return false;
  const latest = Array.isArray(row.fields.edits) ? str(row.fields.edits.at(-1)) : '';
  // An edited sale or purchase names the record that it was made from. Another till may have numbered its rows higher.
  if (known_at === '') return row.id !== replaces && isLater(latest, str(edit_uid));
  // An edit that the till has sent and not pulled yet is known to it by the till's own time.
  return !latest.endsWith(known_at) && str(row.fields.edited) > known_at.replace('T', ' ').replace('Z', '');
}

/**
 * Whether a record's latest edit came after one of the till that made the record and never heard of it. An edit is named
 * by its till, the row's key and the time of change. Sales and purchases have no such time, but get a higher key each
 * time they are saved anew. All other edits than the till's own came later.
 */
function isLater(latest: string, own: string): boolean {
  const [one, other] = [EDIT_NAME.exec(latest)?.groups, EDIT_NAME.exec(own)?.groups];
  if (!one || !other) return false;
  if (!one.time && !other.time) return Number(one.key) > Number(other.key);
  return one.till !== other.till || one.key !== other.key || str(one.time) > str(other.time);
}

const EDIT_NAME = /^(?<till>.*)-(?<key>\d+)-(?<time>\d{4}-\d\d-\d\d.*)?$/;
