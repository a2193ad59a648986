import type { FunctionComponent, ReactElement } from 'react';
import { pageFor, type NavKey, type Navigate } from '#data/navigation/nav';
import { mayOpen, moduleForNavKey } from '#data/rights/navRights';
import type { Rights } from '#data/rights/rights';
import { isDesktopBuild } from '#device/build';
import { onFirstUse } from '#kit';
import { CheckoutPage } from '#pages/checkout/CheckoutPage';
import { LEDGER_DOC_KEYS, NON_LEDGER_DOC_KEYS } from '#shared/records/documents';
import { HistoryGate } from './HistoryGate';
import { PageBoundary } from './PageBoundary';
import { PermissionLockedNotice } from './PermissionLockedNotice';
import { PlaceholderPage } from './PlaceholderPage';

interface Route {
  pageKey: NavKey;
  /** The page's name on the menu entry or link that opened it. */
  label: string;
  onNavigate: Navigate;
}

const DocumentListPage = onFirstUse(async () => (await import('#pages/documents/DocumentListPage')).DocumentListPage);
const GrowPage = onFirstUse(async () => (await import('#pages/profile/GrowPage')).GrowPage);
const UtilitiesPage = onFirstUse(async () => (await import('#pages/utilities/UtilitiesPage')).UtilitiesPage);
const Utility = ({ pageKey, label }: Route) => <UtilitiesPage utilKey={pageKey} title={label} />;
const Growth = ({ pageKey, label }: Route) => <GrowPage growKey={pageKey} title={label} />;

/** The page of each key. All but the checkout load on first use. A key without an entry shows a placeholder. */
const PAGES: Partial<Record<NavKey, FunctionComponent<Route>>> = {
  home: onFirstUse(async () => (await import('#pages/home/Home')).Home),
  tavo: () => <CheckoutPage />,
  'party-details': onFirstUse(async () => (await import('#pages/parties/PartiesPage')).PartiesPage),
  loyalty: onFirstUse(async () => (await import('#pages/parties/LoyaltyPage')).LoyaltyPage),
  ...Object.fromEntries(
    [...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS].map((docKey) => [docKey, () => <DocumentListPage docKey={docKey} />]),
  ),
  items: onFirstUse(async () => (await import('#pages/items/ItemsPage')).ItemsPage),
  expenses: onFirstUse(async () => (await import('#pages/money/expenses/ExpensesPage')).ExpensesPage),
  'bank-accounts': onFirstUse(async () => (await import('#pages/money/bank/BankAccountsPage')).BankAccountsPage),
  'cash-in-hand': onFirstUse(async () => (await import('#pages/money/cash/CashInHandPage')).CashInHandPage),
  cheques: onFirstUse(async () => (await import('#pages/money/cheques/ChequesPage')).ChequesPage),
  'loan-accounts': onFirstUse(async () => (await import('#pages/money/loans/LoanAccountsPage')).LoanAccountsPage),
  'profile-manager': Growth,
  marketing: Growth,
  'online-store': Growth,
  'whatsapp-bot': Growth,
  profile: onFirstUse(async () => (await import('#pages/profile/ProfilePage')).ProfilePage),
  tickets: onFirstUse(async () => (await import('#pages/profile/tickets/TicketsPage')).TicketsPage),
  reports: onFirstUse(async () => (await import('#pages/reports/ReportsPage')).ReportsPage),
  'sync-share': onFirstUse(async () => (await import('#pages/sync/SyncShare')).SyncShare),
  'auto-backup': onFirstUse(async () => (await import('#pages/backup/AutoBackup')).AutoBackup),
  'backup-computer': onFirstUse(async () => (await import('#pages/backup/BackupComputer')).BackupComputer),
  'backup-drive': onFirstUse(async () => (await import('#pages/backup/BackupDrive')).BackupDrive),
  'restore-backup': onFirstUse(async () => (await import('#pages/backup/RestoreBackup')).RestoreBackup),
  'import-data': Utility,
  'barcode-gen': Utility,
  'update-bulk': Utility,
  'export-data': Utility,
  'verify-data': Utility,
  'close-year': Utility,
  settings: onFirstUse(async () => (await import('#pages/settings/SettingsPage')).SettingsPage),
};

/** The pages that read nothing of the history, and so never wait for it. */
const WITHOUT_HISTORY: readonly NavKey[] = [
  'tavo',
  'profile',
  'tickets',
  'profile-manager',
  'online-store',
  'whatsapp-bot',
  'sync-share',
  'auto-backup',
  'backup-computer',
  'backup-drive',
  'restore-backup',
  'barcode-gen',
  'update-bulk',
  'settings',
];

export const readsHistory = (key: NavKey): boolean => !WITHOUT_HISTORY.includes(pageFor(key));

/** The page of a key, or a notice that the user's role may not view it. Without `permissions` every page opens. */
export function renderRoute(
  key: NavKey,
  label: string,
  onNavigate: Navigate,
  permissions?: Pick<Rights, 'can' | 'activeRole'>,
): ReactElement {
  const resolved = pageFor(key);
  const module = moduleForNavKey(resolved);
  // The home page is open to every role, so that there is always a page to return to.
  if (permissions && module !== 'dashboard' && !mayOpen(resolved, permissions.can)) {
    return (
      <PermissionLockedNotice
        featureLabel={label || 'this page'}
        roleName={permissions.activeRole.name}
        onNavigate={onNavigate}
      />
    );
  }
  const Page = PAGES[resolved];
  const content = Page ? (
    <Page pageKey={resolved} label={label} onNavigate={onNavigate} />
  ) : (
    <PlaceholderPage title={label} onNavigate={resolved === 'home' ? undefined : onNavigate} />
  );
  const mayRestore = isDesktopBuild() && (permissions?.can('sync', 'edit') ?? true);
  const toBackups = mayRestore ? () => onNavigate('restore-backup', 'Restore Backup') : undefined;
  // With a `key` of its own, no page takes over the search and selection of another one that shares its component.
  return (
    <PageBoundary key={resolved}>
      {readsHistory(resolved) ? <HistoryGate onRestore={toBackups}>{content}</HistoryGate> : content}
    </PageBoundary>
  );
}
