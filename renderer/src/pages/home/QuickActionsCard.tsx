/*
 * Shows a grid of buttons that lead to other pages, cut down to what the user may do. A fixed list
 * gives each button its target and the right it needs, and the permissions decide at each render
 * which of them stay. A click passes the target's key on together with the label that findLabel
 * has for it, which need not be the text on the button.
 */
import type { ReactElement } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import {
  AddRegular,
  BuildingBankRegular,
  CubeRegular,
  DataBarVerticalRegular,
  PeopleRegular,
  ReceiptMoneyRegular,
} from '@fluentui/react-icons';
import { findLabel, type NavKey, type Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { useT } from '#data/translations/useT';
import { Panel, Title } from '#kit/page/cards';

interface QuickAction {
  label: string;
  icon: ReactElement;
  navKey: NavKey;
  /** What the action is for, beside looking at the page. */
  right: 'add' | 'view';
}

/**
 * The buttons appear in this order. The navKey also serves as the React key, so two actions can't
 * lead to the same one.
 */
const QUICK_ACTIONS: readonly QuickAction[] = [
  { label: 'New Sale', icon: <ReceiptMoneyRegular />, navKey: 'tavo', right: 'add' },
  { label: 'New Item', icon: <CubeRegular />, navKey: 'items', right: 'add' },
  { label: 'New Party', icon: <PeopleRegular />, navKey: 'party-details', right: 'add' },
  { label: 'Reports', icon: <DataBarVerticalRegular />, navKey: 'reports', right: 'view' },
  { label: 'Cash', icon: <AddRegular />, navKey: 'cash-in-hand', right: 'view' },
  { label: 'Bank', icon: <BuildingBankRegular />, navKey: 'bank-accounts', right: 'view' },
];

const useStyles = makeStyles({
  grid: { display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: tokens.spacingHorizontalS },
  action: {
    justifyContent: 'flex-start',
    minWidth: 0,
    height: '44px',
    paddingInline: tokens.spacingHorizontalS,
    textAlign: 'left',
  },
});

/** The ways into the pages that a shop needs first. */
export function QuickActionsCard({ onNavigate }: { onNavigate: Navigate }) {
  const styles = useStyles();
  const t = useT();
  const { canForNavKey } = usePermissions();
  // An action has to pass both checks: the page itself must be open to the user, and so must the
  // right named beside it. Who may look at the items but not add any doesn't get New Item.
  const actions = QUICK_ACTIONS.filter(({ navKey, right }) => canForNavKey(navKey) && canForNavKey(navKey, right));
  // Without this, a user with none of the rights would see a title above an empty grid.
  if (actions.length === 0) return null;
  return (
    <Panel>
      <Title>{t('Quick Actions')}</Title>
      <div className={styles.grid}>
        {actions.map(({ label, icon, navKey }) => (
          <Button
            key={navKey}
            className={styles.action}
            icon={icon}
            onClick={() => onNavigate(navKey, findLabel(navKey))}
          >
            {t(label)}
          </Button>
        ))}
      </div>
    </Panel>
  );
}
