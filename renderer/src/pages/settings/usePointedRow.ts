import { createContext, useEffect, type RefObject } from 'react';
import { tokens } from '@fluentui/react-components';

/** Each is a request of its own, also for the same label. */
export interface FocusRequest {
  label: string;
}

/** For a screen with tabs of its own, which has to show the right one before the row can be found. */
export const PointedAt = createContext<FocusRequest | undefined>(undefined);

const SETTLE_MS = 120;
/** How long a category may take to load and to show its rows. */
const PATIENCE_MS = 3000;
const OUTLINED_MS = 2600;
/** An element with more text than this after the label is a whole card, not a setting. */
const MOST_EXTRA_TEXT = 160;

/** Scrolls to the setting that a search result names, and outlines it for a moment. */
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

/** The row around the shortest text that begins with the label; of equal ones the last, which is the innermost. */
function findRow(body: HTMLElement, label: string): HTMLElement | undefined {
  const named = body.querySelector<HTMLElement>(`[data-found-as="${CSS.escape(label)}"]`);
  if (named) return named;
  const wanted = label.trim().toLowerCase();
  let best: Element | undefined;
  let shortest = wanted.length + MOST_EXTRA_TEXT;
  // A picture, such as the sample invoice, may hold the same words.
  for (const element of body.querySelectorAll(':not([role=img], [role=img] *)')) {
    const text = element.textContent.trim().toLowerCase();
    if (text.length <= shortest && text.startsWith(wanted)) [best, shortest] = [element, text.length];
  }
  return best?.closest<HTMLElement>('[data-setting-row]') ?? best?.parentElement ?? undefined;
}

/** Answers how to take the outline away. */
function outline(row: HTMLElement): () => void {
  const { outline, outlineOffset, borderRadius, transition } = row.style;
  row.scrollIntoView({ behavior: 'smooth', block: 'center' });
  Object.assign(row.style, { outline: '2px solid transparent', outlineOffset: '3px', borderRadius: '6px' });
  // The colour eases in only from a state that was laid out.
  row.getBoundingClientRect();
  Object.assign(row.style, { transition: 'outline-color 0.4s ease', outline: `2px solid ${tokens.colorBrandStroke1}` });
  return () => void Object.assign(row.style, { outline, outlineOffset, borderRadius, transition });
}
