export function ExportDataPage() {
  return null;
}
