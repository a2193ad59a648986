// The few pages that the web server makes itself, before the screens.
import { createHash } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import { PAGE_KEY } from '#bridge/pageKey';

/** Gives a browser the key and leads it on to `path`. No address holds the key, so neither does the history. */
export function showEntrance(response: ServerResponse, key: string, path: string, theme: string): void {
  // Where the browser stores nothing, the next page says so.
  const entry = `${quoted(PAGE_KEY.storedAs)}, ${quoted(key)}`;
  // For this tab, and for those that are opened later.
  const store = `sessionStorage.setItem(${entry}); localStorage.setItem(${entry})`;
  // A full storage would keep out every window.
  const script = `try { ${store} } catch { localStorage.clear(); sessionStorage.clear(); ${store} } finally { location.replace(${quoted(path)}) }`;
  const hash = createHash('sha256').update(script).digest('base64');
  response.setHeader('content-security-policy', `default-src 'none'; script-src 'sha256-${hash}'`);
  show(response, 200, `${headFor(theme)}<script>${script}</script>`);
}

export function showEmpty(response: ServerResponse, theme: string): void {
  show(response, 200, headFor(theme));
}

const NEW_ADDRESS = 'For a new one, start TAVO once more and look in the terminal that it runs in.';
/** Not an address: it's shown in place of the screens. */
export const ELSEWHERE = 'elsewhere';
const REFUSALS = {
  [ELSEWHERE]:
    'Somebody is signed in to TAVO in another browser. Sign out there first, or start TAVO once more and open the address ' +
    'that the terminal shows then.',
  [PAGE_KEY.outsidePath]: `This browser hasn't been let in. An address works once, and only for a short while. ${NEW_ADDRESS}`,
  [PAGE_KEY.hidingPath]:
    "This browser's protection against tracking hides how a page was loaded, so TAVO can't tell for whom it opens. " +
    `Switch it off for this page and load it again, or use Chrome, Edge or Chromium: an address works once. ${NEW_ADDRESS}`,
};

/** Tells why a browser isn't let in, and what to do. */
export function showRefusal(response: ServerResponse, path: keyof typeof REFUSALS, theme: string): void {
  show(response, 403, sentence(REFUSALS[path], theme));
}

/** Waits for a click in a tab that has loaded itself while another one is in use. */
export function showGoOn(response: ServerResponse, url: string, theme: string): void {
  const address = url.replace(/[&"<]/g, (letter) => `&#${letter.charCodeAt(0)};`);
  show(
    response,
    200,
    sentence(`This tab waits until it is used. <a href="${address}" autofocus>Go on here</a>`, theme),
  );
}

const sentence = (html: string, theme: string): string =>
  `${headFor(theme)}<p style="font: 16px system-ui; margin: 20vh auto; max-width: 30em">${html}</p>`;

/** The theme comes from the settings, which a page or a file may have filled with any text. */
const COLOUR_SCHEMES = new Map([
  ['dark', 'dark'],
  ['system', 'light dark'],
]);

const headFor = (theme: string): string =>
  `<!doctype html><meta name="color-scheme" content="${COLOUR_SCHEMES.get(theme) ?? 'light'}"><title>TAVO</title>`;

/** Quotes a text for a script. It can't end the script's element. */
const quoted = (text: string): string => JSON.stringify(text).replaceAll('<', '\\u003c');

function show(response: ServerResponse, status: number, html: string): void {
  response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' }).end(html);
}
