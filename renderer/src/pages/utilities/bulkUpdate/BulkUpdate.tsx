export function BulkUpdate() {
  return null;
}
