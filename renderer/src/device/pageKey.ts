import { PAGE_KEY } from '#bridge/pageKey';
import { inStorage } from './inStorage';

/** The host answers at once. Another program may never do. */
const PROOF_MS = 5000;

let key = '';
let isHostLost = false;

/**
 * Reads the key that the host stored in this browser when it let the browser in. Empty if there is none. The tab keeps it,
 * as any other that was left open can take it out of the storage that they share.
 */
export function takePageKey(): string {
  key = sessionStorage.getItem(PAGE_KEY.storedAs) ?? localStorage.getItem(PAGE_KEY.storedAs) ?? '';
  if (key) sessionStorage.setItem(PAGE_KEY.storedAs, key);
  return key;
}

/** Reads what comes with the page itself, where no other page can read it. */
function readTold(about: string): string | undefined {
  const [loading] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const told = loading?.serverTiming.find(({ name }) => name === about);
  return told && decodeURIComponent(told.description);
}

/** What the host has loaded this page for. */
export const readLoadedFor = (): string | undefined => readTold(PAGE_KEY.loadedFor);

/** Whether somebody was in already. Read before anybody can change what the browser tells. */
export const isLoadedInUse = readTold(PAGE_KEY.inUse) !== undefined;

/** By which the host sees that this page was loaded, and isn't a script's line. */
export const readArrival = (): string => readTold(PAGE_KEY.arrival) ?? '';

/** Takes out of the page's address what the host has added to it while it was loading. */
export function tidyAddress(): void {
  const address = new URL(location.href);
  address.searchParams.delete(PAGE_KEY.loading);
  if (address.href !== location.href) history.replaceState(history.state, '', address);
}

/** The page's own calls over HTTP say from which page they come. They wait until the host knows it. */
export let namePage: (id: string) => void;
const page = new Promise<string>((named) => (namePage = named));

/** Whether the host answers, not a program that took its port. The key isn't sent: the host shows that it has it. */
export async function isHostThere(): Promise<boolean> {
  const question = crypto.randomUUID();
  const encoder = new TextEncoder();
  try {
    const answer = await fetch(`${PAGE_KEY.proofPath}?question=${question}`, { signal: AbortSignal.timeout(PROOF_MS) });
    const ofKey = { name: 'HMAC', hash: 'SHA-256' };
    const own = await crypto.subtle.importKey('raw', encoder.encode(key), ofKey, false, ['verify']);
    return await crypto.subtle.verify('HMAC', own, await answer.arrayBuffer(), encoder.encode(question));
  } catch {
    return false;
  }
}

/** While the host is lost, its paths get no calls, because a password could be in them. */
export function holdCalls(isLost: boolean): void {
  isHostLost = isLost;
}

/** `fetch` with the key that the host demands for its own paths, such as `CLOUD_PATH`. Others don't get it. */
export async function fetchWithKey(address: string, init: RequestInit = {}): Promise<Response> {
  if (!key || new URL(address, location.href).origin !== location.origin) return fetch(address, init);
  if (isHostLost) throw new Error('The connection to TAVO is lost.');
  const headers = new Headers(init.headers);
  headers.set(PAGE_KEY.header, key);
  headers.set(PAGE_KEY.page, await page);
  return fetch(address, { ...init, headers });
}

/** Clears what the screens have stored here, but for `kept` and the host's key, which the next reload needs. */
export function clearPageStorage(kept: readonly string[] = []): void {
  inStorage((storage) => {
    const spared = kept.map((name) => [name, storage.getItem(name)] as const);
    storage.clear();
    if (key) storage.setItem(PAGE_KEY.storedAs, key);
    for (const [name, value] of spared) if (value !== null) storage.setItem(name, value);
    sessionStorage.clear();
    if (key) sessionStorage.setItem(PAGE_KEY.storedAs, key);
  });
}
