import urduFontUrl from '@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2?url';
import { dataUrlOf } from '../files/dataUrl';

let font: string | undefined;

/**
 * The font for pages that reach nothing else. A page without it still prints, so a failure is tried again with the next
 * one.
 */
export async function urduFontDataUrl(): Promise<string | undefined> {
  font ??= await fetch(urduFontUrl, { signal: AbortSignal.timeout(5000) })
    .then(async (answer) => (answer.ok ? dataUrlOf(await answer.blob()) : undefined))
    .catch(() => undefined);
  return font;
}
