import urduFontUrl from '@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2?url';
import { dataUrlOf } from '../files/dataUrl';

let font: string | undefined;

/** The font as a data URL, for pages that can load nothing. Without it they print all the same. */
export async function urduFontDataUrl(): Promise<string | undefined> {
  font ??= await fetch(urduFontUrl, { signal: AbortSignal.timeout(5000) })
    .then(async (answer) => (answer.ok ? dataUrlOf(await answer.blob()) : undefined))
    .catch(() => undefined);
  return font;
}
