interface WedgeOptions {
  /** Keys further apart than this were typed by a person. */
  maxIntervalMs?: number;
  minLength?: number;
  /** Called before the page gets the first key of what may be a scan. */
  onFirstKey?: (event: KeyboardEvent) => void;
}

/**
 * Listens for scanners that type like a keyboard and end with Enter, wherever the focus is. `onScan` gets the code and
 * that Enter, before the page does, and what was typed right before the code: a busy computer may hold up one of a scanner's
 * keys, and then that is the code's beginning. Returns a function that stops it.
 */
export function listenForKeyboardWedgeScans(
  onScan: (code: string, enter: KeyboardEvent, typedBefore: string) => void,
  { maxIntervalMs = 50, minLength = 3, onFirstKey }: WedgeOptions = {},
): () => void {
  let typed = '';
  let typedBefore = '';
  const forget = (): void => {
    typed = '';
    typedBefore = '';
  };
  let lastKeyAt = -Infinity;

  const onKeyDown = (event: KeyboardEvent): void => {
    // A browser that fills in a field by itself reports a key press without a key.
    if (!event.key) return;
    // Uses the time at which the key was pressed, because a busy page gets the keys late.
    if (event.timeStamp - lastKeyAt > maxIntervalMs && typed !== '') {
      typedBefore = typed;
      typed = '';
    }
    lastKeyAt = event.timeStamp;
    // A shortcut or a step to the next field is no part of a code, however fast it came.
    if (event.ctrlKey || event.altKey || event.metaKey || event.key === 'Tab') return forget();
    if (event.key === 'Enter') {
      const [code, before] = [typed, typedBefore];
      forget();
      if (code.length >= minLength) onScan(code, event, before);
    } else if (event.key.length === 1) {
      if (typed === '') onFirstKey?.(event);
      typed += event.key;
    }
  };

  const page = window;
  page.addEventListener('keydown', onKeyDown, { capture: true });
  return () => page.removeEventListener('keydown', onKeyDown, { capture: true });
}
