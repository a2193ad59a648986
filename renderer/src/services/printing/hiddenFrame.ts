/** Lays a page out in an invisible frame, without running its scripts. The caller removes the frame. */
export async function openHiddenFrame(
  html: string,
  style: Partial<CSSStyleDeclaration>,
  mayPrint = false,
): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', mayPrint ? 'allow-same-origin allow-modals' : 'allow-same-origin');
  frame.setAttribute('aria-hidden', 'true');
  frame.tabIndex = -1;
  Object.assign(frame.style, { position: 'fixed', left: '-10000px', top: '0', border: '0' }, style);
  frame.srcdoc = html;
  const loaded = new Promise((done) => frame.addEventListener('load', done, { once: true }));
  document.body.append(frame);
  await loaded;
  return frame;
}
