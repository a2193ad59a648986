export function AutoBackup() {
  return null;
}
