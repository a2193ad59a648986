import { expect, test } from 'vitest';
import { fitInto } from './appWindow';

const desk = { left: 0, top: 0, width: 1366, height: 728 };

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
