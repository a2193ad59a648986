import { openHiddenFrame } from './hiddenFrame';

/** Time for the browser to take the page over before its frame goes. */
const LINGER_MS = 1000;
/** A page that is out of sight draws no frame. */
const FRAME_PATIENCE_MS = 1000;

/** Prints a page with the browser's own dialog. What became of it, the browser doesn't tell. */
export async function printHtmlInIframe(html: string): Promise<{ printed: true }> {
  const frame = await openHiddenFrame(html, { width: '900px', height: '1200px', opacity: '0' }, true);
  await endAnimations();
  try {
    // The frame never gets the focus: it would take the keyboard along when it goes.
    frame.contentWindow?.print();
  } finally {
    setTimeout(() => frame.remove(), LINGER_MS);
  }
  return { printed: true };
}

/**
 * The page stands still while it prints, and the browser drops the end of an animation that falls into that time. A
 * dialog that was fading out would wait for it for ever, unseen and in the way of every click. CSS animations are left
 * alone: they time the toasts.
 */
function endAnimations(): Promise<unknown> {
  for (const animation of document.getAnimations()) {
    const isEndless = animation.effect?.getComputedTiming().endTime === Infinity;
    if (!isEndless && !(animation instanceof CSSAnimation)) animation.finish();
  }
  return new Promise((done) => {
    requestAnimationFrame(done);
    setTimeout(done, FRAME_PATIENCE_MS);
  });
}

/**
 * In an ordinary browser tab the host can open no print dialog, and asks the page for it. Answers a function that ends
 * it.
 */
export function answerPrintDialogs(): () => void {
  const end = globalThis.api?.printing.onDialog((html) => {
    if (html === null) void endAnimations().then(() => window.print());
    else void printHtmlInIframe(html);
  });
  return end ?? (() => undefined);
}
