import { focusOn } from '../fields/figureBoxes';
import { isUsable } from '../fields/goOn';
import { useEffect, useRef, useState, type KeyboardEvent } from 'react';

const FIELDS =
  'input:not([type=hidden], [type=checkbox], [type=radio], [type=button], [type=submit], [type=reset]), textarea, select';

const ownsEnterAlready = (element: HTMLElement): boolean =>
  element.isContentEditable || element.closest('[role=combobox], [role=listbox], [aria-haspopup]') !== null;

function advance(event: KeyboardEvent<HTMLElement>, submit: () => void): void {
  const { key, target, currentTarget: container, shiftKey } = event;
  if (
    key !== 'Enter' ||
    event.nativeEvent.isComposing ||
    !(target instanceof HTMLElement) ||
    !container.contains(target)
  )
    return;
  if (target.closest('button, [role=button]') || target.matches('[type=checkbox]') || ownsEnterAlready(target)) return;
  // What is written to somebody has lines, and is sent by its button.
  if (target.matches('textarea') && (shiftKey || target.ariaMultiLine === 'true')) return;

  event.preventDefault();
  const fields = [...container.querySelectorAll<HTMLElement>(FIELDS)].filter(
    (field) => !field.matches(':disabled, :read-only:not(select)') && !ownsEnterAlready(field) && isUsable(field),
  );
  const isBehind = (field: HTMLElement): boolean =>
    Boolean(target.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_FOLLOWING);
  const next = fields.find(isBehind);
  if (next) focusOn(next);
  else submit();
}

/**
 * A key-down handler for the element around a form's fields: Enter goes to the next field, and submits in the last one.
 * The handler stays the same for the life of the view and calls the latest `onSubmit`.
 */
export function useEnterToAdvance(onSubmit: () => void): (event: KeyboardEvent<HTMLElement>) => void {
  const latest = useRef(onSubmit);
  useEffect(() => {
    latest.current = onSubmit;
  });
  const [handler] = useState(
    () =>
      (event: KeyboardEvent<HTMLElement>): void =>
        advance(event, () => latest.current()),
  );
  return handler;
}
