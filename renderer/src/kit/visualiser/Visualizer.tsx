/*
 * Charts a list in a dialog, with one numeric column summed over the groups of another. The row
 * source is read into an array, the columns are sorted into measures and groupings by `offerOf`,
 * and `chosenColumns` matches that offer against the keys held in state. The resulting pair feeds
 * both dropdowns and the chart; picking an option stores its key and the next render looks the
 * columns up again. Without a measure there is no pair, and an empty state takes the place of the
 * choices and the chart.
 */
import { useMemo, useState } from 'react';
import { Button, Field, makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { EmptyState } from '../controls/EmptyState';
import { Dropdown } from '../fields/Dropdown';
import { DataBarVerticalRegular, DismissRegular } from '@fluentui/react-icons';
import { counted } from '#shared/rules/counted';
import { DialogFrame } from '../dialogs/DialogFrame';
import { rowsOf, type GridColumn, type RowSource } from '../grid/gridModel';
import { labelText } from '../grid/labelText';
import { useResponsiveLayout } from '../window/layout';
import { ChartCard } from './ChartCard';
import { chosenColumns, offerOf, type Choices } from './grouping';
import { ONE_LINE } from '../theme/oneLine';

export interface VisualizedList {
  title?: string;
  /**
   * Like `rows`, this is compared by identity: a new array on each render has the cells of untyped
   * columns read again each time.
   */
  columns: readonly GridColumn[];
  /** The sums are made anew whenever this is another list or function, so keep it the same between changes. */
  rows: RowSource;
}

interface VisualizerProps extends VisualizedList {
  opener: HTMLElement | null;
  onClose: () => void;
}

/**
 * The keys `phone`, `tablet` and `desktop` must stay equal to the layout names, as the class is
 * picked with `styles[layout]`. Sizes in `cqi` and `cqb` go by the container: at 800 pixels wide,
 * a tablet's 92cqi is 736, which is less than 760 and so wins.
 */
const useStyles = makeStyles({
  surface: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    maxWidth: 'none',
    maxHeight: 'none',
    overflowY: 'auto',
  },
  phone: { width: '100%', height: '100%', padding: tokens.spacingHorizontalM, border: 'none', borderRadius: 0 },
  tablet: { width: 'min(760px, 92cqi)', height: 'min(640px, 88cqb)' },
  desktop: { width: 'min(1120px, 94cqi)', height: 'min(720px, 90cqb)' },
  header: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) auto', alignItems: 'start' },
  title: {
    margin: 0,
    ...ONE_LINE,
    ...typographyStyles.subtitle1,
  },
  muted: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  choices: { display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 240px))', gap: tokens.spacingHorizontalM },
  dropdown: { minWidth: 0 },
  nothing: { margin: 'auto' },
});

/** The open dialog: the choice of a measure and a grouping, over their chart. */
export function Visualizer({ title = 'Data', columns, rows: source, opener, onClose }: VisualizerProps) {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  // The record count, the offer and the chart all use this one array, so they can't disagree about
  // the rows.
  const rows = useMemo(() => rowsOf(source), [source]);
  // Sorting the columns can mean parsing a cell in each row, so a pick in a dropdown must not
  // repeat it. New rows can move an untyped column from one side to the other, as that goes by the
  // share of its cells that are numbers.
  const offer = useMemo(() => offerOf(columns, rows), [columns, rows]);
  // Holds keys, not columns, so a choice outlives a new `columns` array as long as its key is
  // still offered.
  const [choices, setChoices] = useState<Choices>({});
  // Storing the keys during the render makes React render again at once, and it ends there,
  // because the stored keys then find the same columns. Take two measures, Amount and Qty, and
  // nothing else: the default is Amount by Qty. Were that not stored, picking Qty as the measure
  // would leave the grouping to its fallback, which would jump to Amount.
  const chosen = chosenColumns(offer, choices);
  // A default or a fallback becomes the choice, so that picking one column never moves the other.
  if (chosen && (chosen.measure.key !== choices.measure || chosen.groupBy.key !== choices.groupBy))
    setChoices({ measure: chosen.measure.key, groupBy: chosen.groupBy.key });

  return (
    <DialogFrame
      open
      onClose={onClose}
      opener={opener}
      className={mergeClasses(styles.surface, styles[layout])}
      aria-label={`Visualize ${title}`}
    >
      <div className={styles.header}>
        <div>
          <h2 className={styles.title}>Visualize — {title}</h2>
          <div className={styles.muted}>{counted(rows.length, 'record')}</div>
        </div>
        <Button appearance="subtle" icon={<DismissRegular />} aria-label="Close" onClick={onClose} />
      </div>
      {chosen ? (
        <>
          <div className={styles.choices}>
            <ColumnChoice
              label="Measure (value)"
              columns={offer.measures}
              chosen={chosen.measure}
              onChoose={(measure) => setChoices({ ...choices, measure })}
            />
            <ColumnChoice
              label="Group by"
              columns={offer.groupings}
              chosen={chosen.groupBy}
              onChoose={(groupBy) => setChoices({ ...choices, groupBy })}
            />
          </div>
          <ChartCard rows={rows} {...chosen} />
        </>
      ) : (
        <div className={styles.nothing}>
          <EmptyState
            text="Nothing to visualize"
            hint="This list has no numeric column to chart."
            icon={<DataBarVerticalRegular />}
          />
        </div>
      )}
    </DialogFrame>
  );
}

interface ColumnChoiceProps {
  label: string;
  columns: readonly GridColumn[];
  /**
   * Must be one of `columns`, since the dropdown is given only its key.
   */
  chosen: GridColumn;
  onChoose: (key: string) => void;
}

/**
 * The styles hook is called inside the JSX, which works because it runs on every render; it must
 * not end up behind a condition.
 */
function ColumnChoice({ label, columns, chosen, onChoose }: ColumnChoiceProps) {
  return (
    <Field label={label}>
      <Dropdown
        className={useStyles().dropdown}
        options={columns.map((column) => ({ value: column.key, label: labelText(column) }))}
        value={chosen.key}
        onChange={onChoose}
      />
    </Field>
  );
}
