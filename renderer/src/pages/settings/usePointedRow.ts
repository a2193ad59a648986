import { createContext, useEffect, type RefObject } from 'react';
import { tokens } from '@fluentui/react-components';
import { focusOn } from '#kit';

/** A search result that was picked. Picking the same one again makes a new object, and so marks the row again. */
export interface FocusRequest {
  label: string;
}

/** The current request. A screen with tabs reads it to open the tab that has the row. */
export const PointedAt = createContext<FocusRequest | undefined>(undefined);

const SETTLE_MS = 120;
/** How long to look for the row while the category loads. */
const PATIENCE_MS = 3000;
const OUTLINED_MS = 2600;
/** An element with more text than this after the label is a whole card rather than one setting. */
const MOST_EXTRA_TEXT = 160;

/** Scrolls to the setting that was picked in the search, and outlines it for a moment. */
export function usePointedRow(body: RefObject<HTMLElement | null>, request: FocusRequest | undefined): void {
  useEffect(() => {
    if (!request?.label.trim()) return;
    let restore: (() => void) | undefined;
    const look = (waited: number): void => {
      const row = body.current && findRow(body.current, request.label);
      if (row) {
        restore = outline(row);
        timer = setTimeout(restore, OUTLINED_MS);
      } else if (waited < PATIENCE_MS) timer = setTimeout(() => look(waited + SETTLE_MS), SETTLE_MS);
    };
    let timer = setTimeout(() => look(SETTLE_MS), SETTLE_MS);
    return () => {
      clearTimeout(timer);
      restore?.();
    };
  }, [body, request]);
}

/** The row around the shortest text that begins with the label. Of equal texts, the innermost element counts. */
function findRow(body: HTMLElement, label: string): HTMLElement | undefined {
  const wanted = label.trim().toLowerCase();
  let best: Element | undefined;
  let shortest = wanted.length + MOST_EXTRA_TEXT;
  // Leaves out pictures such as the sample invoice, which may contain the same words.
  for (const element of body.querySelectorAll(':not([role=img], [role=img] *)')) {
    const text = element.textContent.trim().toLowerCase();
    if (text.length <= shortest && text.startsWith(wanted)) [best, shortest] = [element, text.length];
  }
  return best?.closest<HTMLElement>('[data-setting-row]') ?? best?.parentElement ?? undefined;
}

/** Outlines the row and returns a function that removes the outline. */
function outline(row: HTMLElement): () => void {
  const { outline, outlineOffset, borderRadius, transition } = row.style;
  row.scrollIntoView({ behavior: 'smooth', block: 'center' });
  // The keyboard goes on there, unless somebody has begun elsewhere meanwhile.
  if (document.activeElement?.matches('body, main'))
    focusOn(row.querySelector<HTMLElement>('input, textarea, button'), { preventScroll: true });
  Object.assign(row.style, {
    outline: '2px solid transparent',
    outlineOffset: '3px',
    borderRadius: tokens.borderRadiusXLarge,
  });
  // Makes the browser apply the transparent outline first. Without that, the transition to the colour wouldn't run.
  row.getBoundingClientRect();
  Object.assign(row.style, { transition: 'outline-color 0.4s ease', outline: `2px solid ${tokens.colorBrandStroke1}` });
  return () => void Object.assign(row.style, { outline, outlineOffset, borderRadius, transition });
}
