import type { CallNeed } from '#shared/permissions/needs';

/**
 * Services that pages call over HTTP, but that refuse pages of another origin. So the host forwards these calls from
 * its own address.
 */
export const SERVICES = {
  /** The cloud service of the shop's account. */
  cloud: '/service/cloud',
  /** The tax authorities' programs on the shop's own computer. */
  fiscal: '/service/fiscal',
  salesTax: '/service/sales-tax',
} as const;

export type ServiceName = keyof typeof SERVICES;

export interface PageCall {
  service: ServiceName;
  method: 'GET' | 'POST' | 'PUT';
  /** A part that begins with ":" stands for any id. */
  path: string | RegExp;
  needs: CallNeed;
  /** Its answer signs somebody in. */
  signsIn?: true;
}

export const REPORT_SALES = ['sale.add', 'sale.edit', 'utilities.edit'] as const;

/** Every call that a page makes there, and who may make it. The host forwards no other: the sync is its own work. */
export const PAGE_CALLS: readonly PageCall[] = [
  { service: 'cloud', method: 'POST', path: '/api/login', needs: 'anybody', signsIn: true },
  { service: 'cloud', method: 'POST', path: '/api/google-login', needs: 'anybody', signsIn: true },
  { service: 'cloud', method: 'POST', path: '/api/signup', needs: 'anybody', signsIn: true },
  { service: 'cloud', method: 'POST', path: '/api/validate-otp', needs: 'anybody', signsIn: true },
  { service: 'cloud', method: 'POST', path: '/api/forgot-password', needs: 'anybody' },
  { service: 'cloud', method: 'GET', path: '/api/deploy-status/:order', needs: 'anybody' },
  { service: 'cloud', method: 'GET', path: '/api/identity', needs: 'anybody' },
  { service: 'cloud', method: 'POST', path: '/api/desktop/version', needs: 'anybody' },
  { service: 'cloud', method: 'GET', path: '/api/tickets', needs: 'signedIn' },
  { service: 'cloud', method: 'POST', path: '/api/tickets', needs: 'signedIn' },
  { service: 'cloud', method: 'GET', path: '/api/tickets/:ticket', needs: 'signedIn' },
  { service: 'cloud', method: 'POST', path: '/api/tickets/:ticket/reply', needs: 'signedIn' },
  { service: 'cloud', method: 'PUT', path: '/api/billers/:business', needs: ['grow.view', 'settings.edit'] },
  // Receipts show pictures of another cloud service, whose addresses only that one knows.
  { service: 'cloud', method: 'GET', path: /\.(?:png|jpe?g|gif|webp)$/i, needs: 'signedIn' },
  { service: 'fiscal', method: 'POST', path: '/api/IMSFiscal/GetInvoiceNumberByModel', needs: REPORT_SALES },
  { service: 'salesTax', method: 'POST', path: '/pos/SalesInvoiceServices', needs: REPORT_SALES },
];

/** `path` is the service's own, without a query. */
export const pageCallTo = (service: ServiceName, method: string, path: string): PageCall | undefined =>
  PAGE_CALLS.find((call) => call.service === service && call.method === method && isPathOf(call, path));

function isPathOf({ path: known }: PageCall, path: string): boolean {
  if (known instanceof RegExp) return known.test(path);
  const [names, parts] = [known.split('/'), path.split('/')];
  const isPart = (name: string, part = ''): boolean => (name.startsWith(':') ? /^[\w-]+$/.test(part) : name === part);
  return names.length === parts.length && names.every((name, at) => isPart(name, parts[at]));
}

/**
 * Marks an answer that came from the host because the service itself gave none: "refused" if the service has nothing of
 * the call, "broken off" if it may have taken it.
 */
export const UNREACHED_HEADER = 'x-service-unreached';
