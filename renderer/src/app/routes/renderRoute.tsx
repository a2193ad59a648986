/*
 * Turns a navigation key into the element to show. The key is first resolved to its page, then the
 * user's rights are checked, and only then is the page built, inside a gate that waits for the
 * history where the page reads it, and inside an error boundary around both. Kinds of documents
 * share one list page; the others come from a table. The rights check and the history check both
 * go by the resolved page, so several keys for one page are treated alike.
 */
import type { FunctionComponent, ReactElement } from 'react';
import { pageFor, type NavKey, type Navigate, type PageKey } from '#data/navigation/nav';
import { mayOpen, moduleForNavKey } from '#data/rights/navRights';
import type { Rights } from '#data/rights/rights';
import { isDesktopBuild } from '#device/build';
import { onFirstUse } from '#kit';
import { CheckoutPage } from '#pages/checkout/CheckoutPage';
import type { DocKey } from '#shared/records/documents';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { HistoryGate } from './HistoryGate';
import { PageBoundary } from './PageBoundary';
import { PermissionLockedNotice } from './PermissionLockedNotice';

type Page = FunctionComponent<{ onNavigate: Navigate }>;

const DocumentListPage = onFirstUse(async () => (await import('#pages/documents/DocumentListPage')).DocumentListPage);
/**
 * Narrows the type as well: after this test fails, contentOf may look the key up in PAGES, which
 * has no entries for documents.
 */
const isDocKey = (key: NavKey): key is DocKey => key in DOC_KINDS;

/** A utility as its tour finds it. */
function utility(load: () => Promise<FunctionComponent>): Page {
  // Made once for each utility and outside the returned component. Made inside it, each render
  // would yield a new component type, and React would remount the utility and lose its state.
  const Utility = onFirstUse(load);
  return () => (
    <div data-tour="util-header" style={{ height: '100%' }}>
      <Utility />
    </div>
  );
}

/** All but the checkout load on first use. */
const PAGES: Record<Exclude<PageKey, DocKey>, Page> = {
  home: onFirstUse(async () => (await import('#pages/home/Home')).Home),
  // Imported with this module, so opening the checkout never waits for code to load. The wrapper
  // takes no props, so the way to navigate isn't handed on.
  tavo: () => <CheckoutPage />,
  'party-details': onFirstUse(async () => (await import('#pages/parties/PartiesPage')).PartiesPage),
  loyalty: onFirstUse(async () => (await import('#pages/parties/LoyaltyPage')).LoyaltyPage),
  items: onFirstUse(async () => (await import('#pages/items/ItemsPage')).ItemsPage),
  expenses: onFirstUse(async () => (await import('#pages/money/expenses/ExpensesPage')).ExpensesPage),
  'bank-accounts': onFirstUse(async () => (await import('#pages/money/bank/BankAccountsPage')).BankAccountsPage),
  'cash-in-hand': onFirstUse(async () => (await import('#pages/money/cash/CashInHandPage')).CashInHandPage),
  cheques: onFirstUse(async () => (await import('#pages/money/cheques/ChequesPage')).ChequesPage),
  'loan-accounts': onFirstUse(async () => (await import('#pages/money/loans/LoanAccountsPage')).LoanAccountsPage),
  'profile-manager': onFirstUse(async () => (await import('#pages/profile/business/ProfileManager')).ProfileManager),
  marketing: onFirstUse(async () => (await import('#pages/profile/marketing/MarketingTools')).MarketingTools),
  'online-store': onFirstUse(async () => (await import('#pages/profile/showcase/showcases')).OnlineStore),
  'whatsapp-bot': onFirstUse(async () => (await import('#pages/profile/showcase/showcases')).WhatsAppBot),
  profile: onFirstUse(async () => (await import('#pages/profile/ProfilePage')).ProfilePage),
  tickets: onFirstUse(async () => (await import('#pages/profile/tickets/TicketsPage')).TicketsPage),
  reports: onFirstUse(async () => (await import('#pages/reports/ReportsPage')).ReportsPage),
  'sync-share': onFirstUse(async () => (await import('#pages/sync/SyncShare')).SyncShare),
  'auto-backup': onFirstUse(async () => (await import('#pages/backup/AutoBackup')).AutoBackup),
  'backup-computer': onFirstUse(async () => (await import('#pages/backup/BackupComputer')).BackupComputer),
  'backup-drive': onFirstUse(async () => (await import('#pages/backup/BackupDrive')).BackupDrive),
  'restore-backup': onFirstUse(async () => (await import('#pages/backup/RestoreBackup')).RestoreBackup),
  'import-data': utility(async () => (await import('#pages/utilities/importData/ImportDataPage')).ImportDataPage),
  'barcode-gen': onFirstUse(async () => (await import('#pages/utilities/labels/BarcodeGenerator')).BarcodeGenerator),
  'update-bulk': utility(async () => (await import('#pages/utilities/bulkUpdate/BulkUpdate')).BulkUpdate),
  'export-data': utility(async () => (await import('#pages/utilities/exportData/ExportDataPage')).ExportDataPage),
  'verify-data': utility(async () => (await import('#pages/utilities/verify/VerifyData')).VerifyData),
  'close-year': utility(async () => (await import('#pages/utilities/closeYear/CloseYear')).CloseYear),
  settings: onFirstUse(async () => (await import('#pages/settings/SettingsPage')).SettingsPage),
};

/**
 * Expects a key that has been through pageFor already.
 */
function contentOf(key: PageKey, onNavigate: Navigate): ReactElement {
  if (isDocKey(key)) return <DocumentListPage docKey={key} />;
  // The capital letter is needed, since JSX takes a lower-case name for an HTML tag.
  const Page = PAGES[key];
  return <Page onNavigate={onNavigate} />;
}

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

/**
 * A page that isn't in the list counts as reading the history, so a new page waits for it until it
 * is listed. As renderRoute passes a key that is resolved already, pageFor has to give a page's
 * own key back unchanged.
 */
export const readsHistory = (key: NavKey): boolean => !WITHOUT_HISTORY.includes(pageFor(key));

/** The page of a key, or a notice that the user's role may not view it. Without `permissions` every page opens. */
export function renderRoute(
  key: NavKey,
  label: string,
  onNavigate: Navigate,
  permissions?: Pick<Rights, 'can' | 'activeRole'>,
): ReactElement {
  // From here on only the resolved key counts. For instance, "sale" and "sale-invoices" lead to
  // the same page, and so get the same rights check and the same element key.
  const resolved = pageFor(key);
  const module = moduleForNavKey(resolved);
  // The home page is open to every role, so that there is always a page to return to.
  if (permissions && module !== 'dashboard' && !mayOpen(resolved, permissions.can)) {
    // Returns before any content is made, so a refused page neither mounts nor waits for the
    // history. The fallback covers callers that pass an empty label.
    return (
      <PermissionLockedNotice
        featureLabel={label || 'this page'}
        roleName={permissions.activeRole.name}
        onNavigate={onNavigate}
      />
    );
  }
  // This only describes the page. Nothing in it runs until the boundary and the gate render it, so
  // a page behind the gate does no work while the history is first loading.
  const content = contentOf(resolved, onNavigate);
  // Unknown rights allow this, just as they open every page. The default applies only where there
  // are no permissions at all; a refusal, being false, stays a refusal.
  const mayRestore = isDesktopBuild() && (permissions?.can('sync', 'edit') ?? true);
  // When this is undefined, the gate leaves out its button for restoring a backup.
  const toBackups = mayRestore ? () => onNavigate('restore-backup', 'Restore Backup') : undefined;
  // With a `key` of its own, no page takes over the search and selection of another one that shares its component.
  return (
    <PageBoundary key={resolved}>
      {readsHistory(resolved) ? <HistoryGate onRestore={toBackups}>{content}</HistoryGate> : content}
    </PageBoundary>
  );
}
