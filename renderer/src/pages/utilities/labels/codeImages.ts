import { useLoaded } from '#kit';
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
  const qr = useLoaded(code.kind === 'qr' && code.read, drawQr);
  return code.kind === 'bars' ? drawBars(code.modules) : qr;
}

const drawQr = async (text: string): Promise<CodeImage> => ({
  source: await generateQrCode(text, { width: 168, margin: 1 }),
  shape: 'square',
});

const drawBars = (modules: string): CodeImage => ({
  source: `data:image/svg+xml,${encodeURIComponent(modulesToSvg(modules, { height: 44 }))}`,
  shape: 'bars',
});
