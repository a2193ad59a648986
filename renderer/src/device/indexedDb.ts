/** What became of a request to the browser's storage. */
export function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The browser refused its storage'));
  });
}

/** Resolves once all that a transaction changed is stored, and fails when none of it is. */
export function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The browser refused its storage'));
  });
}

/** Opens one of the browser's stores and makes what it holds on its first use. */
export function openStore(name: string, ...stores: string[]): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1);
  request.onupgradeneeded = () => stores.forEach((store) => request.result.createObjectStore(store));
  return settled(request);
}

/** Keeps one of the browser's stores open from its first use. After a failure the next use opens it anew. */
export function keepOpen(name: string, ...stores: string[]): () => Promise<IDBDatabase> {
  let opened: Promise<IDBDatabase> | undefined;
  const forget = (): void => void (opened = undefined);
  return () => {
    opened ??= openStore(name, ...stores).then((db) => {
      // The browser may drop the connection, as when the user clears the site's data.
      db.onclose = forget;
      return db;
    });
    opened.catch(forget);
    return opened;
  };
}
