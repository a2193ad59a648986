/*
 * Checks when the address noted in a till's folder counts and when a named one does.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { noteServiceOfTill, serviceOfTill } from './serviceOfTill';

test('a till stays with the service of its last start, until another one is named', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-service-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  expect(await serviceOfTill(folder, undefined)).toBe('');
  await noteServiceOfTill(folder, 'http://new');
  // An empty name still counts as named: `??` passes over undefined but not over an empty string.
  expect([await serviceOfTill(folder, undefined), await serviceOfTill(folder, '')]).toEqual(['http://new', '']);
});
