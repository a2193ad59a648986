import type { ReportKey } from '#data/navigation/reportGroups';
import { REPORT_DEFS } from './reportDefs';
import { spanOf, type PeriodKind } from './periods';

/** A report as its page shows it: a text for each row, and one for each figure above them. */
export function readReport(
  key: ReportKey,
  { period = 'custom', itemQuery = '' }: { period?: PeriodKind; itemQuery?: string } = {},
) {
  return REPORT_DEFS[key]((def) => {
    const rows = def.rows({ span: spanOf({ kind: period, from: '', to: '' }), itemQuery });
    return {
      rows: rows.map((row) => def.columns.map(({ value }) => value(row)).join(' | ')),
      ids: rows.map(def.id),
      tiles: def.tiles(rows).map(({ label, value }) => `${label} ${value}`),
      subject: def.subject?.(),
    };
  });
}
