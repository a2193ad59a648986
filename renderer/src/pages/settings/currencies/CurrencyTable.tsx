/*
 * Draws the currencies as a table in the order given, and turns the parent's labelled actions into
 * a menu for each row that is not the base. It holds no state: a menu entry calls the parent's
 * function with the currency of its row, and the parent passes in new rows.
 */
import { LINE, RowMenu } from '#kit';
import { Badge, makeStyles, tokens } from '@fluentui/react-components';
import { formatDate, type CurrencyRecord } from './currencies';

interface CurrencyTableProps {
  /**
   * The ids serve as React keys, so two rows must not share one.
   */
  rows: readonly CurrencyRecord[];
  /** The menu entries of each currency by label. The base currency has no menu. */
  actions: Record<string, (currency: CurrencyRecord) => void>;
}

/**
 * The order must match the cells written out in the body, since nothing else ties a header to its
 * column.
 */
const HEADERS = ['Name', 'Symbol', 'Exchange Rate', 'Set on Date', 'Actions'];

/**
 * Below 600px the table stops shrinking and the frame scrolls sideways instead. Only body cells
 * have a top line, so the header does not double the frame's border.
 */
const useStyles = makeStyles({
  frame: { overflowX: 'auto', border: LINE, borderRadius: tokens.borderRadiusXLarge },
  table: {
    width: '100%',
    minWidth: '600px',
    borderCollapse: 'collapse',
    '& th, & td': {
      boxSizing: 'border-box',
      height: '34px',
      padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
      textAlign: 'start',
    },
    '& td': { borderTop: LINE },
  },
  header: {
    backgroundColor: tokens.colorNeutralBackground3,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
    textTransform: 'uppercase',
    whiteSpace: 'nowrap',
  },
  name: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
  },
  muted: { color: tokens.colorNeutralForeground3 },
});

export function CurrencyTable({ rows, actions }: CurrencyTableProps) {
  const styles = useStyles();
  // Menu entries follow the order in which the parent wrote its labels. Each one is bound to the
  // row's currency, so the menu itself needs to know nothing about it.
  const itemsFor = (currency: CurrencyRecord) =>
    Object.entries(actions).map(([label, run]) => ({ label, onClick: () => run(currency) }));
  // The base row shows fixed text for its rate and a dash for its menu. Its date is also a dash,
  // because a base carries no date. Rates are printed as numbers, so 278.50 appears as 278.5.
  return (
    <div className={styles.frame}>
      <table className={styles.table}>
        <thead>
          <tr>
            {HEADERS.map((header) => (
              <th key={header} scope="col" className={styles.header}>
                {header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((currency) => (
            <tr key={currency.id}>
              <td>
                <div className={styles.name}>
                  <span>{currency.name}</span>
                  {currency.isBase && <Badge appearance="tint">BASE CURRENCY</Badge>}
                </div>
              </td>
              <td>{currency.symbol}</td>
              {currency.isBase ? <td className={styles.muted}>Not Applicable</td> : <td>Rs {currency.exchangeRate}</td>}
              <td>
                <bdi>{formatDate(currency.setOnDate)}</bdi>
              </td>
              <td>{currency.isBase ? '—' : <RowMenu items={itemsFor(currency)} />}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
