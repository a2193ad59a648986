import { onHostRestarted } from '#device/connection';

let openSales = 0;
const waiting = new Set<() => void>();
let following: (() => void) | undefined;

/**
 * Counts the carts and forms of this window that hold unsaved rows. While there are any in some window, no update is
 * installed, and that window asks before it is closed or reloaded. Each caller says false once for every true.
 */
export function setActiveSaleInProgress(active: boolean): void {
  const before = openSales;
  openSales = Math.max(0, openSales + (active ? 1 : -1));
  if (openSales > 0 !== before > 0) {
    report();
    askBeforeLeaving(openSales > 0);
  }
  // A host that was restarted doesn't know of the sale that is open here.
  following ??= onHostRestarted(() => openSales > 0 && report());
  if (openSales === 0) runWaiting();
}

/** For one cart or form, which may say the same as often as it likes. */
export function activeSaleReporter(): (active: boolean) => void {
  let reported = false;
  return (active) => {
    if (active !== reported) setActiveSaleInProgress(active);
    reported = active;
  };
}

/** In this window. */
export const isSaleOpen = (): boolean => openSales > 0;

/** Runs at once, or as soon as no sale is open in this window. */
export function whenNoSaleIsOpen(work: () => void): void {
  waiting.add(work);
  if (openSales === 0) runWaiting();
}

/**
 * Makes the browser ask before the window is closed or reloaded. Nothing else can stop the title bar's close button or
 * a reload from the context menu. The question doesn't show when the host quits.
 */
function askBeforeLeaving(isWanted: boolean): void {
  if (isWanted) globalThis.addEventListener?.('beforeunload', ask);
  else globalThis.removeEventListener?.('beforeunload', ask);
}

const ask = (event: Event): void => event.preventDefault();

function runWaiting(): void {
  const works = [...waiting];
  waiting.clear();
  for (const work of works) work();
}

const report = (): void => globalThis.api?.autoUpdate.reportActiveSale(openSales > 0);
