/**
 * Whether a click is the second half of a double click. Beside a dialog that the first one opened, it would close that, and in
 * a list that the first one shortened, it would be for the next row.
 */
export const isSecondClick = ({ type, detail }: { type: string; detail: number }): boolean =>
  type === 'click' && detail > 1;

/** The longest pause within a double click, as browsers count it, in milliseconds. */
const LONGEST_PAUSE = 500;

/**
 * Does the same for a double press of Enter, whose first half closes the dialog. The focus is then on the button that
 * opened it, and the second half would open it again. Call this when the dialog shows; what it answers, when it is gone,
 * with the element that gets the focus back. In a field, Enter is always meant.
 */
export function followEnter(): (goneTo: () => Element | null) => void {
  let last = -Infinity;
  const note = ({ key, timeStamp }: KeyboardEvent): void => {
    if (key === 'Enter') last = timeStamp;
  };
  addEventListener('keydown', note, true);
  return (goneTo) => {
    removeEventListener('keydown', note, true);
    const ignoreSecond = (event: KeyboardEvent): void => {
      if (event.key !== 'Enter' || event.timeStamp - last > LONGEST_PAUSE)
        return removeEventListener('keydown', ignoreSecond, true);
      // A key that is held down repeats itself.
      last = event.timeStamp;
      const place = goneTo();
      if (event.target !== place || place?.matches('input, textarea, select, [role=combobox]')) return;
      event.preventDefault();
      event.stopPropagation();
    };
    addEventListener('keydown', ignoreSecond, true);
  };
}
