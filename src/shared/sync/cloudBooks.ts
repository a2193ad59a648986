// A cloud id means something only to the service that issued it. Books that were restored on a new machine, or taken to
// another service, carry ids under which that service keeps other records, or none.
import type { ErpExecutor, SqlStatement } from '../db/executor';

const LINKED_TO = 'sync.cloudBooks';

/**
 * Notes which books of the cloud these books sync with; null for a service that doesn't say. If that were other ones
 * until now, every record becomes one that was never sent, and `forgetCursors` runs first.
 */
export async function linkToCloudBooks(
  exec: ErpExecutor,
  cloudBooks: string | null,
  forgetCursors: () => Promise<void>,
): Promise<void> {
  const [linked] = await exec.query<{ value: string }>('SELECT value FROM app_kv WHERE key = ?', [LINKED_TO]);
  if ((linked?.value ?? null) === cloudBooks) return;
  await forgetCursors();
  await exec.writeTx([
    ...(await forgetCloudIds(exec)),
    { sql: 'DELETE FROM app_kv WHERE key = ?', params: [LINKED_TO] },
    ...(cloudBooks === null
      ? []
      : [{ sql: 'INSERT INTO app_kv (key, value) VALUES (?, ?)', params: [LINKED_TO, cloudBooks] }]),
  ]);
}

async function forgetCloudIds(exec: ErpExecutor): Promise<SqlStatement[]> {
  const tables = await exec.query<{ name: string }>(
    `SELECT name FROM sqlite_master AS one WHERE type = 'table'
      AND (SELECT count(*) FROM pragma_table_info(one.name) WHERE name IN ('remote_id', 'sync')) = 2`,
  );
  return [
    { sql: 'UPDATE deleted_tavo SET sync = 1 WHERE sync = 0' },
    { sql: 'UPDATE product_deletes SET sync = 1 WHERE sync = 0' },
    ...tables.map(({ name }) => ({
      sql: `UPDATE "${name}" SET remote_id = NULL, sync = 0 WHERE remote_id IS NOT NULL`,
    })),
  ];
}
