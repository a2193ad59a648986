export function ImportDataPage() {
  return null;
}
