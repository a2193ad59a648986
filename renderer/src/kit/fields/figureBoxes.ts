import { useRef, type FocusEvent, type KeyboardEvent, type MouseEvent } from 'react';
import { figureProblem, typedFigure } from '#shared/rules/typedFigures';

/**
 * However somebody comes into a box for figures, its text is selected, so that the next number typed replaces it. That
 * holds for the first click after a key, too. The next click places the cursor. Enter, Up and Down end a figure: what is
 * typed after them is another one, also where they don't lead to the next box.
 */
export function useSelectedOnEntry() {
  const last = useRef<'click' | 'end'>(undefined);
  return {
    onFocus: ({ currentTarget }: FocusEvent<HTMLInputElement>): void => currentTarget.select(),
    onMouseDown: (event: MouseEvent<HTMLInputElement>): void => {
      if (last.current === 'click') return;
      // The browser would place the cursor at the end of the click.
      event.preventDefault();
      focusOn(event.currentTarget);
      last.current = 'click';
    },
    onKeyDown: (event: KeyboardEvent<HTMLInputElement>): void => {
      const { key, currentTarget } = event;
      const isArrow = key === 'ArrowUp' || key === 'ArrowDown';
      const isEnd = isArrow || key === 'Enter';
      // At once, so that it shows, and again at the next key: a figure that was put right has lost the selection.
      if (isEnd || (last.current === 'end' && key.length === 1)) currentTarget.select();
      // The browser would place the cursor.
      if (isArrow) event.preventDefault();
      last.current = isEnd ? 'end' : undefined;
    },
    onBlur: (): void => void (last.current = undefined),
  };
}

/**
 * Moves the focus. In a box for figures the next number typed then replaces the one that is there, also if the cursor
 * was in that box already: a shortcut may lead to where somebody has just typed.
 */
export function focusOn(target: HTMLElement | null | undefined, options?: FocusOptions): void {
  target?.focus(options);
  if (target instanceof HTMLInputElement && target.inputMode === 'decimal') target.select();
}

/** Goes to a box for a text. What is typed replaces it, also for who was there already: they come into it once more. */
export function writeAnew(box: HTMLInputElement | null): void {
  box?.blur();
  focusOn(box);
  box?.select();
}

/** Takes the user to a box whose text was refused or taken back. What is typed next replaces what it holds now. */
export function focusRefused(box: HTMLElement | null | undefined): void {
  // Closes its list, which would hide what is wrong.
  box?.dispatchEvent(new Event('invalid'));
  focusOn(box);
  if (box instanceof HTMLInputElement) box.select();
}

/** Takes the user to a form's first figure that can't be read, and answers whether there is one. */
export function refusesFigure(form: ParentNode | null): boolean {
  const boxes = [...(form?.querySelectorAll<HTMLInputElement>('input[inputmode=decimal]') ?? [])];
  const refused = boxes.find(
    ({ value, dataset }) => figureProblem(typedFigure(value, dataset.sign), dataset.signed === 'true') !== undefined,
  );
  focusRefused(refused);
  return refused !== undefined;
}
