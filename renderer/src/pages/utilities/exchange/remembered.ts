// What was chosen for a list, for the next one with the same headings.
import type { Answers } from './questions';
import type { Mapping } from './table';

export interface Choices {
  mapping: Mapping;
  answers: Answers;
}

const KEY = 'tavo.importChoices';

type Remembered = Partial<Record<string, Choices>>;

function remembered(): Remembered {
  try {
    return (JSON.parse(localStorage.getItem(KEY) ?? '{}') ?? {}) as Remembered;
  } catch {
    return {};
  }
}

export const choicesFor = (list: string): Choices => ({ mapping: {}, answers: {}, ...remembered()[list] });

export function rememberChoices(list: string, choices: Choices): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...remembered(), [list]: choices }));
  } catch {
    // Without room for them, the questions are asked again.
  }
}
