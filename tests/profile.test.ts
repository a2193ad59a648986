/*
 * Drives the built program through a real browser, from the first profile of a new shop to the
 * tickets of a second account. One program, one page and one example site are started once and
 * shared, so the tests depend on their order: the first saves the business name, address and logo
 * that the card and invoice tests look for. Links that the program opens are read back through
 * `links`, and its online answers are replaced with `page.route` where a refusal is needed. A test
 * that breaks something on purpose puts it right again before the next one begins.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import { toFile } from 'qrcode';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { CLOUD_PATH } from '#bridge/services';
import { chooseForRow, openListPage } from './listPages';
import { noteLinksIn } from './openedLinks';
import { OWNER, passWelcome, registerShop, startProgram, verifyShop, type Program } from './program';
import { signIn, signOut } from './shop';
import { scan } from './till';

const BILAL = {
  name: 'Bilal',
  company: 'Shah & Co',
  phone: '3007654321',
  email: 'bilal@shah.pk',
  password: 'another one',
};
/**
 * The keys are the exact labels of the text boxes, so one loop fills them and another reads them
 * back. The name differs from `OWNER.company`, which shows that it was saved here and not left
 * from the registration. The file name of the card and the text of the invoice are checked against
 * these values too.
 */
const PROFILE = {
  'Business Name': 'Amna Traders',
  Address: 'Shop 7, Anarkali',
  Phone: '042 1112223',
  Email: 'till@traders.pk',
};

/** The user's home folder, with the logo and a script that stands in for the system's program that opens links. */
const home = mkdtempSync(join(tmpdir(), 'tavo-home-'));
const links = noteLinksIn(home);
/**
 * Undefined until a link has been opened, so it is polled and not read once.
 */
const lastLink = () => links.opened().at(-1);

/**
 * A site with a store that tries what a frame must not do, and with a bot's page that refuses to be shown in a frame
 * until `botRefuses` is false.
 */
let botRefuses = true;
/**
 * The heading repeats the path, by which a test knows which page has loaded. The button tries
 * three things and writes "done" or "refused" for each, depending on whether it throws.
 * `botRefuses` is read at each request, so a change takes effect with the next load.
 */
const site = createServer(({ url }, response) => {
  response.writeHead(200, {
    'content-type': 'text/html',
    ...(url === '/bot' && botRefuses && { 'x-frame-options': 'DENY' }),
  });
  response.end(`<h1>Example ${url}</h1><button onclick="
    const tries = [() => parent.api.erp, () => parent.localStorage.length, () => (top.location = '/away')];
    this.textContent = tries.map((one) => { try { one(); return 'done'; } catch { return 'refused'; } }).join(' ');
  ">Try</button>`);
});

let program: Program;
let page: Page;
let siteUrl: string;

beforeAll(async () => {
  // Both colours of the code are the same red, so the picture is plain red and any point of it can
  // be checked for 255,0,0.
  await toFile(join(home, 'logo.png'), 'logo', { color: { dark: '#ff0000', light: '#ff0000' } });
  writeFileSync(join(home, 'broken.png'), 'no picture');
  // Port 0 lets the system choose a free one. It is known only once the site listens, and the
  // program needs it in its environment, so the site has to come first.
  await once(site.listen(0, '127.0.0.1'), 'listening');
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  // These values are spread last in `startProgram`, so they replace the inherited ones. With the
  // home folder first in PATH, the script there is found before the system's own program.
  program = await startProgram({
    env: {
      HOME: home,
      PATH: home + delimiter + process.env.PATH,
      TAVO_CONTACT_NUMBER: '+920000000000',
      STORE_PREVIEW_URL: `${siteUrl}/store`,
      WHATSAPP_BOT_PREVIEW_URL: `${siteUrl}/bot`,
    },
  });
  page = await program.openPage();
  await registerShop(program, page);
});
afterAll(async () => {
  site.close();
  // The start may have failed, and then there is no program to remove. The home folder goes last
  // because the running program has it as HOME and in its PATH.
  await program?.remove();
  rmSync(home, { recursive: true });
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const box = (name: string) => page.getByRole('textbox', { name, exact: true });
const card = (name: string) => page.getByRole('region', { name, exact: true });
const dialog = () => page.getByRole('dialog');
const shown = (text: string) => page.getByText(text, { exact: true }).last().waitFor();
const grow = (name: string) => openListPage(page, 'Grow Your Business', name);

/**
 * Waits until the dialog has left the page, or the next `dialog()` could still find the old one.
 */
async function closeWith(name: string): Promise<void> {
  await dialog().getByRole('button', { name, exact: true }).last().click();
  await dialog().waitFor({ state: 'detached' });
}
/**
 * Signing out drops what the form holds, so the values read afterwards must come from where they
 * were stored.
 */
async function reopenAfterSignIn(): Promise<void> {
  await signOut(page);
  await signIn(page, OWNER.email, OWNER.password);
  await grow('Business Profile Manager');
}

it('lands a new owner on the profile, and has what was saved there after the next sign-in', async () => {
  expect(await box('Business Name').inputValue()).toBe(OWNER.company);
  await card('Google Business Profile').getByText("isn't set up").waitFor();
  for (const [label, value] of Object.entries(PROFILE)) await box(label).fill(value);
  await button('teal').click();
  await button('Upload Logo').click();
  await dialog().getByText('logo.png').dblclick();
  await shown('Logo updated');
  // The second file has the name of a picture but not the content. Its refusal must leave the
  // first logo in place, which the card still shows after the sign-in.
  await button('Upload Logo').click();
  await dialog().getByText('broken.png').dblclick();
  await page.getByText("That file isn't a picture").last().waitFor();
  // The wait begins before the click, so that even a quick answer isn't missed.
  await Promise.all([page.waitForResponse(/api\/billers\/1$/), button('Save Profile').click()]);
  await shown('Business profile saved');

  await reopenAfterSignIn();
  for (const [label, value] of Object.entries(PROFILE)) expect(await box(label).inputValue()).toBe(value);
  await card('Business Card').getByRole('img', { name: 'Logo' }).waitFor();
});

it('shares the card as a PNG of 1050 × 600, in the colour and with the logo', async () => {
  await button('Share Card').click();
  const [download] = await Promise.all([page.waitForEvent('download'), closeWith('Share Image')]);
  expect(download.suggestedFilename()).toBe('Amna-Traders-card.png');
  const png = readFileSync(await download.path());
  // In a PNG, bytes 1 to 3 spell its name, and the width and height follow as big-endian numbers
  // at bytes 16 and 20.
  expect([png.toString('latin1', 1, 4), png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual(['PNG', 1050, 600]);

  // The browser decodes the picture, so real pixels are compared. Each point gives red, green and
  // blue without the alpha value. The point at 130,105 lies on the red logo, while 64,39, which is
  // 66 pixels further left and up, must already have the card's colour. The bytes go over as a
  // plain array because `evaluate` has to serialize them.
  const colours = await page.evaluate(
    async (bytes) => {
      const canvas = new OffscreenCanvas(1050, 600).getContext('2d')!;
      canvas.drawImage(await createImageBitmap(new Blob([new Uint8Array(bytes)])), 0, 0);
      const at = (x: number, y: number) => canvas.getImageData(x, y, 1, 1).data.slice(0, 3).join();
      return { disc: at(130, 105), besideDisc: at(64, 39), paper: at(1000, 400), strip: at(500, 595) };
    },
    [...png],
  );
  expect(colours).toEqual({ disc: '255,0,0', besideDisc: '14,138,106', paper: '255,255,255', strip: '14,138,106' });
});

it('says when the account refuses the profile, and when it could not be stored at all', async () => {
  // Only the first request is refused, so later saves reach the account again.
  await page.route(`**${CLOUD_PATH}/api/billers/*`, (route) => route.fulfill({ json: { success: false } }), {
    times: 1,
  });
  await box('Phone').fill('042 9998887');
  await button('Save Profile').click();
  await shown('Saved on this device, but could not update your account details online.');
  await reopenAfterSignIn();
  expect(await box('Phone').inputValue()).toBe('042 9998887');

  const file = join(program.dataFolder, 'settings.json');
  // A folder with something in it takes the place of the settings file, so the program can't write
  // there. The real file is kept aside and put back below, because the later tests go on with the
  // same shop.
  renameSync(file, `${file}.aside`);
  mkdirSync(join(file, 'in the way'), { recursive: true });
  await box('Pincode').fill('54000');
  await button('Save Profile').click();
  await shown('Could not save the settings');
  expect(await page.getByText('Saved', { exact: true }).count()).toBe(0);
  rmSync(file, { recursive: true });
  renameSync(`${file}.aside`, file);
});

it('prints name, address and logo on the invoice', async () => {
  const till = await program.openPage('/?view=tavo');
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  // The item needs the id of its unit, so the unit is written first and its id is taken from the
  // answer. The reload then lets the till start with these records.
  await till.evaluate(async () => {
    const { changes } = await api!.erp.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
    const form = { name: 'Soap', unitId: changes.units?.put?.[0]?.id, salePrice: 250, stock: 10 };
    await api!.erp.write({ kind: 'createItem', form });
    await api!.erp.write({ kind: 'createParty', form: { name: 'Asif' } });
  });
  await till.reload();
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  await till.getByText('Starting up…').waitFor({ state: 'detached' });
  await scan(till, 'Soap');
  await till.getByRole('button', { name: 'Save', exact: true }).click();
  await till.getByText('Sale completed').first().waitFor();
  await till.close();

  await openListPage(page, 'Sale', 'Sale Invoices');
  await chooseForRow(page, 'INV-1', 'Print');
  // `[^]` also matches line breaks, which a dot would not, so the three texts may stand on
  // different lines but must come in this order.
  await expect.poll(() => dialog().innerText()).toMatch(/Amna Traders[^]*Shop 7, Anarkali[^]*INV-1/);
  const logo = readFileSync(join(home, 'logo.png'), 'base64');
  // The source of the image has to end with the very bytes of the uploaded file in base64.
  await dialog().locator(`img[src$="${logo}"]`).waitFor();
  await page.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});

it('opens a marketing message in WhatsApp, and does not say that it was sent', async () => {
  await grow('Marketing Tools');
  // The word boundary accepts 1 but not 11 or 21.
  expect(await card('Inactive Customers').innerText()).toMatch(/\b1$/);
  await card('Send Greetings').click();
  // A locator is looked up at each use, so this one also finds the message box of the next dialog.
  const message = dialog().getByRole('textbox', { name: 'Message' });
  await message.fill('');
  await button('Send Greetings').click();
  await shown('Message is required');
  await message.fill('Eid Mubarak & more');
  // Switched back after the failed try, as the later links have to be noted again.
  links.toggle();
  await button('Send Greetings').click();
  await shown('No program on this computer opened the link.');
  links.toggle();
  await button('Send Greetings').click();
  await shown('Your message is ready in WhatsApp. Choose who gets it and send it there.');
  await expect.poll(lastLink).toBe('https://wa.me/?text=Eid Mubarak & more');
  await closeWith('Done');

  await card('Ask for Google Reviews').getByRole('button', { name: 'Use' }).click();
  await button('Send Review Requests').click();
  // The text that comes with the form holds an example link, and the message isn't passed on until
  // that is replaced.
  await shown('Put the link to your own Google reviews in the place of https://g.page/r/YOUR-REVIEW-LINK');
  await message.fill('How did you like it? https://g.page/r/mine');
  await button('Send Review Requests').click();
  await expect.poll(lastLink).toBe('https://wa.me/?text=How did you like it? https://g.page/r/mine');
  await closeWith('Done');

  await card('Promotional Offers').getByRole('button', { name: 'Use' }).click();
  await button('Create Offer').click();
  await shown("Noted until TAVO closes. It doesn't apply at the checkout.");
  await closeWith('Done');
  expect(await card('Active Offers').innerText()).toMatch(/\b3$/);
});

it('shows the example store in a frame that reaches nothing, and a way out where a site refuses frames', async () => {
  const frame = page.frameLocator('iframe[title="Store preview"]');
  await grow('Online Store');
  await frame.getByRole('button').click();
  expect(await frame.getByRole('button').innerText()).toBe('refused refused refused');
  // The first frame is the page itself, the second the embedded site. That one tries to load the
  // program inside itself, with the address taken from its parent, and must end on the browser's
  // error page.
  const [, framed] = page.frames();
  await framed?.evaluate(() => location.assign(`${location.ancestorOrigins[0]}/?view=tavo`));
  await expect.poll(() => framed?.url()).not.toBe(`${siteUrl}/store`);
  expect(framed?.url()).toMatch(/^chrome-error:/);
  await button('Request a Store').click();
  // The number is the one from the environment without its plus sign.
  await expect
    .poll(lastLink)
    .toBe("https://wa.me/920000000000?text=Hi, I'd like an online store built for my business.");

  await grow('WhatsApp Bot');
  await shown("This site can't be embedded");
  await button('Open in Browser').last().click();
  await expect.poll(lastLink).toBe(`${siteUrl}/bot`);
  // From here on the site leaves out the header, so the same page can load in the frame after a
  // reload.
  botRefuses = false;
  await button('Reload').click();
  await frame.getByText('Example /bot').waitFor();
});

it("files a ticket and gets its answer, which another account can't read", async () => {
  await button('Support Tickets').click();
  await button('New ticket').first().click();
  await dialog().getByRole('textbox', { name: 'Details' }).fill('It prints twice.');
  await button('Submit').click();
  await shown('Please enter a subject');
  await dialog().getByRole('textbox', { name: 'Subject' }).fill(' Printer ');
  // Enter in the subject must move on to the details and not submit: the next keys go to the end
  // of that text and add a second line, which the conversation then shows.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Always.');
  await closeWith('Submit');
  const conversation = page.getByRole('list', { name: 'Conversation' });
  expect(await conversation.innerText()).toMatch(
    /^It prints twice\.\nAlways\.\nYou · [^]*nobody reads this ticket[^]*\nSupport · /,
  );

  // The first reply fails and the second gets through. The text has to survive the failure, and
  // the box is emptied only after the reply is sent.
  await page.route('**/reply', (route) => route.fulfill({ json: { success: false } }), { times: 1 });
  await box('Reply').fill('Still twice.');
  await button('Back to tickets').click();
  await button('Keep Editing').click();
  await button('Send reply').click();
  await shown('Could not send the reply');
  await button('Send reply').click();
  await conversation.getByText('Still twice.').waitFor();
  expect(await box('Reply').inputValue()).toBe('');
  await button('Back to tickets').click();
  await card('Tickets').getByText('Issue · #1 · 2 replies').waitFor();

  await signOut(page);
  await registerAnother();
  await button('Support Tickets').click();
  await page.getByText('No tickets yet.').waitFor();
  // The list is made to show the number of the owner's ticket. The pattern doesn't cover the
  // address of a single ticket, so opening it asks the program itself, which must not find it for
  // this account. Going to the profile and back loads the list anew.
  await page.route('**/api/tickets', (route) => route.fulfill({ json: { data: [{ id: 1, subject: 'Guessed' }] } }));
  await button('Profile').click();
  await page.getByRole('menuitem').first().click();
  await card('Contact Info').getByText(BILAL.email).waitFor();
  await button('Support Tickets').click();
  await card('Tickets').getByText('Guessed').click();
  await shown('Ticket not found.');
});

/**
 * `registerShop` won't do here, because the shop of the first account is still on this device and
 * has to be put away before the welcome can show.
 */
async function registerAnother(): Promise<void> {
  await verifyShop(program, page, BILAL);
  await button('Put it away and sign in').click();
  await passWelcome(page);
}
