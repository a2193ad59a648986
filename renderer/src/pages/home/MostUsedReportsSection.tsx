/*
 * Offers shortcuts to four reports, in as many columns as the layout has room for. A click leaves
 * the report's key as a navigation intent and then opens the reports page. Roles that may not view
 * reports get nothing.
 */
import { Button, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { setNavIntent } from '#data/navigation/intent';
import type { Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { Chevron, useResponsiveLayout, windowUpTo } from '#kit';

const MOST_USED_REPORTS = [
  { key: 'sale', label: 'Sale Report' },
  { key: 'purchase', label: 'Purchase Report' },
  { key: 'party-statement', label: 'Party Statement' },
  { key: 'stock-summary', label: 'Stock Summary' },
];

/**
 * The names desktop, tablet and phone have to match the values of layout, because the class is
 * picked with styles[layout]. The desktop grid has one column for each entry of MOST_USED_REPORTS.
 */
const useStyles = makeStyles({
  grid: { display: 'grid', gap: tokens.spacingHorizontalM },
  desktop: {
    gridTemplateColumns: 'repeat(4, minmax(0, 1fr))',
    // Without the arrow, each name stays on one line.
    [windowUpTo(1100)]: { '& .fui-Button__icon': { display: 'none' } },
  },
  tablet: { gridTemplateColumns: 'repeat(2, minmax(0, 1fr))' },
  phone: { gridTemplateColumns: 'minmax(0, 1fr)' },
  card: {
    justifyContent: 'space-between',
    minWidth: 0,
    minHeight: '52px',
    borderRadius: tokens.borderRadiusXLarge,
  },
  label: { textAlign: 'left' },
});

export function MostUsedReportsSection({ onNavigate }: { onNavigate: Navigate }) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const mayView = usePermissions().canView('reports');
  const open = (key: string): void => {
    // The intent is set before navigating, so it is already there when the reports page opens.
    setNavIntent({ type: 'report', key });
    onNavigate('reports', 'Reports');
  };
  // Stands below the hooks, which have to run in the same order on every render.
  if (!mayView) return null;
  return (
    <div className={mergeClasses(styles.grid, styles[layout])} data-tour="home-reports">
      {MOST_USED_REPORTS.map(({ key, label }) => (
        <Button key={key} className={styles.card} icon={<Chevron />} iconPosition="after" onClick={() => open(key)}>
          <span className={styles.label}>{label}</span>
        </Button>
      ))}
    </div>
  );
}
