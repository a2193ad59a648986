import type { Deployment, OutsideAddresses } from '#shared/deployment/deployment';
import type { BuildKind } from './updates/updates';

/** What whoever deploys the program sets. Everything may be left out. */
interface Environment {
  /** Empty when no cloud is named: then the shop's own computer answers. */
  apiBaseUrl: string;
  apiKey: string;
  /** The cloud that usage events go to, where it is another one, and a sync whose session names no address or key. */
  cloudApiBaseUrl: string;
  cloudApiKey: string;
  /** With both of these, usage events go to Google Analytics itself. */
  analytics: { measurementId: string; apiSecret: string };
  google: { clientId: string; clientSecret: string; webClientId: string };
  updates: { feed: string; publicKey: string; buildKind: BuildKind };
  outside: OutsideAddresses;
  isDevelopment: boolean;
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
    apiBaseUrl: address('API_BASE_URL'),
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

/** Passwords and tokens go there, so without encryption they may not leave this computer. */
function isSafeAddress(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const { protocol, hostname } = new URL(text);
  return protocol === 'https:' || (protocol === 'http:' && /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname));
}

export const deploymentOf = (
  { apiBaseUrl: named, apiKey, google, outside }: Environment,
  apiBaseUrl: string,
): Deployment => ({
  apiBaseUrl,
  apiKey,
  googleWebClientId: google.webClientId,
  hasOwnAccounts: named === '',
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
