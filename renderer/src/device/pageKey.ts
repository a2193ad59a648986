import { PAGE_KEY } from '#bridge/pageKey';

let key = '';

/** Reads the key that the host stored in this browser when it let the browser in. Empty if there is none. */
export function takePageKey(): string {
  try {
    key = localStorage.getItem(PAGE_KEY.storedAs) ?? '';
  } catch {
    key = '';
  }
  return key;
}

/**
 * `fetch` with the key, which the host demands for its own paths, such as those of `SERVICES`. Other addresses don't
 * get the key.
 */
export function fetchWithKey(address: string, init: RequestInit = {}): Promise<Response> {
  if (!key || new URL(address, location.href).origin !== location.origin) return fetch(address, init);
  const headers = new Headers(init.headers);
  headers.set(PAGE_KEY.header, key);
  return fetch(address, { ...init, headers });
}

/**
 * Clears what the screens have stored in this browser, except the `kept` names. The host's key stays too: without it
 * the next reload would be refused.
 */
export function clearPageStorage(kept: readonly string[] = []): void {
  try {
    const spared = kept.map((name) => [name, localStorage.getItem(name)] as const);
    localStorage.clear();
    if (key) localStorage.setItem(PAGE_KEY.storedAs, key);
    for (const [name, value] of spared) if (value !== null) localStorage.setItem(name, value);
    sessionStorage.clear();
  } catch {
    // If the browser refuses access to its storage, nothing was stored in it.
  }
}
