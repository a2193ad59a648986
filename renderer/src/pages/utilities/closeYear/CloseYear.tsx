export function CloseYear() {
  return null;
}
