/*
 * Runs `smallerPicture` in a worker and answers a job with one message: its result, null included,
 * or the same sentence whatever failed.
 */
import { smallerPicture, type LargePicture } from './smallerPicture';

addEventListener('message', ({ data }: MessageEvent<LargePicture>) => {
  smallerPicture(data).then(
    (result) => postMessage({ kind: 'done', result }),
    () => postMessage({ kind: 'failed', reason: NO_PICTURE }),
  );
});

const NO_PICTURE =
  "That file isn't a picture that TAVO can show. Choose a PNG or JPEG picture. A photo in another format can be saved as JPEG on the phone that took it.";
