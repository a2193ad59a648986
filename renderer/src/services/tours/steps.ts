/**
 * Gives the tours their building blocks: the form of a step, ready steps for controls that recur
 * from page to page, and makers that work a noun or an opening into the text. All of it is plain
 * data: `anchorOf` turns `sel` into a query and `placeTip` reads `place`. A ready step is one
 * object that several tours may hold, so a change to it shows in each of them, and a variation has
 * to copy it by spread. "auto" and "center" name no side, so for a step with a control both take
 * the first side with room.
 */
export type TipPlace = 'bottom' | 'top' | 'right' | 'left' | 'auto' | 'center';

/** One tip of a guided tour. */
export interface TourStep {
  /** The `data-tour` of its control, or a selector that begins with ".", "#" or "[". Without one it is centred. */
  sel?: string;
  /** On which side of it the tip stands if there is room: below it, unless this says otherwise. */
  place?: TipPlace;
  /**
   * Serves as the heading, as the dialog's label and as the React key of the step's dot, so two
   * steps that show in one tour need different titles.
   */
  title: string;
  /**
   * Plain text: markup in it would show as typed. It stands in a polite live region, so screen
   * readers hear it change.
   */
  body: string;
}

// Steps that several tours share.

export const S_NAV: TourStep = {
  sel: 'nav',
  place: 'right',
  title: 'Find your way',
  body: 'All your pages are in this bar. Rest the mouse on one to see its name, or open the bar wide with the button at its top.',
};

/**
 * Has the title of `S_NAV` but another control. A tour may list both, since `visibleSteps` drops
 * the one whose control does not show.
 */
export const S_NAV_PHONE: TourStep = {
  sel: 'bottom-nav',
  place: 'top',
  title: 'Find your way',
  body: 'These tabs lead to the pages you use most. All others are in the menu at the top of the screen.',
};

export const S_SEARCH: TourStep = {
  sel: 'search',
  title: 'Search everything',
  body: 'Type a name, a bill number or the name of a page, and open what you were looking for. Ctrl+F brings you here.',
};

export const S_ADD_POS: TourStep = {
  sel: 'add-pos',
  title: 'Start selling',
  body: 'POS opens the checkout: scan the items, take the money, print the receipt.',
};

export const S_QUICK_ADD: TourStep = {
  sel: 'quick-add',
  title: 'Quick add',
  body: 'The shortest way to a new invoice, bill, party or item, whatever page you are on.',
};

export const S_PROFILE: TourStep = {
  sel: 'profile',
  title: 'Your account',
  body: 'See your profile here, and sign out when you hand the computer to somebody else.',
};

/**
 * It has a control like other steps, so where the menu is not visible `visibleSteps` drops it, and
 * the tour ends one step sooner.
 */
export const T_GUIDE_END: TourStep = {
  sel: 'guide',
  title: 'See it again',
  body: 'Choose "Take a tour" in this menu to see the tour of any page again. On the home page, its switch "Auto-show tours on new screens" turns them on and off.',
};

/**
 * Takes the noun with capitals, for the title, and lowers it for the body: "Loan Account" gives
 * "Add Loan Account" and "enter a new loan account".
 */
export const S_PAGE_ADD = (noun: string): TourStep => ({
  sel: 'page-add',
  title: `Add ${noun}`,
  body: `Press this button to enter a new ${noun.toLowerCase()}.`,
});

/**
 * The noun goes into the middle of a sentence as it is, so pass it in small letters and in the
 * singular.
 */
export const S_LIST_SEARCH = (noun: string): TourStep => ({
  sel: 'list-search',
  title: 'Search the list',
  body: `Type a part of the name, and the list shows each ${noun} that matches.`,
});

export const S_LIST_SORT: TourStep = {
  sel: 'list-sort',
  title: 'Sort and filter',
  body: 'Press a heading to sort the list by it, and once more to turn the order round. Where a funnel stands, it filters the list.',
};

export const S_LIST_ITEMS = (noun: string): TourStep => ({
  sel: 'list-items',
  place: 'right',
  title: `The ${noun} list`,
  body: 'Select a row to open its details.',
});

/**
 * The loan tour spreads this step and puts its own words over it. A new `sel` reaches that tour
 * too, new words do not.
 */
export const S_DETAIL_ACTIONS: TourStep = {
  sel: 'detail-actions',
  title: 'Edit or delete',
  body: 'Here you edit or delete what you selected in the list, if your role lets you.',
};

export const S_TXN_TOOLBAR: TourStep = {
  sel: 'txn-toolbar',
  title: 'Search, print and export',
  body: 'Find an entry among those shown, print them, or export them to Excel.',
};

export const S_GRID_PRINT: TourStep = {
  sel: 'grid-print',
  title: 'Print the list',
  body: 'Choose the paper, look at the first page, and print the list.',
};

export const S_DATA_GRID: TourStep = {
  sel: 'data-grid',
  place: 'top',
  title: 'Your entries',
  body: "In a wide window, press a heading to sort and drag its edge to resize. A row's menu, if it has one, does more with the entry.",
};

export const S_PAGE_MENU: TourStep = {
  sel: 'page-menu',
  title: 'More actions',
  body: 'Import and export the list here, or do something for many records at once.',
};

export const S_PAGE_GEAR: TourStep = {
  sel: 'page-gear',
  title: 'Settings of this page',
  body: 'This button leads to the settings, where you choose how this page works.',
};

export const S_SUMMARY: TourStep = {
  sel: 'summary',
  title: 'Totals at a glance',
  body: 'These figures add up the entries and follow every change at once.',
};

/** The tour of a page that is worked through from top to bottom. */
export const S_UTIL_INTRO = (title: string, body: string): TourStep[] => [
  { title, body },
  {
    sel: 'util-header',
    title: 'From top to bottom',
    body: 'Work through the page from top to bottom. Nothing is changed before you press the button for it.',
  },
  T_GUIDE_END,
];
