import { randomBytes } from 'node:crypto';
import { str } from '#shared/records/values';
import { Download, Refusal, type Endpoint } from '../endpoint';
import type { Books, Fields } from './books';
import type { Arrival } from './kind';

/** None of these can hold a script. */
const PICTURE = /^data:(image\/(?:png|jpeg|gif|webp));base64,/;
const NO_PICTURE = 'no_image.png';

/** An item's `image`, a path of this service, and `image_path`, the file that it came from on a till. */
export function takePicture(item: number, { books, sent, before }: Arrival): Fields {
  const data = str(sent.image_base64);
  const [head, type] = PICTURE.exec(data) ?? [];
  const image_path = sent.image_path ?? null;
  const isCleared = 'image_path' in sent && (!image_path || image_path === NO_PICTURE);
  if (before && !type && !isCleared) return { image: before.fields.image, image_path: before.fields.image_path };

  removePicture(books, item);
  if (!head || !type) return { image: isCleared ? image_path : null, image_path };
  const name = randomBytes(18).toString('base64url');
  const bytes = Buffer.from(data.slice(head.length), 'base64');
  books.run('INSERT INTO pictures (name, item, type, bytes) VALUES (?, ?, ?, ?)', name, item, type, bytes);
  return { image: `/uploads/${name}`, image_path };
}

export const hasPicture = ({ image }: Fields): boolean => Boolean(image) && image !== NO_PICTURE;

export const removePicture = (books: Books, item: number): void =>
  books.run('DELETE FROM pictures WHERE item = ?', item);

/** A page asks for a picture without a token, so its name is one that nobody can guess. */
export const PICTURE_ENDPOINT: Endpoint = {
  method: 'GET',
  path: '/uploads/:name',
  run({ store, params }) {
    const picture = store
      .prepare<[string], { type: string; bytes: Buffer }>('SELECT type, bytes FROM pictures WHERE name = ?')
      .get(params.name ?? '');
    if (!picture) throw new Refusal(404, 'There is no such picture.');
    return new Download(picture.type, picture.bytes);
  },
};
