/*
 * Checks when `useFromBooks` runs its `read` again, and that its answer is never out of date. The
 * view is rendered to a string, and each step changes the books or settings during a draw and then
 * sets state, which makes React draw the same view again with its memo kept. Nothing is subscribed
 * in such a render, so the tests cover what a redraw reads, not what causes one.
 */
import { createElement, useState } from 'react';
import { renderToString } from 'react-dom/server';
import { beforeEach, expect, it } from 'vitest';
import { noBooks } from '#shared/erp/read/testSnapshot';
import { setSettings } from '../settings/settingsStore';
import { PARTIES, applyChanges, applyHydration } from './mirror';
import { testItem, testParty, testTxn } from './testRows';
import { useFromBooks, type Followed } from './useFromBooks';

const asif = { id: 1, name: 'Asif' };
/**
 * Of the 100 in total 70 is paid, so party 1 comes to owe 30 while its name stays.
 */
const sellOnCredit = () => applyChanges({ ledger: { sales: { put: [testTxn('sale-invoices', 1, { paid: 70 })] } } });
const rename = () => applyChanges({ parties: { put: [testParty({ ...asif, name: 'Asif & Sons' })] } });
const addItem = () => applyChanges({ items: { put: [testItem({ id: 1, name: 'Egg' })] } });
const redraw = () => undefined;

// The mirror outlives a test, so the sale, item or new name of the last one has to be cleared.
beforeEach(() => applyHydration({ ...noBooks(), parties: [testParty(asif)] }));

/** Draws a view once, and once more after each step. A view whose state changes while it is drawn is drawn again. */
function draw(steps: readonly (() => void)[], useAnswer: (step: number) => void): void {
  function View() {
    const [step, setStep] = useState(0);
    // The answer is taken before the step runs, so draw `n` sees the books after the first `n`
    // steps, and there is one draw more than steps.
    useAnswer(step);
    if (step < steps.length) {
      steps[step]?.();
      setStep(step + 1);
    }
    return null;
  }
  renderToString(createElement(View));
}

it.each<[string, Followed, string, () => void]>([
  ['nothing', 'parties', 'not again', redraw],
  ['an item', 'parties', 'not again', addItem],
  ['an item', 'items', 'again', addItem],
  ['a balance', 'parties', 'again', sellOnCredit],
  ['a balance', 'partyNames', 'not again', sellOnCredit],
  ['a name', 'partyNames', 'again', rename],
  ['the rounding', 'roundOff', 'again', () => setSettings({ toggles: { txn_auto_round: true } })],
])('after a change of %s, a view that follows %s reads %s', (_what, followed, again, change) => {
  let reads = 0;
  draw([change], () => useFromBooks(() => ++reads, [], followed));
  expect(reads).toBe(again === 'again' ? 2 : 1);
});

it('answers what the dependencies and the books are now', () => {
  const answers: string[] = [];
  draw([redraw, redraw, rename], (step) => {
    const place = Math.floor(step / 2);
    answers.push(useFromBooks(() => `${place} ${PARTIES[0]?.name}`, [place], 'parties'));
  });
  // The third answer is new by its dependency alone, the fourth by the rename alone, as `place` is
  // 1 in both.
  expect(answers).toEqual(['0 Asif', '0 Asif', '1 Asif', '1 Asif & Sons']);
});
