/** The ready-made reports. */
export function ReportsPage() {
  return null;
}
