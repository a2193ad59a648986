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
import type { NavKey, Navigate } from '#data/navigation/nav';
import { usePermissions } from '#data/rights/usePermissions';
import { useT } from '#data/translations/useT';
import { Panel, Title } from '#kit/page/cards';

interface QuickAction {
  label: string;
  icon: ReactElement;
  navKey: NavKey;
  navLabel: string;
  /** What the action is for, beside looking at the page. */
  right: 'add' | 'view';
}

const QUICK_ACTIONS: readonly QuickAction[] = [
  { label: 'New Sale', icon: <ReceiptMoneyRegular />, navKey: 'tavo', navLabel: 'TAVO', right: 'add' },
  { label: 'New Item', icon: <CubeRegular />, navKey: 'items', navLabel: 'Items', right: 'add' },
  { label: 'New Party', icon: <PeopleRegular />, navKey: 'party-details', navLabel: 'Party Details', right: 'add' },
  { label: 'Reports', icon: <DataBarVerticalRegular />, navKey: 'reports', navLabel: 'Reports', right: 'view' },
  { label: 'Cash', icon: <AddRegular />, navKey: 'cash-in-hand', navLabel: 'Cash In Hand', right: 'view' },
  { label: 'Bank', icon: <BuildingBankRegular />, navKey: 'bank-accounts', navLabel: 'Bank Accounts', right: 'view' },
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
  const actions = QUICK_ACTIONS.filter(({ navKey, right }) => canForNavKey(navKey) && canForNavKey(navKey, right));
  if (actions.length === 0) return null;
  return (
    <Panel>
      <Title>{t('Quick Actions')}</Title>
      <div className={styles.grid}>
        {actions.map(({ label, icon, navKey, navLabel }) => (
          <Button key={navKey} className={styles.action} icon={icon} onClick={() => onNavigate(navKey, navLabel)}>
            {t(label)}
          </Button>
        ))}
      </div>
    </Panel>
  );
}
