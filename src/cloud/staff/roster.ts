// The staff and the roles of a shop. They aren't part of its books: a restored backup brings no dismissed salesman back.
import { str } from '#shared/records/values';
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

const KEPT = ['name', 'phone', 'role', 'username', 'description', 'local_id', 'permissions', 'last_updated'];

/** Only the permissions are a record. Every till fetches them all. */
function pick(sent: Fields): Fields {
  const kept = Object.entries(sent).filter(([field]) => KEPT.includes(field));
  for (const [field, value] of kept) if (field !== 'permissions') text(value);
  return Object.fromEntries(kept);
}

type Stored = Omit<Member, 'fields'> & { fields: string };
const read = ({ fields, ...member }: Stored): Member => ({ ...member, fields: record(JSON.parse(fields)) });

/** One shop's. All reading and writing goes through this class, so no call reaches another shop's staff. */
export class Roster {
  constructor(
    readonly store: CloudStore,
    readonly shop: number,
  ) {}

  list(kind: Kind): Member[] {
    const sql = 'SELECT id, gone, fields FROM roster WHERE shop = ? AND kind = ? AND NOT gone ORDER BY id';
    return this.store.prepare<[number, string], Stored>(sql).all(this.shop, kind).map(read);
  }

  removed(kind: Kind): number[] {
    const sql = 'SELECT id FROM roster WHERE shop = ? AND kind = ? AND gone';
    return this.store.prepare<[number, string], number>(sql).pluck().all(this.shop, kind);
  }

  /** Also a removed one. */
  find(kind: Kind, { id, client_uid }: Fields): Member | undefined {
    const sql = 'SELECT id, gone, fields FROM roster WHERE shop = ? AND kind = ? AND (id = ? OR client_uid = ?)';
    const found = this.store
      .prepare<[number, string, number, string | null], Stored>(sql)
      .get(this.shop, kind, Number(id) || 0, str(client_uid) || null);
    return found && read(found);
  }

  save(kind: Kind, sent: Fields): Member {
    const { id, client_uid, ...fields } = sent;
    const known = this.find(kind, { id, client_uid });
    if (known?.gone) return known;
    const kept = { ...known?.fields, ...pick(fields) };
    // Two tills may have edited different fields, in either order.
    if (known && str(known.fields.last_updated) > str(kept.last_updated)) kept.last_updated = known.fields.last_updated;
    const put = known
      ? this.store.prepare('UPDATE roster SET fields = ? WHERE id = ?').run(JSON.stringify(kept), known.id)
      : this.store.prepare(ADD).run(this.shop, kind, str(client_uid) || null, JSON.stringify(kept), Number(id) || 0);
    return { id: known?.id ?? Number(put.lastInsertRowid), gone: 0, fields: kept };
  }

  /** Also notes whom this copy of the service has lost, so that no till brings them back. */
  remove(kind: Kind, sent: unknown): number {
    const { id } = this.save(kind, { id: sent });
    this.store.prepare('UPDATE roster SET gone = 1 WHERE id = ?').run(id);
    return id;
  }
}
