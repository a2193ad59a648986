import { PARTIES, getItemsByCode } from '#data/books';
import { focusOn } from '#kit/fields/figureBoxes';
import { holdMarked } from '#kit/fields/openList';
import { notify } from '#kit/toasts/notify';
import { partyNumbers } from '#shared/rules/partyNumbers';
import { isProductNumber } from '#shared/rules/productNumbers';
import { listenForKeyboardWedgeScans } from './wedge';

/** A bill or a form that takes scanned codes, wherever the cursor is. */
export interface ScanTaker {
  /** Gets a scanned code. It answers `false` to leave it to whatever lies beneath, as a form does over a bill. */
  take: (code: string) => boolean | void;
  /**
   * Called before the first key of a possible scan. The returned function undoes what those keys changed besides the
   * text of the field that has the focus, which is put back anyway.
   */
  takeBack?: () => (() => void) | undefined;
  /** A bill is there for scanning: fast keys outside of a field are a scan, and so is an item's code in any field. */
  isBill?: boolean;
}

/** Marks a field that handles scans itself. The takers leave it alone. */
export const TAKES_SCANS = { 'data-takes-scans': '' };

/** Marks a field for a name. A code that is scanned into it is no part of that. */
export const TAKES_NAME = { 'data-takes-name': '' };

/** The newest comes last. It lies over the others, so it is asked first. */
let takers: readonly ScanTaker[] = [];
let endListening = (): void => {};

/** Hands what a scanner reads to a taker instead of the page, until the answer is called. */
export function takeScans(taker: ScanTaker): () => void {
  if (takers.length === 0) endListening = listen();
  takers = taker === FORMS ? [taker, ...takers] : [...takers, taker];
  return () => {
    takers = takers.filter((one) => one !== taker);
    if (takers.length === 0) endListening();
  };
}

/**
 * Keeps scans out of the forms that have no use for them: no barcode becomes a price, and no scanner's Enter saves a form.
 */
export const keepScansOutOfForms = (): (() => void) => takeScans(FORMS);

/** Takes what nobody else does. */
const FORMS: ScanTaker = {
  take: (code) =>
    notify({
      title: `Barcode ${code} was not used`,
      body: 'Scan it at the till, or into a box for barcodes.',
      intent: 'warning',
    }),
};

function listen(): () => void {
  return listenForKeyboardWedgeScans(
    (scans, enter) => {
      const { target } = enter;
      if (target instanceof Element && target.closest('[data-takes-scans]')) return;
      const scan =
        scans.find(({ code }) => isKnown(code)) ?? scans.find(({ code }) => isProductNumber(code)) ?? scans[0];
      const { code, takeBack } = scan;
      const asked = takers.filter(({ isBill }) => (isBill ? isScanIntoBill : isScanIntoForm)(code, target)).reverse();
      if (asked.length === 0) return;
      enter.preventDefault();
      enter.stopImmediatePropagation();
      takeBack();
      asked.find(({ take }) => take(code) !== false);
    },
    // A scanner types like a person, only faster, so its keys land in the field that has the focus.
    ({ target }) => {
      const undoes = [rememberField(target), ...takers.map(({ takeBack }) => takeBack?.()), holdMarked()];
      return () => undoes.forEach((undo) => undo?.());
    },
  );
}

type Field = HTMLInputElement | HTMLTextAreaElement;
/** Whether something takes text, which a tick box doesn't. */
export const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && target.type !== 'checkbox' && target.type !== 'radio');

/** A field for any text may be meant to hold a code, unless that is one of an item or a product. */
const isScanIntoBill = (code: string, target: EventTarget | null): boolean =>
  !isField(target) || isForNoCode(target) || isKnown(code) || (isProductNumber(code) && !isOfParty(code));

/** A scan may stay in a box that searches: those of the pages, and the pickers in a form. */
const isScanIntoForm = (code: string, target: EventTarget | null): boolean =>
  isForNoCode(target) || (isProductNumber(code) && isInForm(target));

const isKnown = (code: string): boolean => getItemsByCode(code).length > 0;

/** Whether it finds a party. Customers' cards have numbers like those of products. */
const isOfParty = (code: string): boolean =>
  PARTIES.some((party) => `${party.name}\n${partyNumbers(party)}`.includes(code));

const isInForm = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('[role=dialog]') !== null && !target.matches('input[role=combobox]');

/** Whether it is a box for a name or a figure. No code is one, however short. */
const isForNoCode = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  target.matches('[data-takes-name], [type=number], [inputmode=decimal], [inputmode=numeric]');

/** Remembers the text of a field. The returned function puts it back and reports it to the page like typing. */
function rememberField(target: EventTarget | null): () => void {
  if (!isField(target)) return () => {};
  const { value } = target;
  return () => {
    if (target.value === value) return;
    // React takes no notice of a value that is set on the element itself.
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(target), 'value')?.set?.call(target, value);
    target.dispatchEvent(new Event('input', { bubbles: true }));
    if (document.activeElement !== target) return;
    // What is typed next replaces a figure, as before the scan, and a name that was sought until the code was at hand.
    if (target.role === 'combobox') target.select();
    else focusOn(target);
  };
}
