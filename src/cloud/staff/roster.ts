// The staff and the roles of a shop. They aren't part of its books: a restored backup brings no dismissed salesman back.
import { FALLBACK_ROLE_ID, resolveRole } from '#shared/permissions/roles';
import { str } from '#shared/records/values';
import { changedAt, joinVersions } from '#shared/sync/laterChange';
import { record, text } from '../endpoint';
import type { CloudStore } from '../store';

export type Fields = Record<string, unknown>;
export type Kind = 'users' | 'roles';

export interface Member {
  id: number;
  /** A removed one stays, so that a late edit doesn't bring them back. */
  gone: 0 | 1;
  fields: Fields;
}

/** The ids start far above those of owners' accounts, since both can stand in `created_by`. */
const FIRST_ID = 1001;

export const ROSTER_SCHEMA = `
  CREATE TABLE IF NOT EXISTS roster (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    shop INTEGER NOT NULL,
    kind TEXT NOT NULL,
    client_uid TEXT,
    gone INTEGER NOT NULL DEFAULT 0,
    fields TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS roster_shop ON roster (shop, kind);
  INSERT INTO sqlite_sequence (name, seq)
    SELECT 'roster', ${FIRST_ID - 1} WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = 'roster');
`;

/**
 * Ids go by the time, as an older copy of the service doesn't know which it has given since. Whom it has lost gets the former
 * one again, by which all tills know them. One from far ahead would use up the ids of others.
 */
const ADD = `INSERT INTO roster (shop, kind, client_uid, fields, gone, id)
  SELECT ?, ?, ?, ?, ?, iif(former BETWEEN ${FIRST_ID} AND next + 1000 AND former NOT IN (SELECT id FROM roster), former, next)
  FROM (SELECT ? AS former, max(unixepoch(), (SELECT seq + 1 FROM sqlite_sequence WHERE name = 'roster')) AS next)`;

/** Earlier versions kept them among the records of the books. */
export function takeInEarlierStaff(store: CloudStore): void {
  if (!store.prepare("SELECT 1 FROM sqlite_master WHERE name = 'records'").get()) return;
  store.exec(`BEGIN;
    INSERT OR IGNORE INTO roster SELECT id, shop, kind, client_uid, gone, fields FROM records WHERE kind IN ('users', 'roles');
    UPDATE sqlite_sequence SET seq = max(seq, (SELECT coalesce(max(seq), 0) FROM sqlite_sequence WHERE name = 'records')) WHERE name = 'roster';
    DELETE FROM records WHERE kind IN ('users', 'roles');
    COMMIT;`);
}

const KEPT = ['name', 'phone', 'role', 'username', 'description', 'local_id', 'permissions', 'last_updated', 'times'];

/** Only the permissions are a record. Every till fetches them all. */
function pick(sent: Fields): Fields {
  const kept = Object.entries(sent).filter(([field]) => KEPT.includes(field));
  for (const [field, value] of kept) if (field !== 'permissions') text(value);
  return Object.fromEntries(kept);
}

type Stored = Omit<Member, 'fields'> & { client_uid: string; fields: string };

/** By this name all tills know somebody, whatever is edited. Earlier versions gave none. */
const NAME = "coalesce(client_uid, 'u_remote_' || id)";

/** Whoever has a role that was removed is a Salesman, also if they come with it later. */
const MEMBER = `SELECT id, ${NAME} AS client_uid, gone, iif(
    kind = 'users' AND (SELECT min(gone) FROM roster AS role
      WHERE role.shop = roster.shop AND role.kind = 'roles' AND role.fields ->> 'local_id' = roster.fields ->> 'role'),
    json_set(fields, '$.role', '${FALLBACK_ROLE_ID}', '$.permissions', json('${JSON.stringify(resolveRole(FALLBACK_ROLE_ID).permissions)}')),
    fields) AS fields
  FROM roster WHERE shop = ? AND kind = ?`;
const read = ({ id, gone, client_uid, fields }: Stored): Member => ({
  ...{ id, gone },
  fields: { ...record(JSON.parse(fields)), client_uid, deleted: gone },
});

/** One shop's. All reading and writing goes through this class, so no call reaches another shop's staff. */
export class Roster {
  constructor(
    readonly store: CloudStore,
    readonly shop: number,
  ) {}

  list(kind: Kind, gone: 0 | 1 = 0): Member[] {
    const sql = `${MEMBER} AND gone = ? ORDER BY id`;
    return this.store.prepare<[number, string, number], Stored>(sql).all(this.shop, kind, gone).map(read);
  }

  /**
   * Also a removed one. Two tills that have hired the same person give them the same name. So does one that made a role, also after its
   * books were emptied.
   */
  find(kind: Kind, { id, client_uid, local_id }: Fields): Member | undefined {
    const sql = `${MEMBER} AND (id = ? OR ${NAME} = ? OR fields ->> 'local_id' = ?) ORDER BY id <> ?`;
    const [own, ...names] = [Number(id) || 0, ...[client_uid, local_id].map((name) => str(name) || null)];
    const found = this.store.prepare<unknown[], Stored>(sql).get(this.shop, kind, own, ...names, own);
    return found && read(found);
  }

  /** `password` is the one that was sent, unless there is a later one. */
  save(kind: Kind, sent: Fields, deleted: 0 | 1 = 0): Member & { password?: unknown } {
    const { id, client_uid, password: typed, ...fields } = sent;
    const known = this.find(kind, sent);
    const told = { ...pick(fields), deleted, password: typed || undefined };
    // Only a later hire brings back whoever was removed.
    if (known?.gone && changedAt(told, 'deleted') <= changedAt(known.fields, 'deleted')) return known;
    const { password, ...kept } = joinVersions<unknown>(known?.fields ?? {}, told);
    const gone = kept.deleted === 1 ? 1 : 0;
    const put = known
      ? this.store
          .prepare('UPDATE roster SET fields = ?, gone = ? WHERE id = ?')
          .run(JSON.stringify(kept), gone, known.id)
      : this.store
          .prepare(ADD)
          .run(this.shop, kind, str(client_uid) || null, JSON.stringify(kept), gone, Number(id) || 0);
    return { id: known?.id ?? Number(put.lastInsertRowid), gone, fields: kept, password };
  }
}
