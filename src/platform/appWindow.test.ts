/*
 * Checks where a window ends up on the screen, first by plain arithmetic and then through a faked
 * browser session. The fake keeps one set of bounds that reading and changing share, so the end
 * state shows the sum of what was sent.
 */
import { expect, test } from 'vitest';
import { fitInto, steerWindow } from './appWindow';

const desk = { left: 0, top: 0, width: 1366, height: 728 };

// In the third row the left edge goes back to 1366 - 1280 = 86 and the top to 728 - 600 = 128, so
// the size can stay.
test.each([
  [
    'stays where it fits',
    { left: 40, top: 10, width: 1280, height: 700 },
    { left: 40, top: 10, width: 1280, height: 700 },
  ],
  [
    'keeps its title bar in sight',
    { left: 10, top: 20, width: 1280, height: 800 },
    { left: 10, top: 20, width: 1280, height: 708 },
  ],
  [
    'moves before it shrinks',
    { left: 300, top: 400, width: 1280, height: 600 },
    { left: 86, top: 128, width: 1280, height: 600 },
  ],
  [
    'is never wider than the screen',
    { left: 10, top: 0, width: 1600, height: 500 },
    { left: 0, top: 0, width: 1366, height: 500 },
  ],
])('a window %s', (_name, wanted, fitted) => expect(fitInto(desk, wanted)).toEqual(fitted));

test('a window gets its place though its first page leads on to the next before it has answered', async () => {
  let asked = 0;
  let bounds = { left: 300, top: 0, width: 1280, height: 600, windowState: 'normal' };
  const answers: Record<string, (given: { bounds: object }) => object | undefined> = {
    'Target.getTargetInfo': () => ({ targetInfo: { targetId: 'till' } }),
    'Browser.getWindowForTarget': () => ({ windowId: 1, bounds }),
    'Browser.setWindowBounds': (given) => void (bounds = { ...bounds, ...given.bounds }),
    'Runtime.evaluate'() {
      // Thrown inside the async `send`, this arrives as a rejection, after which the desk is asked
      // for again.
      if (asked++ === 0) throw new Error('Inspected target navigated or closed');
      return { result: { value: desk } };
    },
  };
  const session = { on() {}, send: async (method: string, given: never) => answers[method]?.(given) };
  const window = await steerWindow(session as never, new Promise(() => undefined), {
    width: 1280,
    height: 600,
    show: 'fullscreen',
  });
  // 86 is 1366 - 1280, so the desk from the second answer was used.
  expect(bounds).toMatchObject({ left: 86, windowState: 'fullscreen' });
  expect(window.id).toBe('till');
});
