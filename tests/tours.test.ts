/*
 * Plays the guided tours in a browser and compares the steps that appear with the entries of
 * TOURS. A test brings a page up, lets its tour begin by itself or from the menu, and hands the
 * page to walk, which collects what stepShown reads until no tip is left. stepsOf makes the
 * expected list in the same shape, so a tip with a fault fails the comparison just as a wrong
 * title does. Most tests share one office page, and its settings, role and open page carry over
 * from test to test. Where a tour is to begin by itself, showToursExcept has to come before the
 * page is opened.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { TOURS, type TourKey } from '#services/tours/tours';
import { addButton, becomeStaff, openListPage } from './listPages';
import { OWNER, startProgram, verifyShop } from './program';
import { startShop, type Shop } from './shop';
import { SEARCH_BOX, cartOf, scan } from './till';

let shop: Shop;
let office: Page;

const WIDE = { width: 1366, height: 768 };
const PHONE = { width: 390, height: 800 };

// Lists get one record each so that their pages have something to show. Tea is also picked by name
// for the items tour and scanned at the till.
beforeAll(async () => {
  shop = await startShop();
  office = shop.office;
  await shop.addItems(['Tea']);
  await shop.write({ kind: 'createParty', form: { name: 'Bilal Traders' } });
  await shop.write({ kind: 'createBankAccount', name: 'City Bank', accountNo: '1', opening: 0 });
  await shop.write({ kind: 'createLoanAccount', name: 'Shelves', amount: 1000, ref: '' });
  await shop.write({ kind: 'createExpenseCategory', name: 'Rent' });
  // Browsers may hold back the animation frames of a page in the background, and stepShown waits
  // for such frames.
  await office.bringToFront();
});
// Tests may leave the office at the size of a phone, so each one starts from the wide window
// again.
beforeEach(() => office.setViewportSize(WIDE));
// When startShop fails, shop is still undefined, and the question mark keeps a second error from
// joining the first.
afterAll(() => shop?.program.remove());

/**
 * The default page is read at each call, so this may be defined before beforeAll has set the
 * office.
 */
const button = (name: string | RegExp, page = office) => page.getByRole('button', { name, exact: true });

async function takeTour(): Promise<void> {
  await button('Guide and more').click();
  await office.getByRole('menuitem', { name: 'Take a tour' }).click();
}

/** Has tours begin by themselves on all pages but these. */
const showToursExcept = (...seen: TourKey[]) =>
  office.evaluate(
    (keys) => api!.settings.set({ tour: { auto: true, seen: Object.fromEntries(keys.map((key) => [key, true])) } }),
    seen,
  );
/**
 * Gives the keys alone, and an empty list when no tour setting is stored.
 */
const toursSeen = () => office.evaluate(async () => Object.keys((await api!.settings.get()).tour?.seen ?? {}));

interface ShownStep {
  title: string;
  /** What is wrong with the place of its tip. */
  fault?: string;
}

/** The step on the screen, once its tip has found its place. */
const stepShown = (page: Page): Promise<ShownStep | null> =>
  page.evaluate(async () => {
    // Each turn waits for one frame, which gives a new tip time to be laid out before it is
    // measured.
    for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
    // Other dialogs may be open as well, and the button that closes a tour tells the tip from
    // them.
    const tip = document.querySelector('[role=dialog]:has([aria-label="Close tour (Esc)"])');
    const title = tip?.getAttribute('aria-label');
    // Null means that no tour is on the screen, and this is what ends the loop in walk.
    if (!tip || !title) return null;
    const { left, right, top, bottom, width, height } = tip.getBoundingClientRect();
    if (left < 0 || top < 0 || right > innerWidth || bottom > innerHeight) return { title, fault: 'leaves the window' };
    // The highlight is looked for among the tip's siblings, as an element with a width in its own
    // style and no role. A step without one is only checked against the edges of the window.
    const spot = tip.parentElement?.querySelector(':scope > [style*=width]:not([role])')?.getBoundingClientRect();
    if (!spot) return { title };
    // Each term is the gap on one side, negative where the two overlap in that direction, and the
    // largest one counts. With a control from 100 to 300 across and 50 to 90 down, and a tip from
    // 100 to 400 across and 98 to 250 down, the terms are -300, -200, -200 and 8, so the tip
    // stands 8px away. The result is below zero only when the tip lies over the control.
    const distance = Math.max(spot.left - right, left - spot.right, spot.top - bottom, top - spot.bottom);
    if (distance > 10) return { title, fault: `stands ${distance}px away from its control` };
    // A side has room only if the tip fits there with 30px to spare. A tip of 320 by 200 needs
    // more than 350px beside the control or more than 230px above or below it.
    const [wide, high] = [width + 30, height + 30];
    const hasRoom =
      spot.left > wide || innerWidth - spot.right > wide || spot.top > high || innerHeight - spot.bottom > high;
    // Covering the control is a fault only if some side had room. In a window 800px high, a
    // control from 100 to 700 that fills the width leaves 100px above and below, so that same tip
    // may lie over it.
    return distance < 0 && hasRoom ? { title, fault: 'covers its control' } : { title };
  });

/** Goes through the tour on the screen to its end. */
async function walk(page: Page): Promise<ShownStep[]> {
  // A tour can begin some time after its page opens. Without this wait the first stepShown could
  // give null, and the tour would seem to have no steps.
  await page.getByRole('dialog').getByRole('button', { name: 'Close tour (Esc)' }).waitFor();
  const steps: ShownStep[] = [];
  for (let step = await stepShown(page); step; step = await stepShown(page)) {
    steps.push(step);
    // The key must also close the tour at its last step, as the loop ends only when no tip is
    // found.
    await page.keyboard.press('ArrowRight');
  }
  return steps;
}

/** What a tour is to show, without the controls that the window lacks. */
const stepsOf = (tour: TourKey, ...lacking: string[]): ShownStep[] =>
  TOURS[tour].filter((step) => !('sel' in step) || !lacking.includes(step.sel ?? '')).map(({ title }) => ({ title }));

/**
 * These are values of sel, the control that a step points at. The table's test leaves their steps
 * out of what it expects on a phone.
 */
const NOT_ON_PHONES = ['nav', 'search', 'add-pos'];
/** On a phone these elements are on the detail, which opens over the list. */
const DETAIL = ['detail-actions', 'txn-toolbar', 'data-grid'];
const GROW = 'Grow Your Business';
const MONEY = 'Cash & Bank';
const SYNC = 'Sync, Share & Backup';
const UTILITIES = 'Utilities';

// A row names the tour, the section, the page within it, and the controls that are lacking on a
// phone besides NOT_ON_PHONES. Without a page, the section's own button leads to the place.
it.each<[tour: TourKey, section: string, page?: string, lackingOnPhones?: string[]]>([
  ['home', 'Home'],
  ['party-details', 'Parties', 'Party Details', ['page-gear', 'page-menu', 'grid-print', ...DETAIL]],
  ['loyalty', 'Parties', 'Loyalty Points'],
  ['items', 'Items', undefined, ['grid-print', ...DETAIL]],
  ['doc-list', 'Sale', 'Estimate/ Quotation'],
  ['expenses', 'Purchase & Expense', 'Expenses', DETAIL],
  ['bank-accounts', MONEY, 'Bank Accounts', ['grid-print', ...DETAIL]],
  ['cash-in-hand', MONEY, 'Cash In Hand'],
  ['cheques', MONEY, 'Cheques'],
  ['loan-accounts', MONEY, 'Loan Accounts', ['grid-print', ...DETAIL]],
  ['reports', 'Reports', undefined, ['reports-range', ...DETAIL]],
  ['settings', 'Settings', undefined, ['settings-detail']],
  ['profile', 'Profile'],
  ['profile-manager', GROW, 'Business Profile Manager'],
  ['marketing', GROW, 'Marketing Tools'],
  ['online-store', GROW, 'Online Store'],
  ['whatsapp-bot', GROW, 'WhatsApp Bot'],
  ['sync-share', SYNC, 'Sync & Share'],
  ['auto-backup', SYNC, 'Auto Backup'],
  ['backup-computer', SYNC, 'Backup To Computer'],
  ['backup-drive', SYNC, 'Backup To Drive'],
  ['restore-backup', SYNC, 'Restore Backup'],
  ['import-data', UTILITIES, 'Import Data'],
  ['barcode-gen', UTILITIES, 'Barcode Generator'],
  ['update-bulk', UTILITIES, 'Update Items In Bulk'],
  ['export-data', UTILITIES, 'Export Data'],
  ['verify-data', UTILITIES, 'Verify My Data'],
  ['close-year', UTILITIES, 'Close Financial Year'],
  ['_default', 'Support Tickets'],
])('plays the tour "%s" in a wide window and on a phone', async (tour, section, page, lackingOnPhones = []) => {
  if (page) await openListPage(office, section, page);
  else await button(section).click();
  // The Profile button opens a menu, and its first entry leads to the page.
  if (tour === 'profile') await office.getByRole('menuitem').first().click();
  if (tour === 'items') await office.locator('[data-tour="list-items"]').getByText('Tea').click();
  // The last control that the tour points at serves as the sign that the page has been drawn. A
  // tour that points at nothing but the guide has no such sign and begins at once.
  const lastControl = TOURS[tour].findLast((step) => 'sel' in step && step.sel !== 'guide');
  if (lastControl && 'sel' in lastControl) await office.locator(`[data-tour="${lastControl.sel}"]`).first().waitFor();

  await takeTour();
  expect(await walk(office)).toEqual(stepsOf(tour, 'bottom-nav'));

  await office.setViewportSize(PHONE);
  // The item picked above is open over the list on a phone, and its tour is expected to start from
  // the list.
  if (tour === 'items') await button('Back').click();
  await takeTour();
  // For the items tour this drops seven controls: nav, search and add-pos, then grid-print and the
  // three of DETAIL.
  expect(await walk(office)).toEqual(stepsOf(tour, ...NOT_ON_PHONES, ...lackingOnPhones));
});

it('plays the tour of the document editor when that opens for the first time', async () => {
  await openListPage(office, 'Sale', 'Sale Invoices');
  for (const [size, lacking] of [
    [WIDE, []],
    [PHONE, ['txn-tabs']],
  ] as const) {
    await office.setViewportSize(size);
    // The first round leaves txn-form among the seen tours, so the record is set anew for the
    // second, or the tour wouldn't begin again.
    await showToursExcept('doc-list');
    // Nobody asks for the tour here: it has to begin by itself, and walk waits for it.
    await office.locator('[data-tour="doc-add"]').click();
    expect(await walk(office)).toEqual(stepsOf('txn-form', ...lacking));
    await button('Cancel').click();
    expect(await toursSeen()).toContain('txn-form');
  }
});

it("plays the till's tour, while the scanner works on", async () => {
  await showToursExcept('doc-list');
  const till = await shop.openTill();
  await till.emulateMedia({ reducedMotion: 'reduce' });
  await till.bringToFront();
  const tip = till.getByRole('dialog', { name: 'The checkout' });
  await tip.waitFor();
  await scan(till, 'Tea');
  // The scan reaches the cart some time after its keys, so the cart is polled.
  await expect.poll(() => cartOf(till)).toEqual(['1 Tea 250']);
  expect(await stepShown(till)).toEqual({ title: 'The checkout' });
  // A click in the tip leaves the keyboard where it was.
  await tip.getByRole('button', { name: 'Next' }).click();
  await scan(till, 'Tea');
  await expect.poll(() => cartOf(till)).toEqual(['2 Tea 250']);
  // Goes back to the first step, so that the check after the typing would notice if Enter had
  // moved the tour on.
  await till.keyboard.press('ArrowLeft');
  // Each key does one thing: what is typed by hand goes into the sale, and Escape leaves the box as it is.
  const search = till.getByLabel(SEARCH_BOX);
  await search.pressSequentially('Tea', { delay: 80 });
  await till.keyboard.press('Enter');
  await expect.poll(() => cartOf(till)).toEqual(['3 Tea 250']);
  expect(await stepShown(till)).toEqual({ title: 'The checkout' });
  await search.pressSequentially('So', { delay: 80 });
  // One Escape must end the tour and no more. Had it reached the search box too, the half name
  // would be gone.
  await till.keyboard.press('Escape');
  await tip.waitFor({ state: 'detached' });
  expect(await search.inputValue()).toBe('So');
  await till.close({ runBeforeUnload: false });

  for (const size of [WIDE, PHONE]) {
    // The tour has been seen by now, and each new till needs it unseen to begin it.
    await showToursExcept('doc-list');
    const next = await shop.openTill();
    await next.setViewportSize(size);
    await next.emulateMedia({ reducedMotion: 'reduce' });
    await next.bringToFront();
    expect(await walk(next)).toEqual(stepsOf('tavo', 'guide'));
    await next.close({ runBeforeUnload: false });
  }
  await office.bringToFront();
});

it('begins a tour by itself once, and never over a dialog or when it is turned off', async () => {
  // Matches only a dialog that holds the tour's close button, so the cheque dialog isn't counted.
  // The locator is looked up anew at each use.
  const tip = office.getByRole('dialog').filter({ has: button('Close tour (Esc)') });
  // Home counts as seen, which makes it a quiet place to start from: the first tour that can begin
  // is that of the next page.
  await showToursExcept('home');
  await button('Home').click();

  await openListPage(office, MONEY, 'Cheques');
  await addButton(office, 'Add Cheque').click();
  // That something doesn't appear can't be waited for, so the test gives the tour ample time to
  // begin.
  await office.waitForTimeout(1500);
  expect(await tip.count()).toBe(0);
  await office.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  // The tour was only put off by the dialog, and comes once that is closed.
  await tip.getByRole('heading', { name: 'Your cheques' }).waitFor();
  await button('Go to step 3').click();
  await tip.getByRole('heading', { name: 'Totals at a glance' }).waitFor();

  // A tour that is left by a shortcut counts as unseen, and no other tour begins on the next page.
  await office.keyboard.press('Alt+3');
  await addButton(office, 'Add Item').waitFor();
  await office.waitForTimeout(1200);
  expect(await tip.count()).toBe(0);
  // The exact list matters: the tour of the cheques had got to its third step and still isn't
  // recorded, which is why it can begin again further down.
  expect(await toursSeen()).toEqual(['home']);

  await openListPage(office, MONEY, 'Loan Accounts');
  await tip.getByRole('heading', { name: 'Your loans' }).waitFor();
  // A click anywhere else ends it.
  await office.mouse.click(5, 5);
  await tip.waitFor({ state: 'detached' });
  // Nor does one stay over a dialog that the page opens meanwhile.
  await openListPage(office, MONEY, 'Cheques');
  await tip.getByRole('heading', { name: 'Your cheques' }).waitFor();
  // A real click would land outside the tip and end the tour by itself. The bare event opens the
  // dialog without a pointer, so only the dialog can have ended it.
  await addButton(office, 'Add Cheque').dispatchEvent('click');
  await tip.waitFor({ state: 'detached' });
  await office.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();

  await button('Home').click();
  await button('Guide and more').click();
  await office.getByText('Auto-show tours on new screens').click();
  // Escape closes the menu without choosing the entry that would begin a tour.
  await office.getByRole('menuitem', { name: 'Take a tour' }).press('Escape');
  // This tour is still unseen, so only the switch in the menu can be what holds it back.
  await openListPage(office, MONEY, 'Bank Accounts');
  await office.waitForTimeout(1200);
  expect(await tip.count()).toBe(0);
});

it('begins no tour for a user who is already filling in the page', async () => {
  await showToursExcept('home');
  await button('Home').click();
  await openListPage(office, 'Grow Your Business', 'Business Profile Manager');
  // The typing starts as soon as the box is there and takes about 140ms, seven characters at 20ms
  // each, to be ahead of the tour.
  await office.getByRole('textbox', { name: 'Address' }).pressSequentially('Shop 12', { delay: 20 });
  await office.waitForTimeout(1500);
  expect(await stepShown(office)).toBeNull();
});

it('waits for a page that is slow to come', async () => {
  const page = await shop.program.openPage();
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Holds back the requests for this page's code for two seconds. It has to be set up before the
  // page is opened, and affects no other page.
  await page.route(/ChequesPage/, async (route) => {
    await page.waitForTimeout(2000);
    await route.continue();
  });
  // The setting is written through the office but holds for the other page too, as both belong to
  // one program.
  await showToursExcept('home');
  await openListPage(page, MONEY, 'Cheques');
  expect(await walk(page)).toEqual(stepsOf('cheques', 'bottom-nav'));
  await page.close();
  await office.bringToFront();
});

it('has no tour for a page that the role may not see', async () => {
  // Nothing here changes the role back. The test that follows starts a program of its own.
  await becomeStaff(office, 'Cashier');
  await showToursExcept('home');
  await office.keyboard.press('Alt+8');
  await office.getByText("You don't have access to Reports").waitFor();
  await office.waitForTimeout(1200);
  // The tour neither begins by itself nor comes when asked for, and the one check below covers
  // both.
  await takeTour();
  expect(await stepShown(office)).toBeNull();
});

it('leads a new owner through the six steps of the checklist, each with its tour', async () => {
  // The checklist is for a shop that hasn't been set up, so the shared one won't do. The finally
  // block removes this program even when a step fails.
  const program = await startProgram();
  try {
    const page = await program.openPage();
    await page.emulateMedia({ reducedMotion: 'reduce' });
    const press = (name: string) => button(name, page).click();
    const box = (name: string) => page.getByRole('textbox', { name });
    const dialogBox = (name: string) => page.getByRole('dialog').getByRole('textbox', { name });
    // Looks only inside the navigation, so that another button named Home can't be meant.
    const goHome = () => page.locator('[data-tour="nav"]').getByRole('button', { name: 'Home', exact: true }).click();
    const doneWith = async (step: string): Promise<void> => {
      const told = page.getByText(`${step} is done — `).last();
      await told.waitFor();
      // Pages that only had to be looked at stay until the owner leaves them.
      if ((await told.innerText()).includes('on the home page')) await goHome();
      // The next step is begun from the checklist, so this returns only when that is back on the
      // screen.
      await page.getByText('Complete Your Onboarding').waitFor();
    };
    await verifyShop(program, page, OWNER);
    // Names are matched with their capitals, so this button isn't the one called "Let's Get
    // Started" that opens the later steps.
    await press("Let's get started");

    expect(await walk(page)).toEqual(stepsOf('profile-manager', 'bottom-nav'));
    await box('Address').fill('Mall Road');
    await box('Phone').fill('3001234567');
    await press('Save Profile');
    await doneWith('Add Your Business Details');

    // The order is that of the checklist, as its button leads to the next step that is still to be
    // done.
    const steps: [tour: TourKey, step: string, work: () => Promise<void>][] = [
      [
        'items',
        'Add Items / Products',
        async () => {
          // The first one comes from a till, where it was scanned.
          const till = await program.openPage('/?view=tavo');
          await till.evaluate(async () => {
            // The item needs the id of its unit, which is taken from the changes that the first
            // write reports.
            const { changes } = await api!.erp.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
            const unitId = changes.units?.put?.[0]?.id;
            await api!.erp.write({ kind: 'createItem', form: { name: 'Tea', unitId, salePrice: 250 } });
          });
          await till.close();
        },
      ],
      [
        'party-details',
        'Add Parties / Customers',
        async () => {
          await addButton(page, 'Add Party').click();
          await dialogBox('Party Name').fill('Bilal Traders');
          await dialogBox('Phone Number').fill('3001234567');
          await press('Save');
        },
      ],
      [
        'bank-accounts',
        'Set Up Cash & Bank Accounts',
        async () => {
          await addButton(page, 'Add Bank Account').click();
          await dialogBox('Account Display Name').fill('City Bank');
          await dialogBox('Opening Balance').fill('500');
          await press('Save Details');
          // The checklist waits for whoever searches.
          await page.getByText('Set Up Cash & Bank Accounts is done — ').last().waitFor();
          await page.keyboard.press('Control+f');
          // Seven characters at 200ms take about 1.4 seconds, long enough to show that the
          // checklist doesn't come back in the middle of a search.
          await page.keyboard.type('cash in', { delay: 200 });
          await page.getByRole('option', { name: 'Cash In Hand' }).first().waitFor();
          await page.keyboard.press('Escape');
        },
      ],
      [
        'settings',
        'Complete Your Settings',
        async () => {
          // Looking at these three tabs is all the work of this step.
          for (const name of ['Taxes', 'Print', 'General']) await page.getByRole('tab', { name, exact: true }).click();
        },
      ],
    ];
    for (const [tour, step, work] of steps) {
      await press("Let's Get Started");
      // The tour is walked to its end, which clears its tip away before the work, but only the
      // first step is compared. A tour that showed nothing would give undefined and fail.
      expect((await walk(page))[0]).toEqual(stepsOf(tour)[0]);
      await work();
      await doneWith(step);
    }

    // The sixth step stands outside the loop because it ends with a message of its own and not
    // with the checklist.
    await press("Let's Get Started");
    expect((await walk(page))[0]).toEqual(stepsOf('reports')[0]);
    for (const name of ['Purchase Report', 'Daybook', 'All Transactions']) await press(name);
    await page.getByText("You've completed your setup — every onboarding step is done.").last().waitFor();
    // The last report stays open when the setup is complete, until the owner goes home.
    await page.getByRole('heading', { name: 'All Transactions' }).waitFor();
    await goHome();
    // The dashboard has come in the checklist's place, and brings its own tour.
    expect((await walk(page))[0]).toEqual({ title: 'Welcome to TAVO' });
  } finally {
    await program.remove();
  }
});
