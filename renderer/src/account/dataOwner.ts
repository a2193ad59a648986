/** Whose data this device holds, as a user name. */
export const DATA_OWNER_KEY = 'tavo.dataOwnerUsername';

/** User names are the same whatever their case and the blanks around them. */
export function normalize(username: unknown): string | null {
  return (typeof username === 'string' && username.trim().toLowerCase()) || null;
}

export function getStoredDataOwnerId(): string | null {
  try {
    return normalize(localStorage.getItem(DATA_OWNER_KEY));
  } catch {
    return null;
  }
}

export function setStoredDataOwnerId(username: unknown): void {
  const owner = normalize(username);
  try {
    if (owner) localStorage.setItem(DATA_OWNER_KEY, owner);
    else localStorage.removeItem(DATA_OWNER_KEY);
  } catch {
    return;
  }
}

/** Whether the data on this device belongs to somebody else. Who has no name is nobody else. */
export function isOthersDevice(username: unknown): boolean {
  const [incoming, owner] = [normalize(username), getStoredDataOwnerId()];
  return incoming !== null && owner !== null && incoming !== owner;
}
