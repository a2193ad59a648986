import { BinaryBitmap, DecodeHintType, HybridBinarizer, QRCodeReader, RGBLuminanceSource } from '@zxing/library';

/** A picture in greys, row by row: 0 is black and 255 white. */
export interface GreyPicture {
  width: number;
  height: number;
  dots: Uint8Array;
}

/** What the QR code in a picture says. Fails when there is none to read. */
export function scanQrCode({ width, height, dots }: GreyPicture): string {
  const picture = new BinaryBitmap(
    new HybridBinarizer(new RGBLuminanceSource(new Uint8ClampedArray(dots), width, height)),
  );
  return new QRCodeReader().decode(picture, new Map([[DecodeHintType.TRY_HARDER, true]])).getText();
}
