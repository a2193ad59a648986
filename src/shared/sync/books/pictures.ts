// Items name their pictures, whose files each till keeps. They follow the records by themselves.
import { chunksOf } from '#basics/parts';
import type { ErpExecutor } from '../../db/executor';
import { isPlainObject } from '../../settings/merge';
import type { SyncRun } from '../run';

export const PICTURES_PATH = '/api/books/pictures';

const AT_ONCE = 200;

/** Sends the files that the service lacks, and fetches those that this till lacks. */
export async function sharePictures(run: SyncRun): Promise<void> {
  const named = await run.inTurn(namedPictures);
  for (const names of chunksOf(named, AT_ONCE)) {
    const answer = await run.request(`${PICTURES_PATH}/missing`, { method: 'POST', body: { names } });
    const missing = new Set(isPlainObject(answer) && Array.isArray(answer.missing) ? answer.missing : []);
    for (const name of names) {
      if (missing.has(name)) {
        const data = await run.readImage(name);
        if (data) await run.request(PICTURES_PATH, { method: 'POST', body: { name, data } });
      } else if (!(await run.hasImage(name))) {
        const found = await run.request(`${PICTURES_PATH}?${new URLSearchParams({ name }).toString()}`);
        if (isPlainObject(found) && typeof found.data === 'string') await run.keepImage(name, found.data);
      }
    }
  }
}

/** A picture from elsewhere has an address of its own. */
async function namedPictures(exec: ErpExecutor): Promise<string[]> {
  const items = await exec.query<{ image: string }>(
    "SELECT DISTINCT image FROM products WHERE image GLOB '/products/*' ORDER BY image",
  );
  return items.map(({ image }) => image);
}
