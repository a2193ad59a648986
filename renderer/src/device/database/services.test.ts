/*
 * Runs both database services against stubbed globals, since each build is told apart by what the
 * page finds there. The first test expects each service to refuse a build that isn't its own. The
 * second opens a phone's database through a fake plugin, lets one start fail in the middle, and
 * expects the next to finish on the same connection.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { loadMigrations } from '#shared/db/migrations/migrations';
import type { HostApi } from '#bridge/channels';
import { sqliteService } from './sqliteService';
import { createTestPhone } from './testPhone';
import { webSqliteService } from './webSqliteService';

afterEach(() => void vi.unstubAllGlobals());

it('each build opens no database but its own', async () => {
  await expect(sqliteService.initDatabase()).rejects.toThrow('native-mobile-only');
  vi.stubGlobal('isPhoneShell', true);
  await expect(webSqliteService.initDatabase()).rejects.toThrow('web-only');
  vi.stubGlobal('api', {} as HostApi);
  await expect(webSqliteService.initDatabase()).rejects.toThrow('web-only');
});

it("opens a phone's database once for all who ask, and completes what an earlier start broke off", async () => {
  const { plugin, databases } = createTestPhone();
  vi.stubGlobal('isPhoneShell', true);
  vi.stubGlobal('phonePlugins', { Sqlite: plugin });
  // Created in advance so that the patched `execute` below is the one the service uses. The single
  // entry in `databases` later proves that no second connection was made.
  const connection = await plugin.createConnection({
    database: 'tavo',
    version: 1,
    mode: 'no-encryption',
    readonly: false,
  });
  const { execute } = connection;
  let texts = 0;
  // Only the ninth text gets the failing insert. `texts` keeps counting past nine, so the second
  // start runs the same SQL unharmed.
  connection.execute = (statements, options) =>
    execute(++texts === 9 ? `${statements}; INSERT INTO nowhere VALUES (1)` : statements, options);
  await expect(sqliteService.initDatabase()).rejects.toThrow('nowhere');

  const [first, second] = await Promise.all([sqliteService.initDatabase(), sqliteService.initDatabase()]);
  expect(first).toBe(second);
  expect(databases).toHaveLength(1);
  const applied = await first.query<{ name: string }>('SELECT name FROM _migrations ORDER BY id');
  expect(applied).toEqual(loadMigrations().map(({ name }) => ({ name })));
  expect(await first.queryPacked('SELECT 1 AS one, NULL AS none')).toEqual({
    columns: ['one', 'none'],
    rows: [[1, null]],
  });
});
