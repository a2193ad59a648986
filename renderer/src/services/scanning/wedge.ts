import { writesText } from '#shared/shortcuts/accelerator';

/** Keys that came without a pause, as the beginning of what a scanner may have typed. */
interface Part {
  /** All that was typed from here on. */
  code: string;
  /** Undoes that. */
  takeBack: () => void;
  target: EventTarget | null;
  from: number;
  to: number;
  /** With the Enter that follows at once. */
  keys: number;
}

/** Keys further apart than this were typed by a person, or a busy computer held up a scanner's. */
const PAUSE_MS = 50;
/** How many parts are remembered. Each key that a person types is one. */
export const MOST_PARTS = 8;

/** Whether no hand is so fast. A quick one rolls three fingers, and some keyboards have a key for three zeros. */
const isScanners = ({ keys, from, to }: Part): boolean => keys > 4 || (keys === 4 && to - from <= 60);

const isButton = (target: EventTarget): boolean => 'localName' in target && target.localName === 'button';

/**
 * Listens for scanners that type like a keyboard and end with Enter, wherever the focus is. A text ends with a scan if some
 * of it came faster than fingers type. As any of a scanner's keys may be held up, and a person may have typed before it,
 * `onScan` gets each end of the text that it may be, the shortest first. It gets that Enter before the page does.
 * `begin` is called before the page gets the first key of a part, and answers what undoes its keys. Returns a function that
 * stops it.
 */
export function listenForKeyboardWedgeScans(
  onScan: (scans: readonly [Part, ...Part[]], enter: KeyboardEvent) => void,
  begin: (event: KeyboardEvent) => () => void = () => () => {},
): () => void {
  let parts: Part[] = [];

  const onKeyDown = (event: KeyboardEvent): void => {
    // Uses the time at which the key was pressed, because a busy page gets the keys late.
    const { key, target, timeStamp } = event;
    // A browser that fills in a field by itself reports a key press without a key. Scanners hold Shift for capitals.
    if (!key || key === 'Shift' || key === 'CapsLock') return;
    const isText = writesText(event);
    let last = parts.at(-1);
    if (isText && (!last || timeStamp - last.to > PAUSE_MS)) {
      // What is typed on a button may lead into a box.
      const isOneText = last?.target === target || (last?.target && isButton(last.target));
      const before = isOneText ? parts.slice(1 - MOST_PARTS) : [];
      last = { code: '', takeBack: begin(event), target, from: timeStamp, to: timeStamp, keys: 0 };
      parts = [...before, last];
    }
    if (last && timeStamp - last.to <= PAUSE_MS) Object.assign(last, { to: timeStamp, keys: last.keys + 1 });
    if (isText) return parts.forEach((part) => (part.code += key));
    // Any other key ends the text, however fast it came.
    const [scan, ...longer] = parts.slice(0, parts.findIndex(isScanners) + 1).reverse();
    parts = [];
    if (key === 'Enter' && scan) onScan([scan, ...longer], event);
  };

  const page = window;
  page.addEventListener('keydown', onKeyDown, { capture: true });
  return () => page.removeEventListener('keydown', onKeyDown, { capture: true });
}
