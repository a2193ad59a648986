import { SerialQueue } from '#basics/serialQueue';
import { openOnce } from '#device/database/openOnce';
import { keepOpen, settled } from '#device/indexedDb';
import type { SecretVault } from './secretVault';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

const KEY = 'key';

/**
 * Protected storage for builds without a host. The secrets are in IndexedDB, encrypted with a key that the browser uses
 * for the page but shows to no script, so that they aren't in the browser's files as plain text.
 */
export function browserVault(): SecretVault {
  const database = keepOpen('tavo.vault', 'vault');

  const run = async <T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> =>
    settled(work((await database()).transaction('vault', mode).objectStore('vault')));

  const theKey = openOnce(async (): Promise<CryptoKey> => {
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
    // Two windows may do this at once. `add` fails for the second, and both use the first key.
    await run('readwrite', (store) => store.add(made, KEY)).catch(() => undefined);
    return run<CryptoKey>('readonly', (store) => store.get(KEY));
  });

  const writes = new SerialQueue();

  return {
    async load() {
      const names = (await run('readonly', (store) => store.getAllKeys())).map(String).filter((name) => name !== KEY);
      const entries = names.map(async (name): Promise<[string, string]> => {
        const { iv, data } = await run<Sealed>('readonly', (store) => store.get(name));
        return [
          name,
          new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, await theKey(), data)),
        ];
      });
      return Object.fromEntries(await Promise.all(entries));
    },
    set: (name, value) =>
      writes.run(async () => {
        if (value === null) return void (await run('readwrite', (store) => store.delete(name)));
        const iv = crypto.getRandomValues(new Uint8Array(12));
        const data = await crypto.subtle.encrypt(
          { name: 'AES-GCM', iv },
          await theKey(),
          new TextEncoder().encode(value),
        );
        await run('readwrite', (store) => store.put({ iv, data } satisfies Sealed, name));
      }),
    onChanged: () => () => undefined,
  };
}
