export function BackupComputer() {
  return null;
}
