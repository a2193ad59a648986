/** Works with the browser's local storage. Undefined if that is full or switched off, which is no reason to fail. */
export function inStorage<Result>(work: (storage: Storage) => Result): Result | undefined {
  try {
    return work(localStorage);
  } catch {
    return undefined;
  }
}
