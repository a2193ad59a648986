import { focusRefused } from './figureBoxes';
import { flushSync } from 'react-dom';

/** Marks a box whose text isn't wrong, but has to be confirmed. */
export const DOUBTFUL = { 'data-doubtful': '' };

/** Takes the user to the first marked field of a form. */
export function focusFault(form: ParentNode | null): void {
  const field = form?.querySelector<HTMLElement>('[aria-invalid=true], [data-doubtful]');
  focusRefused(field);
  // The focus brings only the box itself into view, not its label and what is wrong with it.
  field?.closest('.fui-Field')?.scrollIntoView({ block: 'nearest' });
}

/** Draws the marks of the fields that need another look, and takes the user to the first of them. */
export function showFaults(mark: () => void, form: ParentNode | null = document): void {
  // At once, since the focus can only go to a mark that is there.
  flushSync(mark);
  focusFault(form);
}
