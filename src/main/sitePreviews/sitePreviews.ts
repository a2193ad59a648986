// A frame that a site refuses looks to the page like one that loaded, so the host asks the site beforehand.
import type { BridgeServer } from '#bridge/server';

const TIMEOUT_MS = 15_000;
const MOST_REDIRECTS = 5;

interface SitePreviews {
  /** The addresses in the deployment's settings. The host fetches no others for a page. */
  urls: string[];
  /** The address that the screens are served from, which would show the frame. */
  origin: string;
}

export function registerSitePreviewsIpc(bridge: BridgeServer, previews: SitePreviews): void {
  bridge.register('sitePreviews', { canShow: (_caller, url, userAgent) => canShow(previews, url, userAgent) });
}

/** Whether the site answers, and lets the screens show it in a frame. */
export async function canShow({ urls, origin }: SitePreviews, url: string, userAgent: string): Promise<boolean> {
  if (!urls.includes(url)) throw new Error('That address is not one of the previews.');
  const headers = await headersOf(new URL(url), userAgent).catch(() => undefined);
  return headers !== undefined && allowsFrame(headers, new URL(origin));
}

/** Undefined when the address redirects to another site: the screens' content policy lets no frame go there. */
async function headersOf(start: URL, userAgent: string): Promise<Headers | undefined> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  let url = start;
  for (let redirects = 0; redirects <= MOST_REDIRECTS && url.origin === start.origin; redirects++) {
    const { status, headers, body } = await fetch(url, {
      headers: { accept: 'text/html,*/*', 'user-agent': userAgent },
      redirect: 'manual',
      signal,
    });
    await body?.cancel();
    const next = status >= 300 && status < 400 ? headers.get('location') : null;
    if (next === null) return headers;
    url = new URL(next, url);
  }
  return undefined;
}

/** As browsers do: each policy with `frame-ancestors` must allow us, and X-Frame-Options counts only without one. */
function allowsFrame(headers: Headers, screens: URL): boolean {
  const listed = (name: string): string[] => (headers.get(name) ?? '').toLowerCase().split(',');
  const rules = listed('content-security-policy').flatMap((policy) => {
    const directives = policy.split(';').map((directive) => directive.trim().split(/\s+/));
    return directives.filter(([name]) => name === 'frame-ancestors').slice(0, 1);
  });
  if (rules.length === 0) return !listed('x-frame-options').some((value) => /^(deny|sameorigin)$/.test(value.trim()));

  const { protocol, hostname, port } = screens;
  const hosts = [hostname, '*'].flatMap((host) => [`${host}:${port}`, `${host}:*`]);
  const ours = ['*', protocol, ...hosts, ...hosts.map((host) => `${protocol}//${host}`)];
  return rules.every((sources) => sources.some((source) => ours.includes(source.replace(/\/$/, ''))));
}
