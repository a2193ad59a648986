export function VerifyData() {
  return null;
}
