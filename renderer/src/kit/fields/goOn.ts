import { focusOn } from './figureBoxes';

const FIELDS =
  'input:not([type=hidden], [readonly]), textarea:not([readonly]), select, [role=combobox], [data-finishes]';

/** Whether the keyboard can go there: it is neither hidden nor passed by. */
export const isUsable = (field: HTMLElement): boolean => field.tabIndex >= 0 && field.getClientRects().length > 0;

/**
 * Goes on from a dialog's list in which a line was taken. What is typed next is meant for the next field, and would lead to
 * another line. From the last field it goes to the button that saves, so that Enter alone leads through any form. From a list
 * that stands in no dialog it goes nowhere, and answers false.
 */
export function goToNextField(): boolean {
  const { activeElement: list } = document;
  const fields = [...(list?.closest('[role=dialog]')?.querySelectorAll<HTMLElement>(FIELDS) ?? [])].filter(
    (field) => !field.matches(':disabled') && isUsable(field),
  );
  const place = fields.findIndex((field) => field === list);
  const next = place >= 0 ? fields[place + 1] : undefined;
  focusOn(next);
  return next !== undefined;
}
