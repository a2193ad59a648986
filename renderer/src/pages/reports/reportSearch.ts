import type { ReportGroup } from '#data/navigation/reportGroups';

/** The reports whose name or description holds a text, in their groups. */
export function reportsFound(groups: readonly ReportGroup[], text: string): ReportGroup[] {
  const sought = text.trim().toLowerCase();
  return groups
    .map(({ group, reports }) => ({
      group,
      reports: reports.filter(({ label, description }) => `${label}\n${description}`.toLowerCase().includes(sought)),
    }))
    .filter(({ reports }) => reports.length > 0);
}
