export function BackupDrive() {
  return null;
}
