/*
 * Checks under which id, and with which `sync`, a deletion is noted. The first test feeds fixed
 * rows to `buildDeletedTavoRecord`, the second asks a test shop for records that don't exist.
 */
import { expect, it } from 'vitest';
import type { ErpExecutor } from '../../db/executor';
import { DELETED_TAVO_TYPE, buildDeletedTavoRecord } from './deletions';
import { USER, openTestShop } from './testShop';

const { product, party, sale, unitConversion } = DELETED_TAVO_TYPE;

// Where a `remote_id` counts, it replaces the own id 9 and `sync` is 0. A unit conversion keeps
// its own id even if it has one.
it.each([
  [party, { remote_id: 4711, sync: 1 }, { del_id: 4711, sync: 0 }],
  [sale, { remote_id: null, sync: 1 }, { del_id: 9, sync: 1 }],
  [product, { remote_id: 4711, sync: 1 }, { del_id: 4711, sync: 0 }],
  // An item that the cloud accepted takes over its id there.
  [product, { remote_id: null, sync: 1 }, { del_id: 9, sync: 0 }],
  [product, { remote_id: null, sync: 0 }, { del_id: 9, sync: 1 }],
  [unitConversion, { remote_id: 4711, sync: 1 }, { del_id: 9, sync: 1 }],
])('a deletion of type %i stored as %o is noted as %o', async (type, stored, { del_id, sync }) => {
  // Answers any query with the same row, so no database is needed.
  const holding = { query: () => Promise.resolve([stored]) } as unknown as ErpExecutor;
  expect((await buildDeletedTavoRecord(holding, type, 9, USER)).params).toEqual([USER, del_id, type, sync]);
});

it('notes the deletion of a record that is gone already, of whatever type', async () => {
  const { exec, rows } = openTestShop();
  // With nothing found, each type falls back to the id it was given and `sync` 1.
  const types = Object.values(DELETED_TAVO_TYPE);
  await exec.writeTx(await Promise.all(types.map((type) => buildDeletedTavoRecord(exec, type, 999, USER))));
  expect(rows('SELECT user_id, del_id, type, sync FROM deleted_tavo')).toEqual(
    types.map((type) => ({ user_id: USER, del_id: 999, type, sync: 1 })),
  );
});
