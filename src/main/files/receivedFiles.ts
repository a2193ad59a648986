import { stat, statfs } from 'node:fs/promises';

/** Anybody who is signed in may store pictures and lists, and must not stop the tills by it. */
const KEPT_FOR_SALES = 500 * 1024 * 1024;

/** Refuses a file that would take the room which the books need. It may lie on another disk than they do, such as a stick. */
export async function assertRoomFor(size: number, folder: string, books: string): Promise<void> {
  const [there, here] = await Promise.all([stat(folder), stat(books)]);
  if (there.dev !== here.dev) return;
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize - size < KEPT_FOR_SALES)
    throw new Error('The disk is nearly full, and sales need the rest. Free some space, then try again.');
}
