/*
 * Lets a joined write fail against a real database: Lux is written first, then a second step
 * breaks in one of two ways, and what was stored is read back.
 */
import { expect, it } from 'vitest';
import type { ErpExecutor } from '#shared/db/executor';
import { withOneCommit } from './oneCommit';
import { openTestDatabase } from './testDatabase';

const brand = (name: string) => ({ sql: 'INSERT INTO brands (name) VALUES (?)', params: [name] });

// Dove is undone with its failed batch, while the earlier Lux is still committed. OR ROLLBACK ends
// the shared transaction, so the commit fails although the work caught its error.
it.each<[string, (exec: ErpExecutor) => Promise<void>, RegExp, string[]]>([
  ['a write fails half way', (exec) => exec.writeTx([brand('Dove'), brand('Lux')]), /UNIQUE/, ['Lux']],
  [
    'the database takes all back, and the work goes on',
    (exec) => exec.writeTx([{ sql: "INSERT OR ROLLBACK INTO brands (name) VALUES ('Lux')" }]).catch(() => undefined),
    /disk refused/,
    [],
  ],
])('fails, and leaves no transaction open, when %s', async (_, second, failure, stored) => {
  const { db, exec } = openTestDatabase();
  const work = withOneCommit(db, exec, (joined) => joined.writeTx([brand('Lux')]).then(() => second(joined)));
  await expect(work).rejects.toThrow(failure);
  expect([db.inTransaction, db.prepare('SELECT name FROM brands').pluck().all()]).toEqual([false, stored]);
});
