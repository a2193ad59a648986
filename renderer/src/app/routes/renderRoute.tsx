import type { ReactElement } from 'react';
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
  key: NavKey;
  /** The page's name on the menu entry or link that opened it. */
  label: string;
  onNavigate: Navigate;
}

const PartiesPage = onFirstUse(async () => (await import('#pages/parties/PartiesPage')).PartiesPage);
const LoyaltyPage = onFirstUse(async () => (await import('#pages/parties/LoyaltyPage')).LoyaltyPage);
const DocumentListPage = onFirstUse(async () => (await import('#pages/documents/DocumentListPage')).DocumentListPage);
const ItemsPage = onFirstUse(async () => (await import('#pages/items/ItemsPage')).ItemsPage);
const ExpensesPage = onFirstUse(async () => (await import('#pages/money/expenses/ExpensesPage')).ExpensesPage);
const BankAccountsPage = onFirstUse(async () => (await import('#pages/money/bank/BankAccountsPage')).BankAccountsPage);
const CashInHandPage = onFirstUse(async () => (await import('#pages/money/cash/CashInHandPage')).CashInHandPage);
const ChequesPage = onFirstUse(async () => (await import('#pages/money/cheques/ChequesPage')).ChequesPage);
const LoanAccountsPage = onFirstUse(async () => (await import('#pages/money/loans/LoanAccountsPage')).LoanAccountsPage);
const SyncShare = onFirstUse(async () => (await import('#pages/sync/SyncShare')).SyncShare);
const SettingsPage = onFirstUse(async () => (await import('#pages/settings/SettingsPage')).SettingsPage);
const ProfilePage = onFirstUse(async () => (await import('#pages/profile/ProfilePage')).ProfilePage);
const TicketsPage = onFirstUse(async () => (await import('#pages/profile/tickets/TicketsPage')).TicketsPage);
const GrowPage = onFirstUse(async () => (await import('#pages/profile/GrowPage')).GrowPage);
const Home = onFirstUse(async () => (await import('#pages/home/Home')).Home);
const ReportsPage = onFirstUse(async () => (await import('#pages/reports/ReportsPage')).ReportsPage);
const AutoBackup = onFirstUse(async () => (await import('#pages/backup/AutoBackup')).AutoBackup);
const BackupComputer = onFirstUse(async () => (await import('#pages/backup/BackupComputer')).BackupComputer);
const BackupDrive = onFirstUse(async () => (await import('#pages/backup/BackupDrive')).BackupDrive);
const RestoreBackup = onFirstUse(async () => (await import('#pages/backup/RestoreBackup')).RestoreBackup);
const UtilitiesPage = onFirstUse(async () => (await import('#pages/utilities/UtilitiesPage')).UtilitiesPage);
const utilitiesPage = ({ key, label }: Route) => <UtilitiesPage utilKey={key} title={label} />;
const growPage = ({ key, label }: Route) => <GrowPage growKey={key} title={label} />;

/** The page of each key. All but the checkout load on first use. A key without an entry shows a placeholder. */
const PAGES: Partial<Record<NavKey, (route: Route) => ReactElement>> = {
  home: ({ onNavigate }) => <Home onNavigate={onNavigate} />,
  tavo: () => <CheckoutPage />,
  'party-details': ({ onNavigate }) => <PartiesPage onNavigate={onNavigate} />,
  loyalty: () => <LoyaltyPage />,
  ...Object.fromEntries(
    [...LEDGER_DOC_KEYS, ...NON_LEDGER_DOC_KEYS].map((docKey) => [docKey, () => <DocumentListPage docKey={docKey} />]),
  ),
  items: () => <ItemsPage />,
  expenses: () => <ExpensesPage />,
  'bank-accounts': () => <BankAccountsPage />,
  'cash-in-hand': () => <CashInHandPage />,
  cheques: () => <ChequesPage />,
  'loan-accounts': () => <LoanAccountsPage />,
  'profile-manager': growPage,
  marketing: growPage,
  'online-store': growPage,
  'whatsapp-bot': growPage,
  profile: () => <ProfilePage />,
  tickets: () => <TicketsPage />,
  reports: () => <ReportsPage />,
  'sync-share': () => <SyncShare />,
  'auto-backup': () => <AutoBackup />,
  'backup-computer': () => <BackupComputer />,
  'backup-drive': () => <BackupDrive />,
  'restore-backup': () => <RestoreBackup />,
  'import-data': utilitiesPage,
  'barcode-gen': utilitiesPage,
  'update-bulk': utilitiesPage,
  'export-data': utilitiesPage,
  'verify-data': utilitiesPage,
  'close-year': utilitiesPage,
  settings: () => <SettingsPage />,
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
  const page =
    PAGES[resolved] ??
    (() => <PlaceholderPage title={label} onNavigate={resolved === 'home' ? undefined : onNavigate} />);
  const content = page({ key: resolved, label, onNavigate });
  const mayRestore = isDesktopBuild() && (permissions?.can('sync', 'edit') ?? true);
  const toBackups = mayRestore ? () => onNavigate('restore-backup', 'Restore Backup') : undefined;
  // With a `key` of its own, no page takes over the search and selection of another one that shares its component.
  return (
    <PageBoundary key={resolved}>
      {readsHistory(resolved) ? <HistoryGate onRestore={toBackups}>{content}</HistoryGate> : content}
    </PageBoundary>
  );
}
