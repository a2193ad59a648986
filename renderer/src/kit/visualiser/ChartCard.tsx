/*
 * Shows one measure of a list's rows as a total and a chart. `sumByGroup` gives both from the same
 * rows: the points go to the chart and their number to the head, the total above them. The unit
 * that `detectUnit` finds stands before the total and the chart's values alike.
 */
import { useMemo } from 'react';
import { makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { DataBarVerticalRegular } from '@fluentui/react-icons';
import { counted } from '#shared/rules/counted';
import { EmptyState } from '../controls/EmptyState';
import { CategoryBarChart, SalesTrendChart } from '../charts';
import type { GridColumn, GridRow } from '../grid/gridModel';
import { labelText } from '../grid/labelText';
import { compact, formatNum, truncate } from './chartTexts';
import { sumByGroup } from './grouping';
import { detectUnit } from './measures';
import { LINE } from '../theme/card';

interface ChartCardProps {
  rows: readonly GridRow[];
  measure: GridColumn;
  groupBy: GridColumn;
}

const useStyles = makeStyles({
  card: {
    display: 'grid',
    gridTemplate: 'auto minmax(160px, 1fr) / minmax(0, 1fr)',
    gap: tokens.spacingVerticalS,
    flexGrow: 1,
    padding: tokens.spacingHorizontalL,
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
  },
  head: {
    display: 'flex',
    justifyContent: 'space-between',
    gap: tokens.spacingHorizontalM,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
  },
  total: {
    color: tokens.colorNeutralForeground1,
    ...typographyStyles.title3,
  },
  loss: { color: tokens.colorStatusDangerForeground1 },
});

/** The total of a measure over its chart: a line over two or more dates, else a bar for each group. */
export function ChartCard({ rows, measure, groupBy }: ChartCardProps) {
  const styles = useStyles();
  const label = labelText(measure);
  // Both memos compare by identity: a caller that builds a new `rows` array on each render has the
  // unit and the sums worked out again each time.
  const unit = useMemo(() => detectUnit(measure, rows), [measure, rows]);
  const { points, total } = useMemo(() => sumByGroup(rows, measure, groupBy), [rows, measure, groupBy]);
  const chart = {
    data: points,
    // The total in the head uses this too, so it is written like the chart's values. The axis gets
    // `compact` instead.
    formatValue: (value: number) => unit + formatNum(value),
    formatAxisValue: (value: number) => unit + compact(value),
    ariaLabel: `${label} by ${labelText(groupBy)}`,
  };

  // "Total" is put before a label unless that word already starts it, in any case: "Sales" becomes
  // "Total Sales", "total cost" stays, and "Totals" becomes "Total Totals". Only a total below
  // zero takes the loss colour. No points are ruled out first, so neither chart is given an empty
  // list.
  return (
    <div className={styles.card}>
      <div className={styles.head}>
        <div>
          <div>{/^total\b/i.test(label) ? label : `Total ${label}`}</div>
          <div className={mergeClasses(styles.total, total < 0 && styles.loss)}>{chart.formatValue(total)}</div>
        </div>
        <div>{counted(points.length, labelText(groupBy) || 'group')}</div>
      </div>
      {points.length === 0 ? (
        <EmptyState text="No values to chart for this selection." icon={<DataBarVerticalRegular />} />
      ) : groupBy.sortType === 'date' && points.length > 1 ? (
        <SalesTrendChart {...chart} formatDate={truncate} />
      ) : (
        <CategoryBarChart {...chart} formatLabel={truncate} />
      )}
    </div>
  );
}
