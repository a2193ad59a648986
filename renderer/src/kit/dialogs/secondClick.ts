/**
 * Whether a dialog is asked to close by the second half of the double click that opened it. That half lands beside the
 * dialog, where a click usually closes it.
 */
export const isSecondClick = ({ type, detail }: { type: string; detail: number }): boolean =>
  type === 'click' && detail > 1;
