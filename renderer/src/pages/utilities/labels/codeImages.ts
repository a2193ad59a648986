import { useEffect, useState } from 'react';
import { generateQrCode } from '#services/scanning/qrCode';
import type { Label } from '#shared/printing/labelPage';
import { modulesToSvg } from './barSymbols';
import type { LabelCode } from './labelCodes';

type CodeImage = NonNullable<Label['image']>;

/** Draws a label's code. Fails when a text is too long for a QR code. */
export const drawCode = async (code: LabelCode): Promise<CodeImage> =>
  code.kind === 'qr' ? drawQr(code.read) : drawBars(code.modules);

/** The same for a preview, which shows nothing until there is an image. */
export function useCodeImage(code: LabelCode): CodeImage | undefined {
  const text = code.kind === 'qr' ? code.read : undefined;
  const [drawn, setDrawn] = useState<{ text: string; image: CodeImage }>();
  useEffect(() => {
    if (text === undefined) return undefined;
    let isWanted = true;
    drawQr(text).then(
      (image) => isWanted && setDrawn({ text, image }),
      () => undefined,
    );
    return () => void (isWanted = false);
  }, [text]);
  if (code.kind === 'bars') return drawBars(code.modules);
  return drawn?.text === text ? drawn?.image : undefined;
}

const drawQr = async (text: string): Promise<CodeImage> => ({
  source: await generateQrCode(text, { width: 168, margin: 1 }),
  shape: 'square',
});

const drawBars = (modules: string): CodeImage => ({
  source: `data:image/svg+xml,${encodeURIComponent(modulesToSvg(modules, { height: 44 }))}`,
  shape: 'bars',
});
