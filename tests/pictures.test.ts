/*
 * Sends a phone's photo, a transparent logo, a text file named like a picture and a PNG of huge
 * dimensions through a running shop, then checks what lands in its images folder and on its pages.
 * The helper that looks up the newest stored file has the office page draw it, and reduces it to a
 * size and three corner colours. All tests share one shop and run in order: the last one needs the
 * logo that the earlier ones left in place.
 */
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crc32, deflateSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openListPage } from './listPages';
import { takePhoto } from './phonePhoto';
import { startShop, type Shop } from './shop';

/** Where the file dialog starts. */
const home = mkdtempSync(join(tmpdir(), 'pictures-'));
let shop: Shop;
let office: Page;
let photo: Buffer;

beforeAll(async () => {
  shop = await startShop({ env: { HOME: home } });
  ({ office } = shop);
  photo = await takePhoto(office);
  writeFileSync(join(home, 'photo.jpg'), photo);
  writeFileSync(join(home, 'clear.png'), await drawClearLogo(office));
  // Only the name of this one claims a picture, so the refusal has to come from its content.
  writeFileSync(join(home, 'prices.png'), 'no picture');
  await shop.addItems(['Tea']);
  const { changes } = await shop.write({ kind: 'createCategory', name: 'Drinks' });
  const [[itemId]] = shop.stored('SELECT id FROM products') as [[number]];
  await shop.write({
    kind: 'setItemCategory',
    itemId,
    categoryId: changes.categories?.put?.[0]?.id ?? null,
  });
});
afterAll(async () => {
  // If the setup failed before the shop was started, `shop` is still undefined here, and the
  // temporary folder must go all the same.
  await shop?.program.remove();
  rmSync(home, { recursive: true, force: true });
});

/** A large logo on a transparent ground, with a red bar at its top. */
async function drawClearLogo(page: Page): Promise<Buffer> {
  const address = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [3000, 1500];
    const context = canvas.getContext('2d');
    if (context) context.fillStyle = 'red';
    // Only the upper 700 of 1500 rows are painted. The rest keeps the canvas's transparency, which
    // survives because toDataURL gives a PNG when no type is named.
    context?.fillRect(0, 0, 3000, 700);
    return canvas.toDataURL();
  });
  return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
}

interface Shown {
  width: number;
  height: number;
  /** Red, green, blue and opacity near the corners: upper left, upper right, lower left. */
  corners: string[];
}

/** The newest stored picture of a kind, as the page shows it. */
async function newest(kind: string): Promise<{ bytes: number; shown: Shown }> {
  const folder = join(shop.program.dataFolder, 'images');
  // The names are sorted as text, so the last is the newest as long as the numbers in them have
  // equally many digits.
  const name =
    readdirSync(folder)
      .filter((one) => one.startsWith(kind))
      .sort()
      .at(-1) ?? '';
  const shown = await office.evaluate(async (reference) => {
    const image = new Image();
    image.src = (await api!.files.readStoredImageAsDataUrl(reference)) ?? '';
    // Before the picture is decoded its natural size can still be 0. A file that is no picture
    // makes this reject, and the test fails here.
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const context = new OffscreenCanvas(width, height).getContext('2d');
    context?.drawImage(image, 0, 0);
    const places = [
      [9, 9],
      [width - 9, 9],
      [9, height - 9],
    ] as const;
    const corners = places.map(([x, y]) => {
      const [red = 0, green = 0, blue = 0, opacity = 0] = context?.getImageData(x, y, 1, 1).data ?? [];
      // The limits leave room for JPEG, which doesn't keep pure red exactly. Only a fully
      // transparent dot counts as clear, so a ground filled with white or black would be told
      // apart as 'other'.
      return opacity === 0 ? 'clear' : red > 200 && green < 60 && blue < 60 ? 'red' : 'other';
    });
    return { width, height, corners };
  }, name);
  return { bytes: readFileSync(join(folder, name)).length, shown };
}

const choose = (file: string): Promise<void> =>
  office.getByRole('dialog', { name: 'Open a file' }).getByText(file).dblclick();

async function uploadLogo(file: string): Promise<void> {
  await office.getByRole('button', { name: 'Upload Logo' }).click();
  await choose(file);
  await office.getByText('Logo updated').last().waitFor();
}

// The photo's 4000 x 3000 dots are 3000 x 4000 when upright, and a fifth of that is 600 x 800. Its
// red patch, 1500 wide and 1200 high at the upper left of the raw rows, turns to the upper right
// and ends 240 wide and 300 high. Without the turn the first corner would be red.
it("stores an owner's photo upright and a clear logo clear, in the size that is printed", async () => {
  await openListPage(office, 'Grow Your Business', 'Business Profile Manager');
  await uploadLogo('photo.jpg');
  expect(photo.length).toBeGreaterThan(1_000_000);
  expect(await newest('logo')).toEqual({
    bytes: expect.toSatisfy((bytes: number) => bytes < 250_000),
    shown: { width: 600, height: 800, corners: ['other', 'red', 'other'] },
  });
  // The second upload waits for the same words, so the first message has to be gone, or that wait
  // would end before the new logo is stored.
  await office.getByText('Logo updated').last().waitFor({ state: 'detached' });
  await uploadLogo('clear.png');
  // 3000 x 1500 shrinks to 800 x 400, where the red bar is about 187 rows high. The lower left
  // corner lies beneath it and must still be transparent.
  expect((await newest('logo')).shown).toEqual({ width: 800, height: 400, corners: ['red', 'red', 'clear'] });
});

it("takes only pictures as an item's, and has it ready before the item can be saved", async () => {
  await office.getByRole('button', { name: 'Items', exact: true }).click();
  await office.getByText('Tea', { exact: true }).first().click();
  await office.getByRole('button', { name: 'Edit', exact: true }).click();
  const dialog = office.getByRole('dialog', { name: 'Edit Item' });
  const add = dialog.getByRole('button', { name: 'Add Item Image' });
  await add.click();
  await choose('prices.png');
  await dialog.getByText("That file isn't a picture").waitFor();

  await add.click();
  await choose('photo.jpg');
  await dialog.getByText('Preparing the picture…').waitFor();
  // Saving at this moment would store the item without its picture, so the button has to say that
  // it is disabled while the preparation runs.
  expect(await dialog.getByRole('button', { name: 'Save' }).getAttribute('aria-disabled')).toBe('true');
  await dialog.getByRole('img', { name: 'Item' }).waitFor();
  const isNext = () =>
    dialog.getByRole('textbox', { name: 'Item Code' }).evaluate((box) => box === document.activeElement);
  // The focus may arrive a little after the picture is shown, so it is polled instead of read
  // once.
  await expect.poll(isNext).toBe(true);
  await dialog.getByRole('button', { name: 'Save' }).click();
  await dialog.waitFor({ state: 'detached' });
  // An item's picture may be larger than a logo: 3000 x 4000 shrinks to 900 x 1200.
  expect((await newest('product')).shown).toMatchObject({ width: 900, height: 1200 });
  expect(shop.stored('SELECT image FROM products')).toEqual([
    [expect.stringMatching(/^\/products\/product-\d+\.jpeg$/)],
  ]);
});

it('shrinks a photo that was stored as a logo before, when it is first printed', async () => {
  // Calling the host directly goes round the page's upload, so the photo is stored in its full
  // size.
  const { fileName } = await office.evaluate(
    (data) => api!.files.saveStoredImage(data, 'old.jpg', 'logo'),
    photo.toString('base64'),
  );
  await office.evaluate((companyLogo) => api!.settings.set({ vals: { companyLogo } }), fileName);
  const stored = () => office.evaluate(async () => (await api!.settings.get()).vals.companyLogo);
  // Naming the large file in the settings must not replace it yet, otherwise the change awaited
  // below would prove nothing about printing.
  expect(await stored()).toBe(fileName);
  const till = await shop.openTill();
  await till.evaluate(() =>
    api!.printing.addPrinter({ name: 'Till', connectionType: 'network', address: '127.0.0.1:9', isDefault: true }),
  );
  await till.getByLabel('Scan or enter barcode / item name to add').fill('Tea');
  await till.keyboard.press('Enter');
  // F2 is pressed only when the line has its price, so that the sale isn't finished before the
  // item is in it.
  await expect.poll(() => till.getByLabel('Price/Unit').first().inputValue()).toBe('250');
  await till.keyboard.press('F2');
  // The sign of success is that the setting names another file. Whether the printer at that
  // address takes the receipt isn't checked.
  await expect.poll(stored, { timeout: 20_000 }).not.toBe(fileName);
  expect((await newest('logo')).shown).toMatchObject({ width: 600, height: 800 });
});

/** A white picture of a few KB, which takes gigabytes when it is drawn. */
function hugePicture(side: number): Buffer {
  // The PNG header holds width, height and then one bit per dot. The bytes left at zero mean
  // greyscale without interlacing.
  const header = Buffer.alloc(13);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  header.writeUInt8(1, 8);
  // Each PNG chunk is its data's length, its kind, the data and a checksum. The length counts the
  // data alone, while the checksum covers the kind as well.
  const part = (kind: string, data: Buffer): Buffer => {
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(Buffer.concat([Buffer.from(kind), data])));
    return Buffer.concat([length, Buffer.from(kind), data, sum]);
  };
  const dots = deflateSync(Buffer.alloc((side / 8 + 1) * side, 0xff));
  const parts = [part('IHDR', header), part('IDAT', dots), part('IEND', Buffer.alloc(0))];
  return Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), ...parts]);
}

// 20,000 x 20,000 are 400 million dots, which at four bytes each need 1.6 GB once drawn, however
// small the file is.
it('shows no picture at which the till would stand still', async () => {
  const { fileName } = await office.evaluate(
    (data) => api!.files.saveStoredImage(data, 'huge.png', 'logo'),
    hugePicture(20_000).toString('base64'),
  );
  await openListPage(office, 'Grow Your Business', 'Business Profile Manager');
  const logo = office.getByRole('img', { name: 'Logo' }).first();
  // The earlier logo must be seen first. Otherwise the wait for its absence could be met by a page
  // that hasn't loaded its logo yet.
  await logo.waitFor();
  await office.evaluate((companyLogo) => api!.settings.set({ vals: { companyLogo } }), fileName);
  await logo.waitFor({ state: 'detached' });
});
