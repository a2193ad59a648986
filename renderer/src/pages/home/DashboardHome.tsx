/*
 * Shows the home page of a running shop, cut down to the user's rights. Without the dashboard
 * right there is just a greeting with the quick actions. Otherwise the totals need the parties
 * right and the sales card the sale right, while the reports section checks its own. The pieces
 * are made first and then arranged, in one column on a phone and in two on wider windows.
 */
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowDownloadRegular, ArrowUploadRegular } from '@fluentui/react-icons';
import { getTotalPayable, getTotalReceivable, useFromBooks } from '#data/books';
import type { Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { useResponsiveLayout } from '#kit';
import { Caption, Panel, Stack, Title } from '#kit/page/cards';
import { figuresAlike } from '#kit/page/Figure';
import { exactRs } from './amounts';
import { KpiCard } from './KpiCard';
import { MostUsedReportsSection } from './MostUsedReportsSection';
import { PAGE_HEIGHT } from './pageHeight';
import { QuickActionsCard } from './QuickActionsCard';
import { SalesCard } from './SalesCard';
import { WidgetPane } from './WidgetPane';

const useStyles = makeStyles({
  page: { display: 'flex', alignItems: 'flex-start', gap: tokens.spacingHorizontalM },
  phone: { flexDirection: 'column', alignItems: 'stretch' },
  main: { flex: '1 1 0' },
  // At least as high as the window, where the chart fills the height that the other cards leave.
  desktopMain: { minHeight: PAGE_HEIGHT },
  kpis: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: tokens.spacingHorizontalM },
  phoneKpis: { gridTemplateColumns: '1fr' },
});

/** How the shop is doing, as of the last change in its books: as much of it as the user's role may see. */
export function DashboardHome({ onNavigate }: { onNavigate: Navigate }) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const { canView } = usePermissions();
  if (!canView('dashboard'))
    return (
      <Stack>
        <Panel>
          <Title>Welcome to TAVO!</Title>
          <Caption>Everything that your role may do is in the navigation.</Caption>
        </Panel>
        <QuickActionsCard onNavigate={onNavigate} />
      </Stack>
    );
  // A function, because the phone adds a class that turns the two columns into one. The right is
  // tested before KpiRow is mounted, so its hooks don't read the party totals for a role that may
  // not see them.
  const kpis = (className: string) => canView('parties') && <KpiRow className={className} />;
  const sales = canView('sale') && <SalesCard />;
  const reports = <MostUsedReportsSection onNavigate={onNavigate} />;
  if (layout === 'phone')
    return (
      <div className={mergeClasses(styles.page, styles.phone)}>
        {kpis(mergeClasses(styles.kpis, styles.phoneKpis))}
        {sales}
        <WidgetPane />
        {reports}
      </div>
    );
  // Tablet and desktop both put the pane beside the main column, but only the desktop gives that
  // column a minimum height.
  return (
    <div className={styles.page}>
      <Stack className={mergeClasses(styles.main, layout === 'desktop' && styles.desktopMain)}>
        {kpis(styles.kpis)}
        {sales}
        {reports}
      </Stack>
      <WidgetPane />
    </div>
  );
}

function KpiRow({ className }: { className: string }) {
  const receivable = useFromBooks(getTotalReceivable, [], 'parties');
  const payable = useFromBooks(getTotalPayable, [], 'parties');
  // The style is worked out from both amounts together, in the same exactRs text that KpiCard
  // shows. If the format changes in one place, it has to change in the other.
  return (
    <div className={className} style={figuresAlike([receivable, payable].map(exactRs))} data-tour="home-kpis">
      <KpiCard
        label="Total Receivable"
        value={receivable}
        icon={<ArrowDownloadRegular />}
        iconColor={tokens.colorStatusSuccessForeground1}
      />
      <KpiCard
        label="Total Payable"
        value={payable}
        icon={<ArrowUploadRegular />}
        iconColor={tokens.colorStatusDangerForeground1}
      />
    </div>
  );
}
