import { PAGE_KEY } from '#bridge/pageKey';

let key = '';

/** Takes up the key that the host left in this browser when it let it in. Empty when it left none. */
export function takePageKey(): string {
  try {
    key = localStorage.getItem(PAGE_KEY.storedAs) ?? '';
  } catch {
    key = '';
  }
  return key;
}

/**
 * `fetch` for the host's own paths, such as those of `SERVICES`, which answer only a call with the key. Any other
 * address is called without it.
 */
export function fetchWithKey(address: string, init: RequestInit = {}): Promise<Response> {
  if (!key || new URL(address, location.href).origin !== location.origin) return fetch(address, init);
  const headers = new Headers(init.headers);
  headers.set(PAGE_KEY.header, key);
  return fetch(address, { ...init, headers });
}

/**
 * Forgets all that this browser stores for the screens but what lies under the `kept` names. The key stays, or the next
 * reload would end outside.
 */
export function clearPageStorage(kept: readonly string[] = []): void {
  try {
    const spared = kept.map((name) => [name, localStorage.getItem(name)] as const);
    localStorage.clear();
    if (key) localStorage.setItem(PAGE_KEY.storedAs, key);
    for (const [name, value] of spared) if (value !== null) localStorage.setItem(name, value);
    sessionStorage.clear();
  } catch {
    // A browser that refuses its storage has kept nothing in it.
  }
}
