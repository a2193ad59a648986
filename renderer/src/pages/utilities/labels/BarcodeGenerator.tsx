export function BarcodeGenerator() {
  return null;
}
