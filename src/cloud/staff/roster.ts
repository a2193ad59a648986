// The staff and the roles of a shop. They aren't part of its books: a restored backup brings no dismissed salesman back.
import { FALLBACK_ROLE_ID, resolveRole } from '#shared/permissions/roles';
import { str } from '#shared/records/values';
import { joinVersions } from '#shared/sync/laterChange';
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
const ADD = `INSERT INTO roster (shop, kind, client_uid, fields, id)
  SELECT ?, ?, ?, ?, iif(former BETWEEN ${FIRST_ID} AND next + 1000 AND former NOT IN (SELECT id FROM roster), former, next)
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

type Stored = Omit<Member, 'fields'> & { fields: string };

/** Whoever has a role that was removed is a Salesman, also if they come with it later. */
const MEMBER = `SELECT id, gone, iif(
    kind = 'users' AND (SELECT min(gone) FROM roster AS role
      WHERE role.shop = roster.shop AND role.kind = 'roles' AND role.fields ->> 'local_id' = roster.fields ->> 'role'),
    json_set(fields, '$.role', '${FALLBACK_ROLE_ID}', '$.permissions', json('${JSON.stringify(resolveRole(FALLBACK_ROLE_ID).permissions)}')),
    fields) AS fields
  FROM roster WHERE shop = ? AND kind = ?`;
const read = ({ fields, ...member }: Stored): Member => ({ ...member, fields: record(JSON.parse(fields)) });

/** One shop's. All reading and writing goes through this class, so no call reaches another shop's staff. */
export class Roster {
  constructor(
    readonly store: CloudStore,
    readonly shop: number,
  ) {}

  list(kind: Kind): Member[] {
    const sql = `${MEMBER} AND NOT gone ORDER BY id`;
    return this.store.prepare<[number, string], Stored>(sql).all(this.shop, kind).map(read);
  }

  removed(kind: Kind): number[] {
    const sql = 'SELECT id FROM roster WHERE shop = ? AND kind = ? AND gone';
    return this.store.prepare<[number, string], number>(sql).pluck().all(this.shop, kind);
  }

  /** When the latest change was made. By it a till knows that its next one is later than a removal, too. */
  latest(): string | null {
    const sql = "SELECT max(fields ->> 'last_updated') FROM roster WHERE shop = ?";
    return this.store.prepare<[number], string | null>(sql).pluck().get(this.shop) ?? null;
  }

  /**
   * Also a removed one. Whom two tills have added is one person, also if they were removed since. So is a role with this `local_id`:
   * after its books were emptied, a till still has it in its settings.
   */
  find(kind: Kind, { id, client_uid, local_id, username, phone, last_updated }: Fields): Member | undefined {
    const sql = `${MEMBER} AND (id = ? OR client_uid = ? OR fields ->> 'local_id' = ?
      OR fields ->> 'username' = ? COLLATE NOCASE AND fields ->> 'phone' = ? AND (NOT gone OR fields ->> 'last_updated' > ?))
      ORDER BY gone`;
    const own = Number(id) || 0;
    const names = [client_uid, local_id, ...(own ? [null, null, null] : [username, phone, last_updated])];
    const known = names.map((name) => str(name) || null);
    const found = this.store.prepare<unknown[], Stored>(sql).get(this.shop, kind, own, ...known);
    return found && read(found);
  }

  /** `password` is the one that was sent, unless there is a later one. */
  save(kind: Kind, sent: Fields): Member & { password?: unknown } {
    const { id, client_uid, password: typed, ...fields } = sent;
    const known = this.find(kind, sent);
    if (known?.gone) return known;
    const told = { ...pick(fields), password: typed || undefined };
    const { password, ...kept } = joinVersions<unknown>(known?.fields ?? {}, told);
    const put = known
      ? this.store.prepare('UPDATE roster SET fields = ? WHERE id = ?').run(JSON.stringify(kept), known.id)
      : this.store.prepare(ADD).run(this.shop, kind, str(client_uid) || null, JSON.stringify(kept), Number(id) || 0);
    return { id: known?.id ?? Number(put.lastInsertRowid), gone: 0, fields: kept, password };
  }

  /** Also notes whom this copy of the service has lost, so that no till brings them back. */
  remove(kind: Kind, sent: unknown, at = ''): number {
    const { id } = this.save(kind, { id: sent });
    this.store
      .prepare(`UPDATE roster SET gone = 1, fields = json_set(fields, '$.last_updated', ?) WHERE id = ? AND NOT gone`)
      .run(at || new Date().toISOString(), id);
    return id;
  }
}
