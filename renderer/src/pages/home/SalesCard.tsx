import { useState } from 'react';
import { Badge, makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { ArrowDownRegular, ArrowUpRegular } from '@fluentui/react-icons';
import { useFromBooks } from '#data/books';
import { Dropdown, EmptyState, useResponsiveLayout } from '#kit';
import { SalesTrendChart } from '#kit/charts';
import { Panel, Row } from '#kit/page/cards';
import { formatRsCompact, exactRs } from './amounts';
import { SALES_RANGE_OPTIONS, formatTrendDate, salesInRange, type KpiDelta, type SalesRange } from './salesRanges';

const useStyles = makeStyles({
  card: { flexGrow: 1 },
  head: { justifyContent: 'space-between', alignItems: 'flex-start' },
  label: { color: tokens.colorNeutralForeground3 },
  // A figure that is broken over two lines reads like another one, so the period gives way to it.
  figures: { flex: '1 1 0', minWidth: 'min-content' },
  total: {
    whiteSpace: 'nowrap',
    ...typographyStyles.title3,
  },
  chart: { position: 'relative', flex: '1 0 160px' },
  tabletChart: { flex: '0 0 250px' },
  phoneChart: { flex: '0 0 220px' },
  // Fills the box by its edges. A height of 100% would have no effect, because the box gets its own height from flex.
  fill: { position: 'absolute', inset: 0 },
});

/** The sales of a range that the user chooses, against the period before it and as a line. */
export function SalesCard() {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const [range, setRange] = useState<SalesRange>('month');
  const { points, total, delta } = useFromBooks(() => salesInRange(range), [range], 'ledger', 'today');
  const rangeLabel = SALES_RANGE_OPTIONS.find(({ value }) => value === range)?.label;

  return (
    <Panel className={styles.card} data-tour="home-chart">
      <Row wrap className={styles.head}>
        <div className={styles.figures}>
          <div className={styles.label}>Total Sale</div>
          <Row wrap>
            <span className={styles.total}>{exactRs(total)}</span>
            {delta && <DeltaBadge {...delta} />}
          </Row>
        </div>
        <Dropdown aria-label="Period" options={SALES_RANGE_OPTIONS} value={range} onChange={setRange} />
      </Row>
      <div
        className={mergeClasses(
          styles.chart,
          layout === 'tablet' && styles.tabletChart,
          layout === 'phone' && styles.phoneChart,
        )}
      >
        <div className={styles.fill}>
          <SalesTrendChart
            data={points}
            formatValue={exactRs}
            formatAxisValue={formatRsCompact}
            formatDate={(start) => formatTrendDate(start, range)}
            ariaLabel={`Total sale trend, ${rangeLabel}`}
          />
        </div>
        {total === 0 && <EmptyState text="No sales in this period" />}
      </div>
    </Panel>
  );
}

/** After a period with hardly any sales, the change has more digits than anybody reads. */
const READABLE_PCT = 999;

function DeltaBadge({ deltaPct, up }: KpiDelta) {
  return (
    <Badge
      appearance="tint"
      size="large"
      color={up ? 'success' : 'danger'}
      icon={up ? <ArrowUpRegular /> : <ArrowDownRegular />}
      title="vs previous period"
    >
      {deltaPct > READABLE_PCT ? `over ${READABLE_PCT}` : deltaPct}%
    </Badge>
  );
}
