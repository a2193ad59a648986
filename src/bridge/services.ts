import type { CallNeed } from '#shared/permissions/needs';

/** Where pages call the cloud service of the shop's account, which refuses pages of another origin. */
export const CLOUD_PATH = '/service/cloud';

export interface PageCall {
  method: 'GET' | 'POST' | 'PUT';
  /** A part that begins with ":" stands for any id. */
  path: string | RegExp;
  needs: CallNeed;
  /** Its answer signs somebody in. */
  signsIn?: true;
  /** It makes a new account. */
  registers?: true;
}

/** Every call that a page makes there, and who may make it. The host forwards no other: the sync is its own work. */
export const PAGE_CALLS: readonly PageCall[] = [
  { method: 'POST', path: '/api/login', needs: 'anybody', signsIn: true },
  { method: 'POST', path: '/api/google-login', needs: 'anybody', signsIn: true },
  { method: 'POST', path: '/api/signup', needs: 'anybody', signsIn: true, registers: true },
  { method: 'POST', path: '/api/validate-otp', needs: 'anybody', signsIn: true, registers: true },
  { method: 'POST', path: '/api/forgot-password', needs: 'anybody' },
  { method: 'GET', path: '/api/deploy-status/:order', needs: 'anybody' },
  { method: 'GET', path: '/api/identity', needs: 'anybody' },
  { method: 'POST', path: '/api/desktop/version', needs: 'anybody' },
  { method: 'GET', path: '/api/tickets', needs: 'signedIn' },
  { method: 'POST', path: '/api/tickets', needs: 'signedIn' },
  { method: 'GET', path: '/api/tickets/:ticket', needs: 'signedIn' },
  { method: 'POST', path: '/api/tickets/:ticket/reply', needs: 'signedIn' },
  { method: 'PUT', path: '/api/billers/:business', needs: ['grow.view', 'settings.edit'] },
  // Receipts show pictures of another cloud service, whose addresses only that one knows.
  { method: 'GET', path: /\.(?:png|jpe?g|gif|webp)$/i, needs: 'signedIn' },
];

/** `path` is the service's own, without a query. */
export const pageCallTo = (method: string, path: string): PageCall | undefined =>
  PAGE_CALLS.find((call) => call.method === method && isPathOf(call, path));

function isPathOf({ path: known }: PageCall, path: string): boolean {
  if (known instanceof RegExp) return known.test(path);
  const [names, parts] = [known.split('/'), path.split('/')];
  const isPart = (name: string, part = ''): boolean => (name.startsWith(':') ? /^[\w-]+$/.test(part) : name === part);
  return names.length === parts.length && names.every((name, at) => isPart(name, parts[at]));
}

/** Marks an answer that came from the host because the service itself gave none. */
export const UNREACHED_HEADER = 'x-service-unreached';
