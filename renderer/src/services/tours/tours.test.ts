/*
 * Checks the parts of the tours that need no page: where a tip goes, which tour a key finds, and
 * what is kept of the user's progress. The functions run for real, and only the browser's storage
 * is replaced, by a map that is emptied before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { placeTip, type Side } from './placement';
import { markTourStepDone, resetTourProgress } from './progress';
import type { TipPlace } from './steps';
import { tourKeyFor } from './tourKeys';

const kept = new Map<string, string>();
// A missing key has to give null, as in a browser. `set` is bound because a map's method throws
// when it is called on another object.
vi.stubGlobal('localStorage', { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) });
beforeEach(() => kept.clear());

const WIDE = { width: 1366, height: 768 };
const PHONE = { width: 350, height: 640 };
const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height });

// `at` is the tip's left and top for a height of 200. In the first row the left is 600 - 14 - 340
// = 246, and the top is the control's middle less half the tip, 320 - 100 = 220.
it.each<
  [name: string, window: typeof WIDE, control: ReturnType<typeof box>, place: TipPlace, side: Side, at: number[]]
>([
  ['where it should', WIDE, box(600, 300, 100, 40), 'left', 'left', [246, 220]],
  ['below when it may choose', WIDE, box(600, 300, 100, 40), 'auto', 'bottom', [480, 354]],
  ['elsewhere when there is no room', WIDE, box(600, 700, 100, 40), 'bottom', 'top', [480, 486]],
  ['inside the window', WIDE, box(1320, 10, 34, 34), 'bottom', 'bottom', [1014, 58]],
  ['on the roomiest side of a control that fills the window', WIDE, box(90, 60, 1260, 700), 'top', 'left', [12, 310]],
  ['in a window narrower than itself', PHONE, box(10, 10, 30, 30), 'right', 'bottom', [12, 54]],
])('puts a tip %s', (_name, window, control, place, side, at) => {
  const { tip, beak } = placeTip(window, 200, control, place);
  expect([beak?.side, tip.left, tip.top]).toEqual([side, ...at]);
});

it('puts a tip without a control in the middle', () => {
  // The exact match also proves that there is neither `spot` nor `beak`. Left is (1366 - 340) / 2,
  // top (768 - 200) / 2.
  expect(placeTip(WIDE, 200)).toEqual({ tip: { left: 513, top: 284, width: 340, maxHeight: 744 } });
});

// "toString" is inherited by every object, so it would pass for a tour if the lookup did not ask
// for own keys only.
it.each([
  ['sale', 'doc-list'],
  ['payment-out', 'doc-list'],
  ['parties', 'party-details'],
  ['onboarding', 'onboarding'],
  ['txn-form', 'txn-form'],
  ['tickets', '_default'],
  ['toString', '_default'],
  [undefined, '_default'],
])('finds the tour of %s', (key, tour) => expect(tourKeyFor(key)).toBe(tour));

it('remembers which steps were left, whatever was stored before', () => {
  const stored = (): unknown => JSON.parse(kept.get('onboardingTourProgress') ?? '');
  // Text that is not JSON must count as no progress and not throw.
  kept.set('onboardingTourProgress', '{broken');
  markTourStepDone('items', 1, 2);
  expect(stored()).toEqual({ items: { steps: { 1: 1 }, done: false } });
  // The steps were left in reverse order: `done` asks whether all places are marked, not which
  // came last.
  markTourStepDone('items', 0, 2);
  markTourStepDone('home', 0, 3);
  expect(stored()).toEqual({
    items: { steps: { 0: 1, 1: 1 }, done: true },
    home: { steps: { 0: 1 }, done: false },
  });
  resetTourProgress('items');
  expect(stored()).toEqual({ home: { steps: { 0: 1 }, done: false } });
});
