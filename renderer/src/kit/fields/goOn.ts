import { createContext } from 'react';
import { focusOn } from './figureBoxes';

/**
 * Goes on from a list of a form in which Enter took a line. What is typed next is meant for the next field, and would
 * lead to another line.
 */
export const GoOn = createContext<(() => void) | undefined>(undefined);

const FIELDS = 'input:not([type=hidden]), textarea, select, [role=combobox]';

/** Goes to the field after the one with the focus. From the last one, and from outside the form, it goes nowhere. */
export function goToNextField(form: HTMLElement | null): void {
  const fields = [...(form?.querySelectorAll<HTMLElement>(FIELDS) ?? [])].filter(
    (field) => !field.matches(':disabled') && field.tabIndex >= 0 && field.getClientRects().length > 0,
  );
  const place = fields.findIndex((field) => field === document.activeElement);
  if (place >= 0) focusOn(fields[place + 1]);
}
