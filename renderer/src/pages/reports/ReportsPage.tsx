/*
 * Joins the list of reports to the detail of the chosen one and holds what they share: the chosen
 * key, the period and whether the detail is open. Clicks in the list and navigation from elsewhere
 * both go through one function, so either way the report is chosen, opened and noted as seen.
 */
import { useState } from 'react';
import { useNavIntent } from '#data/navigation/intent';
import { REPORT_GROUPS, type ReportCatalogEntry } from '#data/navigation/reportGroups';
import { noteSeen } from '#data/onboarding/onboarding';
import { ListDetailLayout, Page, PhonePage, useResponsiveLayout } from '#kit';
import { ReportDetail } from './ReportDetail';
import { ReportList } from './ReportList';
import { REPORT_DEFS } from './reportDefs';
import type { Period } from './periods';

/**
 * Built once when the module loads. Should two groups hold the same key, the later entry would
 * win.
 */
const REPORTS_BY_KEY = new Map<string, ReportCatalogEntry>(
  REPORT_GROUPS.flatMap(({ reports }) => reports).map((entry) => [entry.key, entry]),
);

/** The ready-made reports: their list, and the chosen one beside it or, on a phone, over it. */
export function ReportsPage() {
  const isPhone = useResponsiveLayout().layout === 'phone';
  const [reportKey, setReportKey] = useState('sale');
  const [period, setPeriod] = useState<Period>({ kind: 'month', from: '', to: '' });
  // Read on a phone only, but set in both layouts, so a report chosen on a wide screen is still
  // open if the layout becomes a phone's.
  const [detailOpen, setDetailOpen] = useState(false);

  const selectReport = (key: string): void => {
    setReportKey(key);
    setDetailOpen(true);
    noteSeen('reportsSeen', key);
  };
  useNavIntent(
    'report',
    ({ key }) => selectReport(key),
    ({ key }) => REPORTS_BY_KEY.has(key),
  );

  // Undefined for a key outside the catalogue, and then no detail is drawn.
  const entry = REPORTS_BY_KEY.get(reportKey);
  const detail =
    entry &&
    REPORT_DEFS[entry.key]((def) => (
      // The key clears the search when another report is opened. The period is kept outside, for all reports.
      <ReportDetail
        key={reportKey}
        entry={entry}
        def={def}
        period={period}
        onPeriodChange={setPeriod}
        onBack={isPhone ? () => setDetailOpen(false) : undefined}
      />
    ));
  if (isPhone) {
    return (
      <PhonePage>
        <ReportList onSelect={selectReport} />
        {detailOpen && detail}
      </PhonePage>
    );
  }
  return (
    <Page>
      <ListDetailLayout
        listWidth="clamp(208px, 20%, 260px)"
        list={<ReportList selected={reportKey} onSelect={selectReport} />}
        detail={detail}
      />
    </Page>
  );
}
