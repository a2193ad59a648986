/*
 * Drives the whole program through its screens, from registering a shop to handing the computer to
 * another user, and checks that passwords, codes and tokens don't stay behind. The tests share
 * `program` and `page`: each starts its own program, and a hook removes it afterwards. With a test
 * display the helpers use the program's own windows, otherwise browser pages. Starting again or
 * leaving can bring another window, so `page` is set anew there before new locators are made.
 * Secrets are gathered along the way and searched for last, since that search stops the program.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { findBrowser } from '#platform/browser';
import { openTestDisplay } from '#platform/testDisplay';
import { OWNER, passWelcome, startProgram, verifyShop, type Program } from './program';
import { leaveWindows, signOut, tryToSignIn } from './shop';
import { noteShownTexts } from './shownTexts';

const BILAL = {
  name: 'Bilal Shah',
  company: 'Shah Traders',
  phone: '3007654321',
  email: 'bilal@shah.pk',
  password: 'quite another one',
};

const TAX_KEY = 'the key of the tax authority';

let display: Awaited<ReturnType<typeof openTestDisplay>>;
let program: Program;
let page: Page;

beforeAll(async () => {
  display = findBrowser('pages').executablePath ? await openTestDisplay() : undefined;
});
afterAll(() => display?.close());
afterEach(() => program?.remove());

/** Starts the program on a new data folder, and shows its first screen. */
async function startAfresh(): Promise<void> {
  program = await startProgram({ display: display && process.env.DISPLAY });
  await showProgram();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
}
/**
 * Shows the program in its own window if there is a display, so that this window's storage is searched for secrets too.
 */
async function showProgram(): Promise<void> {
  page = display ? (await program.windows(1))[0]! : await program.openPage();
}
const leave = async (): Promise<void> => (display ? void (page = await leaveWindows(program, page)) : signOut(page));
/**
 * With a display, this waits for two windows and takes the one that isn't `page`, so no third
 * window may be open when it is called.
 */
async function openTill(): Promise<Page> {
  if (!display) return program.openPage('/?view=tavo');
  await button('POS').click();
  const opened = await program.windows(2);
  return opened.find((one) => one !== page)!;
}
const button = (name: string) => page.getByRole('button', { name, exact: true });
const box = (label: string) => page.getByRole('textbox', { name: label });

/**
 * Asks the running page for the kept session, so it has to come before the program stops. Without
 * a session the fallback '{}' gives an undefined token, and the check for at least 20 characters
 * without a space fails before anything is returned.
 */
async function readToken(): Promise<string> {
  const kept = await page.evaluate(() => globalThis.api?.secrets.load());
  const { token } = JSON.parse(kept?.['account.session'] ?? '{}') as { token?: string };
  expect(token).toMatch(/^\S{20,}$/);
  return token!;
}

/**
 * Ends the program, and searches what the page stores and every file of the data folder for these passwords, codes and
 * tokens.
 */
async function expectNoTraceOf(secrets: string[]): Promise<void> {
  // The page's storage has to be read first, because the page is gone once the program stops. The
  // files are read only after that, when the program no longer writes to them.
  const stored = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  await program.stop();
  const files = readdirSync(program.dataFolder, { recursive: true, withFileTypes: true }).filter((entry) =>
    entry.isFile(),
  );
  // Latin-1 turns each byte into exactly one character, so databases and other binary files can be
  // searched like text.
  const contents = files.map(({ parentPath, name }): [string, string] => [
    join(parentPath, name),
    readFileSync(join(parentPath, name), 'latin1'),
  ]);
  expect(contents.length).toBeGreaterThan(5);
  // Returns the names of places, so that a failed check tells which file holds the secret. 'abc'
  // is looked for as it stands and with a zero byte between its letters. The code 123456 is found
  // in 'code=123456;', but not in 91234567 or 0.123456.
  const placesOf = (secret: string): string[] => {
    // A browser writes some of its texts with two bytes for each letter.
    const spellings = `(${secret}|${[...secret].join('\0')})`;
    // A code of six digits may be part of any longer number, so it has to stand alone. Other secrets may touch other
    // texts, as the columns of a database do.
    const pattern = new RegExp(/^\d+$/.test(secret) ? `(?<![\\w.])${spellings}(?!\\w)` : spellings);
    return [['the page', stored], ...contents]
      .filter(([, text = '']) => pattern.test(text))
      .map(([place = '']) => place);
  };
  // The shop's name is stored in the account beside the password. Finding it shows that the search works.
  expect(placesOf(OWNER.company)).toContain(join(program.dataFolder, 'cloud', 'cloud.db'));
  expect(secrets.flatMap(placesOf)).toEqual([]);
}

it('registers a shop, is still signed in tomorrow, signs out and in with the password, and leaves no secret behind', async () => {
  await startAfresh();
  const shown = await noteShownTexts(page);
  const secrets = [OWNER.password, await verifyShop(program, page, OWNER)];
  await passWelcome(page);
  expect(await shown()).toEqual(
    expect.arrayContaining(['Creating your business database', expect.stringContaining('Your shop is ready!')]),
  );
  secrets.push(await readToken());

  // Stopping and starting keep the data folder, so reaching the shop without typing a password
  // shows that the session was stored.
  await program.stop();
  await program.start(display && process.env.DISPLAY);
  await showProgram();
  await passWelcome(page);

  // Whatever opens for it may come up only after the sign-out.
  await page.evaluate(() => api!.share.openExternal('sms:03001112233').catch(() => undefined));
  await leave();
  if (display) await page.getByText('Close that before you type your password.').waitFor();
  await box('Username or Email').fill(OWNER.email);
  await box('Password').fill('wrong one');
  await button('Sign in').click();
  await page.getByText('Login failed. Please check your username and password.').waitFor();
  await box('Password').fill(OWNER.password);
  await button('Sign in').click();
  await passWelcome(page);
  // The arguments are worked out before the call, so the new session's token still comes from a
  // running program. The mistyped password counts as a secret too.
  await expectNoTraceOf([...secrets, 'wrong one', await readToken()]);
});

it('leaves nothing to the next person that was typed, marked or copied', async ({ skip }) => {
  skip(!display, 'Only a display keeps what was marked.');
  await startAfresh();
  await verifyShop(program, page, OWNER);
  await passWelcome(page);
  await page
    .getByPlaceholder(/^Search/)
    .first()
    .click();
  await page.keyboard.type('Rs 151');
  // Marking and copying fill two separate stores on Linux: the middle button pastes from one,
  // Control+V from the other.
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Control+C');
  await leave();
  const name = box('Username or Email');
  // On Linux, this brings what was marked last.
  await name.click({ button: 'middle' });
  await page.keyboard.press('Control+V');
  await name.press('x');
  // Had either way of pasting brought 'Rs 151', it would stand beside the letter and the box would
  // not hold exactly 'x'.
  await expect.poll(() => name.inputValue()).toBe('x');
  await name.press('Backspace');

  // Lets the test move the page's timers forward instead of waiting. It comes before the boxes are
  // filled, so that timers started by the typing run on this clock.
  await page.clock.install();
  const password = box('Password');
  await password.fill('x');
  await name.click();
  // First the password lands in the name box by mistake, then the email replaces it. The password
  // box still held 'x', and has to be empty after this.
  for (const typed of [OWNER.password, OWNER.email]) {
    await page.keyboard.press('Control+A');
    await page.keyboard.type(typed);
  }
  // Else Enter would send that letter, and the password would be typed into the box for the name.
  expect(await password.inputValue()).toBe('');
  await password.pressSequentially(OWNER.password);
  // An emptied box must not give the password back through the undo history, so Control+Z has to
  // change nothing.
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Control+Z');
  expect(await password.inputValue()).toBe('');
  await password.fill(OWNER.password);
  // After 50 seconds both texts are still there. Another 11 make 61, and by then both boxes have
  // to be empty.
  await page.clock.fastForward(50_000);
  expect([await name.inputValue(), await password.inputValue()]).toEqual([OWNER.email, OWNER.password]);
  await page.clock.fastForward(11_000);
  await expect.poll(() => name.inputValue()).toBe('');
  await name.click();
  await page.keyboard.press('Control+Z');
  expect([await name.inputValue(), await password.inputValue()]).toEqual(['', '']);
  // The middle button now brings a single space, so the email that was marked before can't be
  // pasted with it.
  await name.click({ button: 'middle' });
  await expect.poll(() => name.inputValue()).toBe(' ');
});

it.each([
  { service: 'its own', address: '', says: 'npm run reset-password', boxes: 0 },
  { service: 'an outside', address: 'http://127.0.0.1:9', says: "We'll email you a link", boxes: 1 },
])('with $service service, tells who forgot a password "$says"', async ({ address, says, boxes }) => {
  program = await startProgram({ env: { API_BASE_URL: address } });
  page = await program.openPage();
  await button('Forgot password?').click();
  await page.getByRole('heading', { name: 'Reset your password' }).waitFor();
  expect(await page.locator('body').innerText()).toContain(says);
  expect(await box('Email').count()).toBe(boxes);
  await button('Back to sign in').click();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
});

it('says so when the service has no answer', async () => {
  program = await startProgram({ env: { API_BASE_URL: 'http://127.0.0.1:9' } });
  page = await program.openPage();
  await tryToSignIn(page, OWNER.email, OWNER.password);
  await page
    .getByRole('alert')
    .getByText("The TAVO service can't be reached. Check that “npm run cloud” runs")
    .waitFor();
});

it('puts the shop away when another user takes the computer over, leaves them nothing of it, and gives it back whole', async () => {
  await startAfresh();
  const secrets = [OWNER.password, BILAL.password, await verifyShop(program, page, OWNER)];
  await passWelcome(page);
  secrets.push(await readToken());
  // This function runs inside the page and can't see the test's variables. Item 1 is Sugar because
  // the data folder is new, and each invoice comes to 2 × 150 = 300, the figure that `salesHere`
  // has to find again at the end.
  await page.evaluate(async () => {
    const write = globalThis.api!.erp.write;
    await write({ kind: 'createItem', form: { name: 'Sugar', stock: 50 } }, 1);
    for (const ref of ['INV-1', 'INV-2', 'INV-3']) {
      const items = [{ itemId: 1, qty: 2, unitId: 0, price: 150 }];
      await write(
        {
          kind: 'postLedgerTxn',
          isImported: true,
          draft: {
            docKey: 'sale-invoices',
            type: 'Sale Invoice',
            ref,
            date: '01/12/2026',
            partyId: 0,
            items,
            total: 300,
            balance: 0,
            paymentMethod: 'cash',
          },
        },
        1,
      );
    }
  });
  writeFileSync(join(program.dataFolder, 'gmail-account.json'), JSON.stringify({ email: 'amna@gmail.com' }));
  // Returns the stored picture's file name, by which `readHere` asks for the same picture later.
  // The reminder is dated far ahead, so that it doesn't come due during the test.
  const signature = await page.evaluate(async () => {
    const { files, settings, reminders } = globalThis.api!;
    const { fileName } = await files.saveStoredImage(btoa('Amna'), 'name.png', 'signature');
    await settings.set({ vals: { companySignature: fileName }, print: { signature: fileName } });
    await reminders.add({ title: 'Ask Asif for his debt', body: '', at: '2099-01-01T09:00:00Z' });
    return fileName;
  });
  secrets.push(TAX_KEY);
  // The key is stored before the backup is made, so that the last search also covers a backup from
  // that time.
  const backup = await page.evaluate(async (key) => {
    await globalThis.api!.secrets.set('taxIntegration.fbr.productionApiKey', key);
    return globalThis.api!.backup.create();
  }, TAX_KEY);
  const till = await openTill();
  const row = till.getByRole('combobox', { name: 'Item', exact: true }).first();
  await till.getByPlaceholder('Scan or enter barcode').fill('Sugar');
  await till.keyboard.press('Enter');
  await expect.poll(() => row.inputValue(), { timeout: 30_000 }).toBe('Sugar');

  // With an item in the till the sign-out is held up and the row stays. The sale has to be
  // cancelled before `leave` can succeed.
  await button('Profile').click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await page.getByText('A sale is still open in another window.').first().waitFor();
  expect(await row.inputValue()).toBe('Sugar');
  await till.getByRole('button', { name: 'Cancel', exact: true }).click();
  await leave();
  if (display) expect(till.isClosed()).toBe(true);
  secrets.push(await verifyShop(program, page, BILAL));
  await page.getByRole('dialog').getByText("This device holds amna's data").waitFor();
  await button('Put it away and sign in').click();
  await passWelcome(page);
  secrets.push(await readToken());

  // Opens the file anew for each call, because the same path holds another shop's data after a
  // change of user. `raw` gives plain arrays, so a row compares as ['INV-1', 300].
  const salesHere = (): unknown => {
    const db = new Database(join(program.dataFolder, 'tavo.db'), { readonly: true });
    const sales = db.prepare('SELECT reference_no, grand_total FROM sales ORDER BY id').raw().all();
    db.close();
    return sales;
  };
  const readHere = () =>
    page.evaluate(
      async ({ reference, id }) => {
        const { backup: backups, email, reminders, files, secrets: passwords, settings } = globalThis.api!;
        return {
          sender: await email.getGmailAccount(),
          reminders: (await reminders.list()).map(({ title }) => title),
          picture: await files.readStoredImageAsDataUrl(reference),
          isSigned: (await settings.get()).print.signature === reference,
          taxKey: (await passwords.load())['taxIntegration.fbr.productionApiKey'],
          hasBackup: (await backups.list()).some((one) => one.id === id),
        };
      },
      { reference: signature, id: backup.id },
    );
  expect(salesHere()).toEqual([]);
  // `taxKey` isn't listed because `toEqual` treats an undefined property as missing. A key that
  // could still be read would make this fail.
  expect(await readHere()).toEqual({ sender: null, reminders: [], picture: null, isSigned: false, hasBackup: false });
  // Only the first shop has been put away so far, so the first folder in `kept` is that owner's.
  // The second user then names a backup in it by its full path, and the restore has to be refused.
  const [kept = ''] = readdirSync(join(program.dataFolder, 'kept'));
  const filePath = join(program.dataFolder, 'kept', kept, 'backups', backup.fileName);
  expect(existsSync(filePath)).toBe(true);
  const restored = page.evaluate((path) => globalThis.api!.backup.restore({ filePath: path }), filePath);
  await expect(restored).rejects.toThrow('belongs to TAVO itself');

  await leave();
  await tryToSignIn(page, OWNER.email, OWNER.password);
  await page.getByRole('dialog').getByText("This device holds bilal's data").waitFor();
  await button('Put it away and sign in').click();
  await passWelcome(page);
  secrets.push(await readToken());
  expect(salesHere()).toEqual([
    ['INV-1', 300],
    ['INV-2', 300],
    ['INV-3', 300],
  ]);
  expect(await readHere()).toEqual({
    sender: { email: 'amna@gmail.com' },
    reminders: ['Ask Asif for his debt'],
    picture: `data:image/png;base64,${btoa('Amna')}`,
    isSigned: true,
    taxKey: TAX_KEY,
    hasBackup: true,
  });
  // The search goes down into `kept` as well, so the second shop, which is put away by now, is
  // covered too.
  await expectNoTraceOf(secrets);
});
