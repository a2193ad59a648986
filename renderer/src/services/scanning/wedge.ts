interface WedgeOptions {
  /** Keys further apart than this were typed by a person. */
  maxIntervalMs?: number;
  minLength?: number;
  /**
   * Keeps scans from changing the page: the focused field gets its text back and never sees the Enter. The function is
   * called before the first key of a possible scan, and returns one that undoes whatever else those keys changed.
   */
  takeBack?: () => () => void;
  /**
   * Whether a text is a code that the shop knows. With `takeBack`, a text that comes fast into a field counts as a scan
   * only if it is known, or if nobody would type it there. Other fast text, such as pasted or dictated text, stays in
   * the field.
   */
  isKnown?: (text: string) => boolean;
}

/** Marks a field that handles scans itself. With `takeBack`, the listener ignores scans into it. */
export const TAKES_SCANS = { 'data-takes-scans': '' };

/**
 * Listens for scanners that type like a keyboard and end with Enter, wherever the focus is. Returns a function that
 * stops it.
 */
export function listenForKeyboardWedgeScans(
  onScan: (code: string) => void,
  { maxIntervalMs = 50, minLength = 3, takeBack, isKnown = () => false }: WedgeOptions = {},
): () => void {
  let typed = '';
  let lastKeyAt = -Infinity;
  let undo = (): void => {};

  const onKeyDown = (event: KeyboardEvent): void => {
    // A browser that fills in a field by itself reports a key press without a key.
    if (!event.key || (takeBack && takesScans(event.target))) return;
    // Uses the time at which the key was pressed, because a busy page gets the keys late.
    if (event.timeStamp - lastKeyAt > maxIntervalMs) typed = '';
    lastKeyAt = event.timeStamp;
    // A shortcut or a step to the next field is no part of a code, however fast it came.
    if (event.ctrlKey || event.altKey || event.metaKey || event.key === 'Tab') {
      typed = '';
      return;
    }
    if (event.key === 'Enter') {
      const code = typed;
      typed = '';
      if (code.length < minLength) return;
      if (takeBack) {
        if (isField(event.target) && !isKnown(code) && !isOutOfPlace(code, event.target)) return;
        event.preventDefault();
        event.stopImmediatePropagation();
        undo();
      }
      onScan(code);
    } else if (event.key.length === 1) {
      if (typed === '' && takeBack) {
        const restoreField = rememberField(event.target);
        const restoreRest = takeBack();
        undo = () => {
          restoreField();
          restoreRest();
        };
      }
      typed += event.key;
    }
  };

  window.addEventListener('keydown', onKeyDown, { capture: true });
  return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
}

const takesScans = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[data-takes-scans]') !== null;

type Field = HTMLInputElement | HTMLTextAreaElement;
/** Whether something takes text, which a tick box doesn't. */
const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && target.type !== 'checkbox' && target.type !== 'radio');

/** Whether a text is a product's number, or came into a number box and is no amount that fingers could type so fast. */
const isOutOfPlace = (code: string, { type, inputMode }: Field): boolean =>
  isProductNumber(code) ||
  ((type === 'number' || inputMode === 'decimal' || inputMode === 'numeric') && !/^[\d.,]{1,5}$/.test(code));

/** Whether a text is an EAN or UPC, whose last digit follows from the others. */
export function isProductNumber(code: string): boolean {
  if (!/^(\d{8}|\d{12,14})$/.test(code)) return false;
  const sum = [...code].reverse().reduce((total, digit, place) => total + Number(digit) * (place % 2 === 0 ? 1 : 3), 0);
  return sum % 10 === 0;
}

/** Remembers the text of a field. The returned function puts it back and reports it to the page like typing. */
function rememberField(target: EventTarget | null): () => void {
  if (!isField(target)) return () => {};
  const { value } = target;
  return () => {
    if (target.value === value) return;
    // React takes no notice of a value that is set on the element itself.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(target), 'value')?.set?.call(target, value);
    target.dispatchEvent(new Event('input', { bubbles: true }));
  };
}
