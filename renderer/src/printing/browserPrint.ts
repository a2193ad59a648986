/** Time for the browser to take the page over before its frame goes. */
const LINGER_MS = 1000;

/** Prints a page with the browser's own dialog. What became of it, the browser doesn't tell. */
export async function printHtmlInIframe(html: string): Promise<{ printed: true }> {
  const frame = document.createElement('iframe');
  // The page is looked at, never run.
  frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
  frame.setAttribute('aria-hidden', 'true');
  frame.tabIndex = -1;
  Object.assign(frame.style, { position: 'fixed', left: '-10000px', top: '0', width: '900px', height: '1200px', border: '0', opacity: '0' });
  frame.srcdoc = html;
  const loaded = new Promise<void>((done) => frame.addEventListener('load', () => done(), { once: true }));
  document.body.append(frame);
  await loaded;
  try {
    frame.contentWindow?.focus();
    frame.contentWindow?.print();
  } finally {
    setTimeout(() => frame.remove(), LINGER_MS);
  }
  return { printed: true };
}

/** In an ordinary browser tab the host can open no print dialog, and asks the page for it. Answers a function that ends it. */
export const answerPrintDialogs = (): (() => void) =>
  globalThis.api?.printing.onDialog((html) => (html === null ? window.print() : void printHtmlInIframe(html))) ?? (() => undefined);
