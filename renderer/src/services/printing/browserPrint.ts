import { openHiddenFrame } from './hiddenFrame';

/** How long the frame stays after the call, so that the browser can read the page. */
const LINGER_MS = 1000;
/** How long to wait for an animation frame. A page that is out of sight never gets one. */
const FRAME_TIMEOUT_MS = 1000;

/** Prints a page with the browser's own dialog. The browser doesn't tell whether it was printed. */
export async function printHtmlInIframe(html: string): Promise<{ printed: true }> {
  const frame = await openHiddenFrame(html, { width: '900px', height: '1200px', opacity: '0' }, true);
  await endAnimations();
  // A saved PDF is named after the tab.
  const { title } = document;
  document.title = frame.contentDocument?.title || title;
  try {
    // The frame never gets the focus: it would take the keyboard along when it goes.
    frame.contentWindow?.print();
  } finally {
    document.title = title;
    setTimeout(() => frame.remove(), LINGER_MS);
  }
  return { printed: true };
}

/**
 * Finishes all animations before printing. A page stands still while it prints, and the browser never reports an
 * animation that ends meanwhile. A dialog that was fading out would wait for that report for ever, invisible and in the
 * way of every click. CSS animations are left alone: they time the toasts.
 */
function endAnimations(): Promise<unknown> {
  for (const animation of document.getAnimations()) {
    const isEndless = animation.effect?.getComputedTiming().endTime === Infinity;
    if (!isEndless && !(animation instanceof CSSAnimation)) animation.finish();
  }
  return new Promise((done) => {
    requestAnimationFrame(done);
    setTimeout(done, FRAME_TIMEOUT_MS);
  });
}

/** In a browser tab the host can't open a print dialog, so it asks the page to. Returns what ends that. */
export function answerPrintDialogs(): () => void {
  const end = globalThis.api?.printing.onDialog((html) => {
    if (html === null) void endAnimations().then(() => window.print());
    else void printHtmlInIframe(html);
  });
  return end ?? (() => undefined);
}
