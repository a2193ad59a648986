/*
 * Runs `editedRole` against a role that changed while a form was open on it. Each case gives the
 * grid as it is now, the grid the form sends and the grid to be stored, while `SELLS` is what the
 * form opened with.
 */
import { expect, it } from 'vitest';
import type { PermissionGrid } from './permissions';
import { editedRole } from './roleEdits';

const SELLS: PermissionGrid = { sale: { view: true, add: true }, items: { view: true } };
const rider = { name: 'Rider', description: '', permissions: SELLS };

it.each<[string, PermissionGrid, PermissionGrid, PermissionGrid]>([
  [
    'gives back no right that was taken away meanwhile',
    { sale: { view: true, add: false }, items: {} },
    { ...SELLS, parties: { view: true } },
    { sale: { view: true, add: false }, items: {}, parties: { view: true } },
  ],
  [
    'takes away what the form cleared, and keeps what was granted meanwhile',
    { ...SELLS, parties: { view: true } },
    { ...SELLS, sale: { view: true, add: false } },
    { ...SELLS, sale: { view: true, add: false }, parties: { view: true } },
  ],
  [
    'grants no change of what can no longer be opened',
    { ...SELLS, items: {} },
    { ...SELLS, items: { view: true, edit: true } },
    { ...SELLS, items: {} },
  ],
])('%s', (_what, now, entered, stored) => {
  // The form still sends "Rider", the name it opened with, so that is no change and the newer
  // "Courier" stays. Only the description differs from `rider`.
  const renamed = { ...rider, name: 'Courier' };
  expect(
    editedRole({ ...renamed, permissions: now }, rider, { ...rider, description: 'By bike', permissions: entered }),
  ).toEqual({ name: 'Courier', description: 'By bike', permissions: stored });
});
