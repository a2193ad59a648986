/** The calls at TAVO's own service that need a till's key, and no person's token. */
export const isTillsCall = (path: string): boolean => path.startsWith('/api/books/');

/** Tells a till whether anybody works in the shop by now. */
export const STAFFED_PATH = '/api/books/staffed';

/** Gives a till its key. Only the shop's owner may ask for one. */
export const TILL_KEY_PATH = '/api/till-key';
/** Ends a person's token. */
export const LOGOUT_PATH = '/api/logout';

/** What a computer without a key reads. */
export const OWNER_FIRST =
  "This computer can't share the shop's books until its owner has signed in here once. What is entered meanwhile waits on it.";
