/*
 * Shows the rows of a document as cards, which EditorScreen uses on a phone in place of the table.
 * The computed rows and the current fault come from the bill's state, and each card is given only
 * what faultIn finds for its own row. The cards take their cells from the columns that
 * useCartColumns answers, so a field whose column is absent is left out of every card.
 */
import { Fragment, memo } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { faultIn, type RowField } from '../bill/faults';
import { RequiredMark } from '../bill/views/billParts';
import { DeleteCell, ImageCell, ItemCell, type CellProps } from '../bill/views/cartCells';
import { useCartColumns, type CartColumn } from '../bill/views/cartColumns';
import { FaultLine } from '../bill/views/FaultLine';
import { useItemOptions } from '../bill/views/itemOptions';
import { useBill, useBillEntry } from '../bill/views/useBill';
import { CARD } from '#kit';

/** The columns that a card shows beneath its first line, in this order. */
const FIELDS = ['Batch', 'Serial No', 'Exp', 'Mfg', 'Tax', 'Size', 'Qty', 'Unit', 'Price/Unit', 'Disc %', 'Amount'];

/**
 * The browser may skip drawing cards that are out of view. Until a card has been drawn, 210px
 * stands in for its height, so that the scroll bar is roughly right; afterwards its last real
 * height is remembered.
 */
const useStyles = makeStyles({
  cards: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: tokens.spacingHorizontalS },
  card: {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    // The field beside a faulty one stays there, although the line about the fault comes between them.
    gridAutoFlow: 'row dense',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    ...CARD,
    contentVisibility: 'auto',
    containIntrinsicSize: 'auto none auto 210px',
  },
  head: { gridColumn: '1 / -1', display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS },
  place: {
    display: 'grid',
    placeItems: 'center',
    minWidth: '24px',
    height: '24px',
    borderRadius: tokens.borderRadiusCircular,
    backgroundColor: tokens.colorNeutralBackground4,
    fontSize: tokens.fontSizeBase200,
  },
  fault: { gridColumn: '1 / -1' },
  item: { flex: '1 1 0', minWidth: 0 },
  label: {
    color: tokens.colorNeutralForeground2,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    textTransform: 'uppercase',
  },
});

/** The rows of a document on a phone. Each is a card with the cells that the table has. */
export function RowCards() {
  const styles = useStyles();
  const entry = useBillEntry();
  const rows = useBill(({ figures }) => figures.rows);
  const fault = useBill((state) => state.fault);
  // This object is new on each render, but it is spread into the props, so the memo of Card
  // compares its members one by one. A member that changed its identity each time would draw all
  // cards again.
  const shared = {
    entry,
    columns: useCartColumns(),
    itemOptions: useItemOptions(entry.kind.isSale),
  };
  // The key is that of the row, not its place. When row 1 is deleted, the card of row 2 stays
  // mounted with its boxes and merely gets a new number.
  return (
    <div role="list" className={styles.cards} data-tour="txn-items-table">
      {rows.map((figures, place) => (
        <Card
          key={figures.row.key}
          {...shared}
          place={place}
          figures={figures}
          fault={faultIn(figures.row.key, fault)}
        />
      ))}
    </div>
  );
}

const Card = memo(function Card({ columns, ...cell }: CellProps & { columns: readonly CartColumn[] }) {
  const styles = useStyles();
  // Columns are found by the text of their header, so the names in FIELDS and 'Img' must match it
  // exactly. A name that isn't found drops out without an error.
  const shown = (name: string) => columns.find(({ header }) => header === name);
  // Gives the line about the fault if it concerns this field, else a value that React draws as
  // nothing.
  const faultAt = (field: RowField | undefined) =>
    cell.fault &&
    cell.fault.field === field && (
      <div className={styles.fault}>
        <FaultLine fault={cell.fault} />
      </div>
    );
  // The item stands in the head and not among FIELDS, so its fault is placed by hand right after
  // the head. The other faults follow their own cell. `place` counts from zero, hence the first
  // card shows 1.
  return (
    <div role="listitem" className={styles.card} data-row={cell.figures.row.key}>
      <div className={styles.head}>
        <span className={styles.place}>{cell.place + 1}</span>
        {shown('Img') && cell.figures.item?.image && <ImageCell {...cell} />}
        <div className={styles.item}>
          <ItemCell {...cell} />
        </div>
        <DeleteCell {...cell} />
      </div>
      {faultAt('item')}
      {FIELDS.flatMap((name) => shown(name) ?? []).map(({ header, field, required, Cell }) => (
        <Fragment key={header}>
          <div>
            <div className={styles.label}>
              {header}
              {required && <RequiredMark />}
            </div>
            <Cell {...cell} />
          </div>
          {faultAt(field)}
        </Fragment>
      ))}
    </div>
  );
});
