import type { Deployment, OutsideAddresses } from '#shared/deployment/deployment';
import type { BuildKind } from './updates/updates';

/** The settings of whoever deploys the program. All of them are optional. */
interface Environment {
  /** The cloud service. Empty for one of the shop's own computer; none when it isn't said. */
  apiBaseUrl: string | undefined;
  apiKey: string;
  /** Another cloud, for usage events, and for the sync when the session brings no address or key of its own. */
  cloudApiBaseUrl: string;
  cloudApiKey: string;
  /** With both of these, usage events go to Google Analytics itself. */
  analytics: { measurementId: string; apiSecret: string };
  google: { clientId: string; clientSecret: string; webClientId: string };
  updates: { feed: string; publicKey: string; buildKind: BuildKind };
  outside: OutsideAddresses;
  isDevelopment: boolean;
}

/** In the place of an address: a till that knows another service goes back to one of its own. */
const OWN_SERVICE = 'own';

const SECRETS = ['API_KEY', 'CLOUD_API_KEY', 'GA_API_SECRET', 'GOOGLE_CLIENT_SECRET'];

/** Every program that this one starts gets its environment, so what is secret in there is taken out. */
export function takeEnvironment(): Environment {
  const environment = readEnvironment();
  for (const name of SECRETS) delete process.env[name];
  return environment;
}

export function readEnvironment(env: Record<string, string | undefined> = process.env): Environment {
  const read = (name: string): string => (env[name] ?? '').trim();
  const page = (name: string): string => {
    const given = read(name);
    if (given !== '' && !isSafeAddress(given))
      throw new Error(`${name} must be a web address that begins with https://.`);
    return given;
  };
  const address = (name: string): string => page(name).replace(/\/+$/, '');
  const kind = read('TAVO_BUILD');
  return {
    apiBaseUrl: read('API_BASE_URL') === OWN_SERVICE ? '' : address('API_BASE_URL') || undefined,
    apiKey: read('API_KEY'),
    cloudApiBaseUrl: address('CLOUD_API_BASE_URL'),
    cloudApiKey: read('CLOUD_API_KEY'),
    analytics: { measurementId: read('GA_MEASUREMENT_ID'), apiSecret: read('GA_API_SECRET') },
    google: {
      clientId: read('GOOGLE_CLIENT_ID'),
      clientSecret: read('GOOGLE_CLIENT_SECRET'),
      webClientId: read('GOOGLE_WEB_CLIENT_ID'),
    },
    updates: {
      feed: address('UPDATE_FEED_URL'),
      publicKey: read('UPDATE_PUBLIC_KEY'),
      buildKind: kind === 'installed' || kind === 'store' ? kind : 'development',
    },
    outside: {
      contactNumber: read('TAVO_CONTACT_NUMBER'),
      storePreviewUrl: page('STORE_PREVIEW_URL'),
      whatsAppBotPreviewUrl: page('WHATSAPP_BOT_PREVIEW_URL'),
      googleBusinessUrl: page('GOOGLE_BUSINESS_URL'),
    },
    isDevelopment: read('TAVO_DEV') !== '',
  };
}

/** Passwords and tokens go to these addresses, so only an address on this computer may do without encryption. */
function isSafeAddress(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, hostname } = new URL(text);
  return protocol === 'https:' || (protocol === 'http:' && /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname));
}

/** What any page may know of it. */
export const deploymentOf = ({ apiBaseUrl: named, google, outside }: Environment, apiBaseUrl: string): Deployment => ({
  apiBaseUrl,
  googleWebClientId: google.webClientId,
  hasOwnAccounts: !named,
  outside,
});

/** Where usage events go. */
export function collectorOf(
  { analytics: { measurementId, apiSecret }, cloudApiBaseUrl }: Environment,
  apiBaseUrl: string,
): string {
  if (!measurementId || !apiSecret) return `${cloudApiBaseUrl || apiBaseUrl}/api/analytics/collect`;
  const query = new URLSearchParams({ measurement_id: measurementId, api_secret: apiSecret });
  return `https://www.google-analytics.com/mp/collect?${String(query)}`;
}
