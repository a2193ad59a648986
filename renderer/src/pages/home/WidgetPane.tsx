/*
 * Lists figures from the books in a side pane and lets the user add or remove some through a
 * dialog. Rights narrow the widgets to those on offer, the user's choice narrows them further, and
 * only what is left gets computed. The dialog changes the choice alone; the list follows from it.
 */
import { useMemo, useState } from 'react';
import { Button, makeStyles, mergeClasses, tokens, typographyStyles } from '@fluentui/react-components';
import { AddRegular } from '@fluentui/react-icons';
import { toggled } from '#basics/toggled';
import { useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { LINE, useResponsiveLayout } from '#kit';
import { Caption, Panel, Row } from '#kit/page/cards';
import { AddWidgetDialog } from './AddWidgetDialog';
import { wholeRs } from './amounts';
import { PINNED } from './pageHeight';
import { WIDGETS, computeWidgets, widgetsFor, type DashboardWidget } from './widgets';

/**
 * The entries desktop and tablet are looked up by the name of the layout, so they have to keep the
 * names that useResponsiveLayout gives. A phone has no entry, and there the pane isn't pinned.
 */
const useStyles = makeStyles({
  pane: { flexShrink: 0, gap: 0, padding: 0 },
  desktop: { ...PINNED, width: '330px' },
  tablet: { ...PINNED, width: '280px' },
  list: {
    flex: '1 1 auto',
    minHeight: 0,
    margin: 0,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL} 0`,
    overflowY: 'auto',
    listStyleType: 'none',
  },
  widget: {
    padding: `${tokens.spacingVerticalS} 0`,
    borderBottom: LINE,
    ':last-child': { borderBottomStyle: 'none' },
  },
  head: { justifyContent: 'space-between' },
  value: typographyStyles.subtitle2,
  add: {
    justifyContent: 'space-between',
    flexShrink: 0,
    margin: tokens.spacingHorizontalS,
    paddingInline: tokens.spacingHorizontalS,
  },
});

/** The figures that the user wants to see. The choice lasts as long as the page is open. */
export function WidgetPane() {
  const styles = useStyles();
  const { layout } = useResponsiveLayout();
  const rights = usePermissions();
  // Keeps the same array while the rights are the same object, so that the memo of the added
  // widgets holds too.
  const offered = useMemo(() => widgetsFor(rights), [rights]);
  // Starts with the widgets that aren't extras, whatever the rights are. The rights are applied
  // afterwards, so a widget that becomes allowed while the page is open shows up without being
  // chosen again.
  const [chosen, setAdded] = useState<readonly DashboardWidget[]>(WIDGETS.filter(({ isExtra }) => !isExtra));
  // Compares by identity, which works because widgetsFor hands out the very objects of WIDGETS.
  // Copies would never match.
  const added = useMemo(() => chosen.filter((widget) => offered.includes(widget)), [chosen, offered]);
  // The order of choosing doesn't matter here, as computeWidgets goes through WIDGETS. The names
  // after the dependencies are the parts of the books that the figures draw on; a widget that
  // counts something else needs its part added.
  const widgets = useFromBooks(
    () => computeWidgets(added),
    [added],
    'ledger',
    'parties',
    'items',
    'unitConversions',
    'bankAccounts',
    'cashTxns',
    'expenseCategories',
  );
  const [isChoosing, setIsChoosing] = useState(false);

  // Has to stay below the hooks, which must run in the same order at each render.
  if (offered.length === 0) return null;
  return (
    <Panel className={mergeClasses(styles.pane, layout !== 'phone' && styles[layout])} data-tour="home-widgets">
      <ul className={styles.list}>
        {widgets.map(({ key, label, meta, value }) => (
          <li key={key} className={styles.widget}>
            <Row className={styles.head}>
              {label}
              <Caption>{meta}</Caption>
            </Row>
            <div className={styles.value}>{wholeRs(value)}</div>
          </li>
        ))}
      </ul>
      <Button
        appearance="subtle"
        icon={<AddRegular />}
        iconPosition="after"
        className={styles.add}
        onClick={() => setIsChoosing(true)}
      >
        Add Widget of Your Choice
      </Button>
      <AddWidgetDialog
        open={isChoosing}
        onOpenChange={setIsChoosing}
        offered={offered}
        added={added}
        onToggle={(widget) => setAdded((was) => toggled(was, widget))}
      />
    </Panel>
  );
}
