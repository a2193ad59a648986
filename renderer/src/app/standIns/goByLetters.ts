import type { KeyboardEvent } from 'react';
import { comparable } from '#basics/comparable';
import { focusOn } from '#kit';

/** After a longer pause, in milliseconds, a letter begins another name. */
const LONGEST_PAUSE = 1000;

let typed: { list?: Element; letters: string; at: number } = { letters: '', at: 0 };

/**
 * For the keys of a list: letters lead to the next name that begins with them, as in the lists of every system. One that is pressed
 * again leads on to the name after that.
 */
export function goByLetters(event: KeyboardEvent<HTMLElement>): void {
  const { key, timeStamp: at, currentTarget: list, ctrlKey, altKey, metaKey } = event;
  const before = typed.list === list && at - typed.at < LONGEST_PAUSE ? typed.letters : '';
  // Where no name has begun, a space ticks a file.
  if (key.length !== 1 || ctrlKey || altKey || metaKey || (key === ' ' && !before)) return;
  event.preventDefault();
  event.stopPropagation();
  const letter = comparable(key);
  typed = { list, letters: before + letter, at };
  const isAgain = typed.letters === letter.repeat(typed.letters.length);
  const rows = [...list.children];
  const from = rows.findIndex((row) => row.contains(document.activeElement)) + Number(isAgain);
  const sought = isAgain ? letter : typed.letters;
  const next = [...rows.slice(from), ...rows.slice(0, from)].find((row) =>
    comparable(row.textContent).startsWith(sought),
  );
  if (next instanceof HTMLElement) focusOn(next);
}
