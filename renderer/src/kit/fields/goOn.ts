import { focusOn } from './figureBoxes';

const FIELDS =
  'input:not([type=hidden], [readonly]), textarea:not([readonly]), select, [role=combobox], [data-finishes]';

/** Whether the keyboard can go there: it is neither hidden nor passed by. */
export const isUsable = (field: HTMLElement): boolean => field.tabIndex >= 0 && field.getClientRects().length > 0;

/**
 * Goes on from where something was chosen in a dialog, such as a line of a list. What is typed next is meant for the next
 * field, and would lead to another line. From the last field it goes to the button that saves, so that Enter alone leads
 * through any form. From a list that stands in no dialog it goes nowhere, and answers false.
 */
export function goToNextField(): boolean {
  const { activeElement: chosen } = document;
  const fields = chosen?.closest('[role=dialog]')?.querySelectorAll<HTMLElement>(FIELDS) ?? [];
  const isBehind = (field: HTMLElement): boolean =>
    Boolean(chosen && chosen.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING);
  const next = [...fields].find((field) => isBehind(field) && !field.matches(':disabled') && isUsable(field));
  focusOn(next);
  return next !== undefined;
}
