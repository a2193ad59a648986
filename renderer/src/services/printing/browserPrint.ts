import { openHiddenFrame } from './hiddenFrame';

/** Time for the browser to take the page over before its frame goes. */
const LINGER_MS = 1000;

/** Prints a page with the browser's own dialog. What became of it, the browser doesn't tell. */
export async function printHtmlInIframe(html: string): Promise<{ printed: true }> {
  const frame = await openHiddenFrame(html, { width: '900px', height: '1200px', opacity: '0' }, true);
  try {
    frame.contentWindow?.focus();
    frame.contentWindow?.print();
  } finally {
    setTimeout(() => frame.remove(), LINGER_MS);
  }
  return { printed: true };
}

/**
 * In an ordinary browser tab the host can open no print dialog, and asks the page for it. Answers a function that ends
 * it.
 */
export function answerPrintDialogs(): () => void {
  const end = globalThis.api?.printing.onDialog((html) => {
    if (html === null) window.print();
    else void printHtmlInIframe(html);
  });
  return end ?? (() => undefined);
}
