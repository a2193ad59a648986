import type { ChecksummedMigration } from '#shared/db/migrations/migrate';
import { loadMigrations } from '#shared/db/migrations/migrations';

export const checksummedMigrations = (): Promise<ChecksummedMigration[]> =>
  Promise.all(loadMigrations().map(async (migration) => ({ ...migration, checksum: await sha256(migration.sql) })));

/** The checksum of a text. It is the same whether the lines end as on Windows or as on Linux. */
async function sha256(text: string): Promise<string> {
  const bytes = new TextEncoder().encode(text.replaceAll('\r\n', '\n'));
  const digest = await crypto.subtle.digest('SHA-256', bytes);
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
