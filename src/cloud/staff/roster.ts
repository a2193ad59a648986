// The staff and the roles of a shop. They aren't part of its books: a restored backup brings no dismissed salesman back.
import { str } from '#shared/records/values';
import { record } from '../endpoint';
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

/** By the time, as an older copy of the service doesn't know which ids it has given since. */
const NEXT_ID = "max(unixepoch(), (SELECT seq + 1 FROM sqlite_sequence WHERE name = 'roster'))";
/** Whom an older copy has lost gets the former id again, by which all tills know them. */
const FORMER_ID = `(SELECT value FROM json_each(json_array(?))
  WHERE value BETWEEN ${FIRST_ID} AND ${NEXT_ID} + 1000 AND value NOT IN (SELECT id FROM roster))`;

/** Earlier versions kept them among the records of the books. */
export function takeInEarlierStaff(store: CloudStore): void {
  if (!store.prepare("SELECT 1 FROM sqlite_master WHERE name = 'records'").get()) return;
  store.exec(`BEGIN;
    INSERT OR IGNORE INTO roster SELECT id, shop, kind, client_uid, gone, fields FROM records WHERE kind IN ('users', 'roles');
    UPDATE sqlite_sequence SET seq = max(seq, (SELECT coalesce(max(seq), 0) FROM sqlite_sequence WHERE name = 'records')) WHERE name = 'roster';
    DELETE FROM records WHERE kind IN ('users', 'roles');
    COMMIT;`);
}

const KEPT = ['name', 'phone', 'role', 'username', 'description', 'local_id', 'permissions'];

const pick = (sent: Fields): Fields =>
  Object.fromEntries(Object.entries(sent).filter(([field]) => KEPT.includes(field)));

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
    const put = known
      ? this.store.prepare('UPDATE roster SET fields = ? WHERE id = ?').run(JSON.stringify(kept), known.id)
      : this.store
          .prepare(
            `INSERT INTO roster (id, shop, kind, client_uid, fields) VALUES (coalesce(${FORMER_ID}, ${NEXT_ID}), ?, ?, ?, ?)`,
          )
          .run(Number(id) || 0, this.shop, kind, str(client_uid) || null, JSON.stringify(kept));
    return { id: known?.id ?? Number(put.lastInsertRowid), gone: 0, fields: kept };
  }

  /** Also notes whom this copy of the service has lost, so that no till brings them back. */
  remove(kind: Kind, sent: unknown): number {
    const { id } = this.save(kind, { id: sent });
    this.store.prepare('UPDATE roster SET gone = 1 WHERE id = ?').run(id);
    return id;
  }
}
