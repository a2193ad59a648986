/** The result of an IndexedDB request as a promise. */
export function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The browser refused its storage'));
  });
}

/** Resolves when a transaction is committed, and rejects when it is aborted. */
export function completed(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('The browser refused its storage'));
  });
}

/** Opens an IndexedDB database. On first use it creates the given object stores. */
export function openStore(name: string, ...stores: string[]): Promise<IDBDatabase> {
  const request = indexedDB.open(name, 1);
  request.onupgradeneeded = () => stores.forEach((store) => request.result.createObjectStore(store));
  return settled(request);
}

/** Opens an IndexedDB database on first use, and once more if that failed or the connection was closed. */
export function keepOpen(name: string, ...stores: string[]): () => Promise<IDBDatabase> {
  let opened: Promise<IDBDatabase> | undefined;
  const forget = (): void => void (opened = undefined);
  return () => {
    opened ??= openStore(name, ...stores).then((db) => {
      // The browser may close the connection, for example when the user clears the site's data.
      db.onclose = forget;
      return db;
    });
    opened.catch(forget);
    return opened;
  };
}
