import { comparable } from '#basics/comparable';
import { finderFor } from '#basics/textSearch';
import type { ReportGroup } from '#data/navigation/reportGroups';

/** The reports that a search finds by their name or description, in their groups. */
export function reportsFound(groups: readonly ReportGroup[], text: string): ReportGroup[] {
  const isFound = finderFor(text);
  return groups
    .map(({ group, reports }) => ({
      group,
      reports: reports.filter(({ label, description }) => isFound(comparable(`${label}\n${description}`))),
    }))
    .filter(({ reports }) => reports.length > 0);
}
