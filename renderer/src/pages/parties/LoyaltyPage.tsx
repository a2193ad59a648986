/*
 * Shows the two loyalty figures, three totals and a grid with the points of each party. The
 * earning rate is read from the settings as text, made a number and given to `loyaltyFor` for each
 * party, and the tiles and the grid both draw on that one result. An edited figure is written by
 * `setVal`. As the page reads its rate through `useSettings`, a changed one leads to new points,
 * while the redemption value is only shown and stored here.
 */
import { useState } from 'react';
import { Divider, Field, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { StarFilled } from '@fluentui/react-icons';
import { PARTIES, formatNum, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { setVal, useSettings } from '#data/settings/settingsStore';
import { countColumn, textColumn } from '#forms/lists/columns';
import { SummaryCard, StoredFigure, TavoDataGrid, useListRows, type ListTable, windowUpTo } from '#kit';
import { figuresAlike } from '#kit/page/Figure';
import { CARDS_PAGE, Caption, CardHead, Panel } from '#kit/page/cards';
import { CardGridButtons } from '#services/printing';
import type { PartyRow } from '#shared/records/parties';
import { toNumber } from '#shared/rules/amounts';
import { loyaltyFor, type LoyaltyPoints } from './loyalty';

/**
 * Carries the whole party beside its points, so name and id need no second lookup. The sums take
 * their keys from `LoyaltyPoints` alone, which keeps `party` out of them.
 */
type PartyPoints = LoyaltyPoints & { party: PartyRow };

const ACCENT = tokens.colorPaletteMarigoldForeground1;

const POINTS_TABLE: ListTable<PartyPoints> = {
  columns: [
    textColumn('party', 'Party', 200, ({ party }) => party.name),
    countColumn('earned', 'Points Earned', 130, ({ earned }) => earned),
    countColumn('redeemed', 'Points Redeemed', 140, ({ redeemed }) => redeemed),
    {
      ...countColumn('balance', 'Balance', 120, ({ balance }: PartyPoints) => balance),
      bold: true,
      // A balance of 0 keeps the normal colour, so only parties with points to their name stand
      // out.
      color: ({ balance }) => (balance === 0 ? undefined : ACCENT),
    },
  ],
  id: ({ party }) => party.id,
};

/**
 * Children of `fields` and `tiles` start at 240px and 100px, grow to fill their row and wrap when
 * it is full. With a gap of 12px two fields need 492px, so at 480px they stand one below the
 * other.
 */
const useStyles = makeStyles({
  page: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    height: '100%',
    ...CARDS_PAGE,
  },
  // A short window scrolls rather than squeeze the grid away.
  points: {
    flex: '1 0 300px',
    minHeight: 0,
    // On a phone the settings scroll away, and the points get most of the screen.
    [windowUpTo(767)]: { flexBasis: '70cqb' },
  },
  fields: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM, '& > *': { flex: '1 1 240px' } },
  tiles: { display: 'flex', flexWrap: 'wrap', gap: tokens.spacingHorizontalM, '& > *': { flex: '1 1 100px' } },
});

/** The loyalty settings, and the points that each party has earned by its sales. */
export function LoyaltyPage() {
  const styles = useStyles();
  // The settings hold texts, so the defaults are texts too. They apply only while a value is
  // undefined; a stored empty text is passed on as it is.
  const { loyaltyPointsPerRs = '1', loyaltyRedeemValue = '0.5' } = useSettings().vals;
  const rate = toNumber(loyaltyPointsPerRs);
  // Depends on the rate as well as the books, because a new rate changes the points of every party
  // without any change to a party or the ledger.
  const points = useFromBooks(
    () => PARTIES.map((party) => ({ party, ...loyaltyFor(party, rate) })),
    [rate],
    'parties',
    'ledger',
  );
  const rows = useListRows(points, POINTS_TABLE);
  // Shares its columns with the grid, so what `CardGridButtons` gets has the same figures under
  // the same headings.
  const list = { title: 'Loyalty Points', columns: POINTS_TABLE.columns, rows: rows.all };
  // Adds up `points` and not the grid's rows, so the tiles cover all parties whatever the grid
  // shows. Balances of 10, 0 and 25 give 35, and without parties the sum is 0.
  const sumOf = (key: keyof LoyaltyPoints): string => formatNum(points.reduce((sum, one) => sum + one[key], 0));
  // All three texts are needed before the tiles are drawn, because `figuresAlike` styles them as a
  // group.
  const [earned, redeemed, balance] = [sumOf('earned'), sumOf('redeemed'), sumOf('balance')];

  return (
    <div className={styles.page}>
      <LoyaltySettings pointsPerRs={loyaltyPointsPerRs} redeemValue={loyaltyRedeemValue} />
      <div className={styles.tiles} style={figuresAlike([earned, redeemed, balance])}>
        <SummaryCard label="Points Earned" value={earned} />
        <SummaryCard label="Points Redeemed" value={redeemed} />
        <SummaryCard label="Points Balance" value={balance} valueColor={ACCENT} />
      </div>
      <Panel className={styles.points}>
        <CardHead title="Party Points">
          <Caption>{points.length} parties</Caption>
          <CardGridButtons {...list} />
        </CardHead>
        <TavoDataGrid
          name="Loyalty Points"
          columns={POINTS_TABLE.columns}
          rows={rows}
          emptyText="No parties yet"
          emptyHint="Add one under Party Details."
        />
      </Panel>
    </div>
  );
}

function LoyaltySettings({ pointsPerRs, redeemValue }: { pointsPerRs: string; redeemValue: string }) {
  const styles = useStyles();
  const mayEdit = usePermissions().can('parties', 'edit');
  const [enabled, setEnabled] = useState(true);
  // The figures are locked when the switch is off or the right is missing. The switch itself is
  // locked only by the missing right, or nobody could turn it on again.
  const isOff = !enabled || !mayEdit;
  return (
    <Panel data-tour="loyalty-setup">
      <CardHead
        icon={<StarFilled />}
        color="gold"
        title="Enable Loyalty Program"
        text="Award points to parties on every sale."
      >
        <Switch
          aria-label="Enable Loyalty Program"
          disabled={!mayEdit}
          checked={enabled}
          onChange={(_, data) => setEnabled(data.checked)}
        />
      </CardHead>
      <Divider />
      <div className={styles.fields}>
        <Field label="Points earned per Rs 100 spent" hint="Higher values reward customers faster.">
          <StoredFigure disabled={isOff} stored={pointsPerRs} onStore={(text) => setVal('loyaltyPointsPerRs', text)} />
        </Field>
        <Field label="Redemption value per point (Rs)" hint="What each point is worth at checkout.">
          <StoredFigure disabled={isOff} stored={redeemValue} onStore={(text) => setVal('loyaltyRedeemValue', text)} />
        </Field>
      </div>
    </Panel>
  );
}
