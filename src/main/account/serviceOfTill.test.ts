import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import {
  assertOwnerFirst,
  noteOwnersPassword,
  noteOwnersSignIn,
  noteServiceOfTill,
  serviceOfTill,
} from './serviceOfTill';

test("at another service only the owner's latest password opens the till, until they have signed in there", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-service-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const opens = (address: string, password: string) =>
    assertOwnerFirst(folder, address, password).then(
      () => true,
      () => false,
    );
  await noteServiceOfTill(folder, 'http://new');
  expect(await opens('http://new', 'anything')).toBe(true);
  await noteOwnersSignIn(folder, '', 'the first');
  expect([await opens('', 'of the staff'), await opens('http://new', 'of the staff')]).toEqual([true, false]);
  await noteOwnersPassword(folder, 'the second');
  expect([await opens('http://new', 'the first'), await opens('http://new', 'the second')]).toEqual([false, true]);
  await noteOwnersSignIn(folder, 'http://new', 'the second');
  expect([await opens('http://new', 'of the staff'), await opens('', 'of the staff')]).toEqual([true, false]);
  expect(await serviceOfTill(folder, undefined)).toBe('http://new');
});
