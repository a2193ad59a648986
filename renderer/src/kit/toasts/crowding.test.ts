/*
 * Runs `toastsToRemove` on rows of toasts, oldest first, and compares the positions of those it
 * sends away.
 */
import { expect, it } from 'vitest';
import { toastsToRemove } from './crowding';
import type { ToastMessage } from './notify';

const TOASTS: Record<string, ToastMessage> = {
  bread: { title: 'Item added', body: 'Bread' },
  tea: { title: 'Item added', body: 'Tea' },
  soap: { title: 'Item added', body: 'Soap' },
  error: { title: 'Could not save the transaction', intent: 'error' },
  warning: { title: 'Auto-print skipped', intent: 'warning' },
  working: { title: 'Syncing', intent: 'info', until: new Promise(() => undefined) },
};

// In `working bread tea soap` with room for 2, the running message takes up no room, so only bread
// at 1 goes. With `Infinity` only repeats go.
it.each([
  ['bread tea', 2, []],
  ['bread tea soap', 2, [0]],
  ['bread tea soap', Infinity, []],
  ['error bread tea', 2, []],
  ['working bread tea soap', 2, [1]],
  ['error warning bread tea soap', 2, [2]],
  ['error warning warning', 2, [1]],
  ['bread bread bread tea', Infinity, [0, 1]],
  ['error bread error', Infinity, [0]],
])('of %s, with room for %d, sends away %j', (names, most, gone) => {
  // Equal names give equal titles and bodies, so `place` tells them apart.
  const shown = names.split(' ').map((name, place) => ({ title: '', ...TOASTS[name], place }));
  expect(toastsToRemove(shown, most).map(({ place }) => place)).toEqual(gone);
});
