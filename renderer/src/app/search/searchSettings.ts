import { catLabel, SETTINGS_CATS, togglesOf, type SettingsCategoryKey } from '#data/navigation/settingsCategories';
import { byLabel } from './ranking';

interface SettingsSearchRow {
  category: SettingsCategoryKey;
  /** As the settings screen shows it. */
  label: string;
  /** Other words that a user might type, in lower case. */
  keywords: string;
}

export interface FoundSetting extends SettingsSearchRow {
  categoryLabel: string;
  score: number;
}

type LabelAndKeywords = readonly [label: string, keywords: string];

const APPEARANCE: readonly LabelAndKeywords[] = [
  ['Theme', 'dark light system mode appearance'],
  ['Accent Colour', 'accent color brand highlight appearance'],
  ['App Text Size', 'font size scale zoom appearance'],
];

const OTHERS: readonly (readonly [SettingsCategoryKey, readonly LabelAndKeywords[]])[] = [
  ['transaction', [['Allow Negative Stock', 'sell zero stock quantity']]],
  [
    'item',
    [
      ['Enable Item', 'products goods catalogue'],
      ['Barcode Scan', 'scanner camera code reader'],
      ['Stock Maintenance', 'inventory quantity on hand tracking'],
      ['Manufacturing', 'bill of materials bom recipe assembly'],
      ['Items Unit', 'measure piece kg box'],
      ['Default Unit', 'measure piece kg preset'],
      ['Item Category', 'group kind of product'],
      ['What do you sell?', 'products services both'],
      ['Description', 'item details note text'],
      ['Quantity', 'item count amount pieces'],
      ['MRP', 'maximum retail price'],
      ['Serial No./ IMEI No. etc', 'serial number imei phone tracking'],
      ['Batch No.', 'lot number tracking'],
      ['Exp Date', 'expiry expiration best before'],
      ['Mfg Date', 'manufacturing made on'],
      ['Model No.', 'model number variant'],
      ['Size', 'item dimensions small large'],
      ['Add Custom Fields', 'extra own additional field'],
    ],
  ],
  [
    'party',
    [
      ['Party Grouping', 'customer supplier group'],
      ['Shipping Address', 'delivery ship to'],
      ['Manage Party Status', 'active inactive customer supplier'],
      ['Enable Payment Reminder', 'due overdue collect remind'],
      ['Remind me for payment due in', 'due days overdue reminder'],
      ['Reminder Message', 'due text whatsapp sms'],
      ['Additional Field 1', 'custom extra own'],
      ['Additional Field 2', 'custom extra own'],
      ['Additional Field 3', 'custom extra own'],
      ['Additional Field 4', 'custom extra own'],
    ],
  ],
  [
    'txn-message',
    [
      ['Send via Personal WhatsApp', 'chat own number'],
      ['Send Message to Party', 'customer supplier sms whatsapp'],
      ['Send Transaction Update Message', 'edit change sms whatsapp'],
      ['Send Message Copy to Self', 'own number sms whatsapp'],
      ['Party Current Balance in Message', 'due outstanding sms whatsapp'],
      ['Web invoice link in Message', 'online bill url sms whatsapp'],
      ['Send Automatic Message for:', 'sale purchase payment order'],
      ['Transaction Type :', 'message template kind'],
    ],
  ],
  [
    'taxes',
    [
      ['Tax Rates', 'gst vat rate add tax'],
      ['Tax Group', 'combined tax group'],
    ],
  ],
  ['hardware', [['Printer Quick Setup', 'pair printer bluetooth usb setup hardware default receipt invoice report']]],
  [
    'print',
    [
      ['Regular Printer', 'a4 laser inkjet document'],
      ['Thermal Printer', 'receipt 2 inch 3 inch 58mm 80mm print'],
      ['Theme Colour', 'color document design'],
      ['Make Thermal Printer Default', 'receipt preferred'],
      ['Make Regular Printer Default', 'a4 preferred'],
      ['Print repeat header in all pages', 'heading top every page'],
      ['Page Size', 'paper size a4 a5 letter 2 3 4 inch'],
      ['Printing Type', 'text graphic image'],
      ['Use Text Styling(Bold)', 'font strong'],
      ['Auto Cut Paper After Printing', 'cutter receipt'],
      ['Open Cash Drawer After Printing', 'till kick money'],
      ['Extra lines at the end', 'feed blank space receipt'],
      ['Number of copies', 'duplicate twice'],
      ['Company Name', 'business shop title'],
      ['Company Logo', 'business image picture'],
      ['Change Transaction Names >', 'rename document title'],
      ['S.No', 'serial row number column'],
      ['Units of Measurement', 'piece kg column'],
      ['Description', 'item details column'],
      ['Batch No.', 'lot number column'],
      ['Exp. Date', 'expiry column'],
      ['Mfg. Date', 'manufacturing column'],
      ['Total Item Quantity', 'count pieces sum'],
      ['Amount with Decimal', 'paisa cents rounding'],
      ['Received Amount', 'paid money'],
      ['Balance Amount', 'due unpaid'],
      ['Current Balance of Party', 'due outstanding customer'],
      ['Tax Details', 'gst vat breakdown'],
      ['You Saved', 'discount savings'],
      ['Print Amount with Grouping', 'thousands separator comma'],
      ['Amount in Words', 'words indian international'],
      ['Print Description', 'note remarks'],
      ['Print Terms and Conditions', 'policy footer'],
      ['Print Received by details', 'receiver name'],
      ['Print Delivered by details', 'driver name'],
      ['Print Signature Text', 'authorised signatory'],
      ['Payment Mode', 'cash bank cheque method'],
      ['Print Acknowledgement', 'slip proof'],
    ],
  ],
  [
    'hardware',
    [
      ['Printers', 'receipt printer hardware usb device'],
      ['Registered Receipt / Thermal Printers', 'add printer network usb bluetooth roll'],
    ],
  ],
  ['tax-integration', [['Integration Type', 'fbr pra srb fiscal tax authority pos id']]],
  [
    'shortcuts',
    [
      ['Navigation Shortcuts', 'keyboard hotkey accelerator custom menu navigate'],
      ['Go to Home', 'hotkey navigate home'],
      ['Go to Parties', 'hotkey navigate parties'],
      ['Go to Items', 'hotkey navigate items'],
      ['Go to Sale', 'hotkey navigate sale'],
      ['Go to Purchase & Expense', 'hotkey navigate purchase expense'],
      ['Go to Grow Your Business', 'hotkey navigate grow'],
      ['Go to Cash & Bank', 'hotkey navigate cash bank'],
      ['Go to Reports', 'hotkey navigate reports'],
      ['Go to Sync, Share & Backup', 'hotkey navigate sync share backup'],
      ['Go to Utilities', 'hotkey navigate utilities'],
      ['Open Settings', 'hotkey navigate settings'],
    ],
  ],
];

const rowsOf = (category: SettingsCategoryKey, rows: readonly LabelAndKeywords[]): SettingsSearchRow[] =>
  rows.map(([label, keywords]) => ({ category, label, keywords }));

/** The settings that the search finds, with the words by which it does. */
export const SETTINGS_SEARCH_INDEX: readonly SettingsSearchRow[] = [
  ...rowsOf('general', APPEARANCE),
  ...SETTINGS_CATS.flatMap(({ key }) =>
    rowsOf(
      key,
      togglesOf(key).map(({ label, sub }) => [label, sub]),
    ),
  ),
  ...OTHERS.flatMap(([category, rows]) => rowsOf(category, rows)),
];

const SEARCHED = SETTINGS_SEARCH_INDEX.map((row) => {
  const categoryLabel = catLabel(row.category);
  return {
    row,
    categoryLabel,
    label: row.label.toLowerCase(),
    text: `${row.label} ${row.keywords} ${categoryLabel}`.toLowerCase(),
  };
});

/** The settings in whose label, keywords or category every word of the query occurs, best first. */
export function searchSettings(query: string, limit = 12): FoundSetting[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return [];
  const terms = wanted.split(/\s+/);
  return SEARCHED.filter(({ text }) => terms.every((term) => text.includes(term)))
    .map(({ row, categoryLabel, label }) => ({ ...row, categoryLabel, score: scoreOf(wanted, label) }))
    .sort((a, b) => b.score - a.score || byLabel(a.label, b.label))
    .slice(0, limit);
}

function scoreOf(wanted: string, label: string): number {
  if (label === wanted) return 100;
  if (label.startsWith(wanted)) return 60;
  return label.includes(wanted) ? 40 : 10;
}
