/*
 * Holds the wording and the order of the tours, under the keys by which pages find them. The lists
 * are put together once, when the module loads, from shared steps, from makers that fill in a
 * noun, and from steps written on the spot. `tourKeyFor` picks the key and falls back to
 * `_default`, while "doc-list" stands for many pages, so neither entry can go. `visibleSteps` then
 * keeps the steps that have a visible control or no `sel` at all. An opening without `sel`
 * therefore shows even where none of the controls that follow it can be found.
 */
import {
  S_ADD_POS,
  S_DATA_GRID,
  S_DETAIL_ACTIONS,
  S_GRID_PRINT,
  S_LIST_ITEMS,
  S_LIST_SEARCH,
  S_LIST_SORT,
  S_NAV,
  S_NAV_PHONE,
  S_PAGE_ADD,
  S_PAGE_GEAR,
  S_PAGE_MENU,
  S_PROFILE,
  S_QUICK_ADD,
  S_SEARCH,
  S_SUMMARY,
  S_TXN_TOOLBAR,
  S_UTIL_INTRO,
  T_GUIDE_END,
  type TourStep,
} from './steps';

/** How the tour of a page ends that has a list under a toolbar. */
const END_OF_LIST = [S_TXN_TOOLBAR, S_DATA_GRID, T_GUIDE_END];

/**
 * The words of a step without its control. `tourOf` takes two of these: the opening, which stays
 * without a `sel` and so shows in the middle of the window, and the content, which gets its `sel`
 * from the maker. The content is spread after that `sel`, so one in the text would win over it.
 * Leaving it out of the type makes the compiler refuse an object literal that brings its own.
 * `place` is left out as well, so both steps fall back to "auto".
 */
type TipText = Pick<TourStep, 'title' | 'body'>;

/** The tour of a page whose content is explained as a whole. */
const tourOf =
  (sel: string) =>
  (opening: TipText, content: TipText): TourStep[] => [opening, { sel, ...content }, T_GUIDE_END];
/**
 * The first call fixes only the control, and what comes back waits for the texts. The marketing
 * entry thus becomes three steps: "Marketing tools" in the middle of the window, "Choose and send"
 * at the element whose `data-tour` is `grow-content`, and "See it again" at the guide menu. A page
 * that uses this maker has to put that name on its content, or `visibleSteps` drops the middle
 * step. If several elements bear the name, the query takes the first in the document. Content that
 * leaves no room on any side gets its tip on the roomiest one, pushed back into the window and so
 * partly over the content.
 */
const grow = tourOf('grow-content');
/**
 * Differs from `grow` only in the control, so a step added in `tourOf` reaches the pages of both.
 * Mind the progress then, which is kept by a step's place and not by its title. Suppose places 0,
 * 1 and 2 of a tour are marked and `done` is true. With a fourth step, `done` stays true until the
 * next call of `markTourStepDone`, which looks for places 0 to 3, misses 3 and writes false. A
 * step put in the middle also takes over the mark of the one that stood there before.
 */
const sync = tourOf('sync-content');

/** The guided tours. Each page plays the steps whose controls it shows, so one list serves every size of window. */
export const TOURS = {
  // For screens with nothing to explain: the checklist of a new shop, and the notice that a page is locked.
  onboarding: [],

  home: [
    {
      title: 'Welcome to TAVO',
      body: 'This short tour shows you around. Go on with →, back with ←, and leave it with Esc.',
    },
    S_NAV,
    S_NAV_PHONE,
    S_SEARCH,
    S_ADD_POS,
    S_QUICK_ADD,
    {
      sel: 'home-kpis',
      title: 'How the shop stands',
      body: 'What your customers owe you, and what you owe your suppliers.',
    },
    {
      sel: 'home-chart',
      place: 'top',
      title: 'Your sales over time',
      body: 'The curve shows the sales of the period that you choose. Point at it to see its figures.',
    },
    {
      sel: 'home-widgets',
      place: 'left',
      title: 'More figures',
      body: 'Sales, cash, stock and more, which follow every sale. "Add Widget of Your Choice" lets you choose what stands here.',
    },
    {
      sel: 'home-reports',
      place: 'top',
      title: 'Reports',
      body: 'The reports that owners open most are one press away.',
    },
    S_PROFILE,
    T_GUIDE_END,
  ],

  'party-details': [
    {
      title: 'Your parties',
      body: 'Customers and suppliers stand here, each with their balance and every transaction.',
    },
    S_PAGE_ADD('Party'),
    S_PAGE_GEAR,
    S_PAGE_MENU,
    S_GRID_PRINT,
    S_LIST_SEARCH('party'),
    S_LIST_SORT,
    S_LIST_ITEMS('party'),
    S_DETAIL_ACTIONS,
    ...END_OF_LIST,
  ],
  loyalty: [
    { title: 'Loyalty Points', body: 'Reward repeat customers with a points program.' },
    {
      sel: 'loyalty-setup',
      title: 'Set it up',
      body: 'Define how points are earned per rupee and what each point is worth on redemption.',
    },
    S_GRID_PRINT,
    S_DATA_GRID,
    T_GUIDE_END,
  ],

  items: [
    { title: 'Your items', body: 'Everything that you sell stands here, with its prices and its stock.' },
    {
      sel: 'items-tabs',
      title: 'Products and more',
      body: 'Change between products and services here, and keep your categories, units and brands in order.',
    },
    S_PAGE_ADD('Item'),
    S_GRID_PRINT,
    S_LIST_SEARCH('item'),
    S_LIST_SORT,
    S_LIST_ITEMS('item'),
    S_DETAIL_ACTIONS,
    ...END_OF_LIST,
  ],

  'doc-list': [
    { title: 'Your documents', body: 'This page lists every document of this kind, and is where you write new ones.' },
    {
      sel: 'doc-add',
      title: 'Write a new one',
      body: 'This button opens an empty document. You can have several open at once.',
    },
    S_SUMMARY,
    S_TXN_TOOLBAR,
    S_DATA_GRID,
    S_ADD_POS,
    T_GUIDE_END,
  ],
  'txn-form': [
    { title: 'Create a document', body: 'Fill it in from top to bottom: the items, the party, the money.' },
    {
      sel: 'txn-tabs',
      title: 'Work on several at once',
      body: 'Each tab is a document of its own. Press + to begin another while this one waits.',
    },
    {
      sel: 'txn-barcode',
      title: 'Add items fast',
      body: 'Scan an item or type its name to add it. The number and the date of the document stand beside it.',
    },
    {
      sel: 'txn-party',
      title: 'Party & payment',
      body: 'Choose the party and how it is paid. The first line of the list adds a new party.',
    },
    {
      sel: 'txn-settings',
      place: 'left',
      title: 'Invoice settings',
      body: 'Choose how items are found, what the table shows and whether documents print by themselves.',
    },
    {
      sel: 'txn-items-table',
      place: 'top',
      title: 'Line items',
      body: 'Change quantity, price and discount right in the table. The totals follow as you type.',
    },
    {
      sel: 'txn-totals',
      place: 'left',
      title: 'Discount, tax & balance',
      body: 'Enter a discount and what was paid. The balance is what remains open.',
    },
    {
      sel: 'txn-save',
      place: 'top',
      title: 'Save when ready',
      body: '"Save" stores the document and closes it. "Save & New" goes straight on to the next.',
    },
  ],

  expenses: [
    {
      title: 'Your expenses',
      body: 'Add a category first, such as rent or wages, and then enter what the shop spends on it.',
    },
    S_PAGE_ADD('Expense'),
    S_LIST_SEARCH('category'),
    S_LIST_ITEMS('expense category'),
    ...END_OF_LIST,
  ],
  'bank-accounts': [
    { title: 'Your bank accounts', body: 'See what is in each account, and what came in and went out.' },
    S_PAGE_ADD('Account'),
    S_GRID_PRINT,
    S_LIST_ITEMS('account'),
    S_DETAIL_ACTIONS,
    ...END_OF_LIST,
  ],
  'cash-in-hand': [
    { title: 'Your cash', body: 'This page says how much cash the shop should hold right now.' },
    S_SUMMARY,
    {
      sel: 'page-add',
      title: 'Adjust the cash',
      body: 'Does the drawer hold more or less than shown here? Enter the difference with this button.',
    },
    ...END_OF_LIST,
  ],
  cheques: [
    { title: 'Your cheques', body: 'Keep an eye on the cheques that you took and wrote until the money has moved.' },
    S_PAGE_ADD('Cheque'),
    S_SUMMARY,
    ...END_OF_LIST,
  ],
  'loan-accounts': [
    { title: 'Your loans', body: 'See what you still owe on each loan, and enter what you pay back.' },
    S_PAGE_ADD('Loan Account'),
    S_GRID_PRINT,
    S_LIST_ITEMS('loan'),
    {
      ...S_DETAIL_ACTIONS,
      title: 'Pay it back',
      body: '"Make Payment" enters what you pay back of the selected loan, and "Add Charges" what it costs you on top.',
    },
    ...END_OF_LIST,
  ],

  reports: [
    { title: 'Your reports', body: 'Sales, profit, taxes, stock: every report is made fresh from your books.' },
    {
      sel: 'reports-list',
      place: 'right',
      title: 'Choose a report',
      body: 'Select a report in this list to open it.',
    },
    {
      sel: 'reports-range',
      title: 'Choose the period',
      body: 'Say which days the report covers.',
    },
    ...END_OF_LIST,
  ],
  settings: [
    { title: 'Your settings', body: 'Make TAVO work the way your shop does. Every change counts at once.' },
    {
      sel: 'settings-list',
      place: 'right',
      title: 'Choose a category',
      body: 'The settings are sorted by subject. Begin with taxes, printing and the general ones.',
    },
    {
      sel: 'settings-detail',
      place: 'left',
      title: 'Change what you need',
      body: 'The settings of the category stand here.',
    },
    T_GUIDE_END,
  ],

  tavo: [
    {
      title: 'The checkout',
      body: 'Scan, take the money, save: that is a sale. The scanner works all the time, even now.',
    },
    {
      sel: 'pos-barcode',
      title: 'Add items',
      body: 'Scan a barcode or type the name of an item. Each scan puts one more into the sale.',
    },
    {
      sel: 'pos-party',
      title: 'Customer and payment',
      body: 'Choose the customer and how they pay. Selling on credit needs a name.',
    },
    {
      sel: 'pos-settings',
      place: 'left',
      title: 'Invoice settings',
      body: 'Choose which columns and fields the checkout shows.',
    },
    {
      sel: 'pos-items-table',
      place: 'top',
      title: 'The sale so far',
      body: 'Change quantity, price and discount right in the table, or take a row out again.',
    },
    {
      sel: 'pos-totals',
      place: 'left',
      title: 'The money',
      body: 'Enter what the customer gives you, and see the change to hand back.',
    },
    {
      sel: 'pos-save',
      place: 'top',
      title: 'Finish the sale',
      body: '"Save" stores the sale, with its receipt if you print them, and begins the next one. "Cancel" empties it without asking.',
    },
    T_GUIDE_END,
  ],

  profile: [
    { title: 'Your profile', body: 'This page shows your account as the shop knows it.' },
    { sel: 'profile-header', title: 'You', body: 'Your name, how to reach you, and your role.' },
    {
      sel: 'profile-grid',
      place: 'top',
      title: 'Account details',
      body: 'The details of your account and of the business, and what you are allowed to do.',
    },
    T_GUIDE_END,
  ],
  'profile-manager': grow(
    { title: 'Your business profile', body: 'Name, address and phone number of the shop, as your customers see them.' },
    { title: 'Fill it in', body: 'Enter the details of the shop and save them. They are printed on every bill.' },
  ),
  marketing: grow(
    { title: 'Marketing tools', body: 'Greet your customers and tell them what is new in the shop.' },
    { title: 'Choose and send', body: 'Pick a card, make it your own and share it.' },
  ),
  'online-store': grow(
    { title: 'Online store', body: 'Your shop on the internet, with the items that you have here.' },
    { title: 'What it will do', body: 'See here what the online store has to offer.' },
  ),
  'whatsapp-bot': grow(
    { title: 'WhatsApp bot', body: 'An assistant that answers your customers when you have no hand free.' },
    { title: 'What it will do', body: 'See here what the bot has to offer.' },
  ),

  'sync-share': sync(
    { title: 'Sync & Share', body: 'Use the same books on several computers, together with your staff.' },
    { title: 'Turn it on', body: 'Switch the sync on, then say who else may sign in and what they may do.' },
  ),
  'auto-backup': sync(
    {
      title: 'Auto Backup',
      body: 'TAVO copies your books by itself. A copy on a USB stick or another disk is left when this computer breaks.',
    },
    { title: 'Choose when', body: 'Switch it on and say how often a backup is made.' },
  ),
  'backup-computer': sync(
    { title: 'Backup To Computer', body: 'Keep a copy of your books in a file of your own.' },
    { title: 'Make a backup', body: 'Choose a folder, best on another disk, and press "Backup Now".' },
  ),
  'backup-drive': sync(
    { title: 'Backup To Drive', body: 'Keep a copy of your books in your own Google Drive.' },
    { title: 'Connect your Drive', body: 'Sign in once, and every backup can go there.' },
  ),
  'restore-backup': sync(
    { title: 'Restore Backup', body: 'Bring your books back from a backup.' },
    {
      title: 'Choose the backup',
      body: 'Choose a file, or one of the backups listed here. It takes the place of the books you have now.',
    },
  ),

  'import-data': S_UTIL_INTRO('Import Data', 'Bring your items and parties over from a spreadsheet.'),
  'export-data': S_UTIL_INTRO(
    'Export Data',
    'Take your books with you as a spreadsheet, for yourself or your accountant.',
  ),
  'update-bulk': S_UTIL_INTRO('Update Items In Bulk', 'Change the prices or details of many items in one go.'),
  'verify-data': S_UTIL_INTRO('Verify My Data', "Let TAVO look for cash, balances and stock that don't add up."),
  'close-year': S_UTIL_INTRO('Close Financial Year', 'Close a year, so that nobody changes its entries any more.'),
  'barcode-gen': [
    { title: 'Barcode Generator', body: 'Print labels for items that have no barcode of their own.' },
    {
      sel: 'barcode-form',
      place: 'right',
      title: 'Choose the labels',
      body: 'Choose an item, how many labels you need, and what stands on them.',
    },
    {
      sel: 'barcode-preview',
      place: 'left',
      title: 'See them first',
      body: 'This is how the labels will come out of the printer.',
    },
    T_GUIDE_END,
  ],

  _default: [
    {
      title: 'Look around',
      body: 'Explore this page at your own pace. The Guide menu at the top has a tour for most pages.',
    },
    T_GUIDE_END,
  ],
} satisfies Record<string, TourStep[]>;

/**
 * Follows the table, so a new entry is a valid key at once. This works because `satisfies` checks
 * each entry as a list of steps and still keeps the exact key names. With the annotation
 * `Record<string, TourStep[]>` this type would be any string, and the compiler would no longer
 * check the "doc-list" and "_default" that `tourKeyFor` returns. Those two cannot be renamed
 * unnoticed, but the others can: a page whose key is not found here raises no error and plays
 * `_default`. When a page's key changes, change its entry with it.
 */
export type TourKey = keyof typeof TOURS;
