// The pictures of items, which tills bring by themselves: a record only names its picture.
import { str } from '#shared/records/values';
import { PICTURES_PATH } from '#shared/sync/books/pictures';
import { Refusal, listIn, type Endpoint } from '../endpoint';

/**
 * The key of shop and name holds one picture per name in each shop, so two shops can use the same
 * name.
 */
export const PICTURES_SCHEMA = `
  CREATE TABLE IF NOT EXISTS item_pictures (
    shop INTEGER NOT NULL REFERENCES accounts(id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    data TEXT NOT NULL,
    PRIMARY KEY (shop, name)
  );
`;

/** None of these can hold a script. */
const PICTURE = /^data:image\/(?:png|jpeg|gif|webp);base64,/;

export const PICTURE_ENDPOINTS: Endpoint[] = [
  {
    method: 'POST',
    path: `${PICTURES_PATH}/missing`,
    needs: 'till',
    // Answers with the sent names that have no row in this shop, so a till can tell which pictures
    // are still to be brought.
    run({ store, shop, body }) {
      const known = store.prepare<[number, string]>('SELECT 1 FROM item_pictures WHERE shop = ? AND name = ?');
      return { success: true, missing: listIn(body.names).filter((name) => !known.get(shop, str(name))) };
    },
  },
  {
    method: 'POST',
    path: PICTURES_PATH,
    needs: 'till',
    run({ store, shop, body }) {
      const [name, data] = [str(body.name), str(body.data)];
      if (!name || !PICTURE.test(data)) throw new Refusal(422, 'That is no picture.');
      // Sending a name again overwrites its picture, so a repeated upload leaves one row. The
      // values rely on the column order of the table.
      store.prepare('INSERT OR REPLACE INTO item_pictures VALUES (?, ?, ?)').run(shop, name, data);
      return { success: true };
    },
  },
  {
    method: 'GET',
    path: PICTURES_PATH,
    needs: 'till',
    run({ store, shop, query }) {
      const data = store
        .prepare<[number, string], string>('SELECT data FROM item_pictures WHERE shop = ? AND name = ?')
        .pluck()
        .get(shop, str(query.get('name')));
      // The lookup gives undefined for an unknown name, which JSON would drop, so null keeps
      // `data` in the answer.
      return { success: true, data: data ?? null };
    },
  },
];
