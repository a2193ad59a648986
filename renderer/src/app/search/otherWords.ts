import type { NavKey } from '#data/navigation/nav';

/** What people call a page, beside its name. Nouns in the plural, since a search finds the start of a word. */
export const OTHER_WORDS: Partial<Record<NavKey, string>> = {
  home: 'dashboard overview start',
  'party-details':
    'customers clients suppliers vendors contacts khata udhar udhaar debts credit owed owes opening balances گاہک کھاتہ ادھار',
  items:
    'products goods articles stock inventory prices lists services wholesale dozens units categories brands waste wastage spoiled expired',
  'sale-invoices': 'bills receipts sales sold reprint بل رسید',
  estimate: 'quotes offers',
  'payment-in': 'received take money collect',
  'sale-return': 'refunds returned exchanges',
  tavo: 'pos checkout till counter selling',
  'purchase-bills': 'buying bought supplier invoices',
  'payment-out': 'paid suppliers',
  expenses: 'rent salary salaries wages costs bills kharcha خرچہ کرایہ تنخواہ',
  'purchase-return': 'returned goods suppliers',
  'profile-manager': 'shop name address phone logo company business card',
  'cash-in-hand': 'drawer cashbook close the day count',
  reports: 'profits figures totals accounts statements day ends books',
  'sync-share':
    'staff users cashiers salesmen employees workers roles permissions passwords logins second tills devices',
  'backup-computer': 'usb stick copy save',
  'import-data': 'excel csv spreadsheets upload lists',
  'export-data': 'excel csv spreadsheets download lists',
  'barcode-gen': 'labels stickers tags',
  'update-bulk': 'change prices raise all',
  tickets: 'help contact problems complaints',
  settings: 'options preferences configuration',
};
