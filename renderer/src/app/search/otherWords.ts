import type { NavKey } from '#data/navigation/nav';

/** What people call a page, beside its name. Nouns in the plural, since a search finds the start of a word. */
export const OTHER_WORDS: Partial<Record<NavKey, string>> = {
  home: 'dashboard overview start',
  'party-details':
    'customers clients suppliers vendors contacts khata hisaab udhar udhaar debts credit owed owes opening balances گاہک کھاتہ ادھار',
  items:
    'products goods articles stock inventory prices lists services wholesale dozens units categories brands waste wastage spoiled expired takes counts adjust damaged sku',
  'sale-invoices': 'bills receipts sales sold credit reprint بل رسید',
  estimate: 'quotes offers',
  'delivery-challan': 'notes',
  'payment-in': 'received take money collect customers advances',
  'sale-return': 'refunds returned exchanges',
  tavo: 'pos checkout till counter selling cash registers',
  'purchase-bills': 'buying bought supplier invoices',
  'payment-out': 'paid suppliers',
  expenses: 'rent salary salaries wages electricity costs bills kharcha خرچہ کرایہ تنخواہ',
  'purchase-return': 'returned goods suppliers',
  'profile-manager': 'shop name address phone logo company business card',
  'cash-in-hand': 'drawer cashbook close the day shifts count petty',
  reports: 'profits figures totals accounts statements day ends daily books',
  'sync-share':
    'staff users cashiers salesmen employees workers roles permissions passwords logins second tills devices',
  'bank-accounts': 'deposits withdrawals transfers wallets easypaisa jazzcash',
  'backup-computer': 'usb stick copy save',
  'backup-drive': 'google cloud online',
  'restore-backup': 'recover lost bring back',
  'import-data': 'excel csv spreadsheets upload lists',
  'export-data': 'excel csv spreadsheets download lists',
  'barcode-gen': 'labels stickers tags',
  'update-bulk': 'change prices raise all',
  'verify-data': 'check errors mistakes wrong balances',
  'close-year': 'year ends books accounts lock',
  tickets: 'help contact problems complaints',
  settings: 'options preferences configuration',
};
