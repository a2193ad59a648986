import urduFontUrl from '@fontsource-variable/noto-sans-arabic/files/noto-sans-arabic-arabic-wght-normal.woff2?url';
import { embedded } from './printImages';

let font: string | null = null;

/** The font for pages that reach nothing else. A page without it still prints, so a failure is tried again with the next one. */
export async function urduFontDataUrl(): Promise<string | undefined> {
  font ??= await embedded(urduFontUrl);
  return font ?? undefined;
}
