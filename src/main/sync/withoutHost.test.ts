// A till that sends only new master data, as the browser and the phone do, beside one that sends everything.
import { itemEditOf } from '#shared/rules/itemEdits';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { sharedColumns } from '#shared/sync/books/forms';
import { MASTER_DATA_STEPS } from '#shared/sync/steps';
import { TestTill, startTestService, untilQuiet, type Line, type TestService } from './testTills';

let service: TestService;
// The `void` makes the hook resolve to nothing, because Vitest takes a function returned from
// `beforeAll` for a cleanup to run later.
beforeAll(async () => void (service = await startTestService()));
afterAll(() => service.cloud.close());

/**
 * Both tills work in the same shop, so what one sends the other can take in. Each test opens a
 * shop for itself, which lets it compare whole item lists.
 */
async function openTills() {
  const session = await service.openShop();
  return { browser: new TestTill(session, MASTER_DATA_STEPS), desktop: new TestTill(session) };
}
const itemsOf = async (till: TestTill) =>
  (await till.books()).items.map(({ name, stock, salePrice }) => [name, stock, salePrice]);

it('shares items with their lists once, although every answer to it is lost at first', async () => {
  const { browser, desktop } = await openTills();
  await browser.write({ kind: 'createCategory', name: 'Drinks' });
  await browser.write({ kind: 'createUnit', full: 'Packet', short: 'Pkt' });
  const { categories, units } = await browser.books();
  const [categoryId, unitId] = [categories.at(-1)?.id, units.at(-1)?.id];
  await browser.write({
    kind: 'createItem',
    form: { name: 'Tea', itemCode: 'tea', salePrice: 250, stock: 12, categoryId, unitId, altBarcodes: ['899'] },
  });
  const heard = new Set<string>();
  // The request is delivered before the error is thrown, so the service has already acted on it
  // and the till can't know. This happens once per path; GET requests and later tries get their
  // answers.
  const losing: Line = async ({ method, path }, deliver) => {
    const answer = await deliver();
    if (method === 'GET' || heard.has(path)) return answer;
    heard.add(path);
    throw new Error('Lost');
  };
  // Three paths lose one answer each. Even if a cycle stops at its first loss, three cycles use up
  // the losses and the fourth can finish.
  for (let cycle = 0; cycle < 4; cycle++) await browser.sync(losing);
  expect(heard).toEqual(new Set(['/api/categories', '/api/units', '/api/products']));
  await desktop.write({ kind: 'createItem', form: { name: 'Sugar', itemCode: 'sugar', salePrice: 150, stock: 5 } });
  await untilQuiet(desktop, browser);
  for (const till of [browser, desktop]) {
    // A second Tea here would mean that sending again after a lost answer had made the item twice.
    expect((await itemsOf(till)).sort()).toEqual([
      ['Sugar', 5, 150],
      ['Tea', 12, 250],
    ]);
    const books = await till.books();
    const tea = books.items.find(({ name }) => name === 'Tea');
    // The category is looked up by the id that this till holds and then compared by name, so the
    // tills needn't use the same ids.
    const category = books.categories.find(({ id }) => id === tea?.categoryId);
    expect([tea?.altBarcodes, category?.name]).toEqual([['899'], 'Drinks']);
  }
});

it('keeps an edit that it never sends, and empties the books only when nothing else is in them', async () => {
  const { browser, desktop } = await openTills();
  await browser.write({ kind: 'createItem', form: { name: 'Tea', itemCode: 'tea', salePrice: 250, stock: 12 } });
  expect(await browser.wipeIfSynced()).toEqual({ kind: 'pending', count: 1 });
  await untilQuiet(browser, desktop);

  const [tea] = (await browser.books()).items;
  await browser.write({ kind: 'updateItem', ...itemEditOf(tea!, { salePrice: 300 }) });
  // The cloud lists the item anew, with the price that it has.
  const [known] = (await desktop.books()).items;
  // Moving the stock makes the cloud list Tea again at 250, with 17 in stock. The browser must
  // still show 300 and 12 afterwards.
  await desktop.write({ kind: 'adjustStock', itemId: known!.id, delta: 5 });
  await desktop.sync();
  expect(await browser.sync()).toMatchObject({ lastError: null, pendingCount: 0 });
  expect(await itemsOf(browser)).toEqual([['Tea', 12, 300]]);
  // The edit isn't pending, as the sync above has shown, yet it exists nowhere else. The wipe
  // therefore has to refuse with a kind of its own.
  expect(await browser.wipeIfSynced()).toEqual({ kind: 'neverSent', count: 1 });
});

it('takes an item that is made again under the code of a deleted one for that item', async () => {
  const { browser, desktop } = await openTills();
  const form = { name: 'Tea', itemCode: 'tea', salePrice: 250, stock: 12 };
  await browser.write({ kind: 'createItem', form });
  await untilQuiet(browser, desktop);
  const [tea] = (await browser.books()).items;
  await browser.write({ kind: 'deleteItem', id: tea!.id });
  await browser.write({ kind: 'createItem', form: { ...form, salePrice: 300 } });
  expect(await browser.sync()).toMatchObject({ lastError: null, pendingCount: 0 });

  await desktop.write({ kind: 'createItem', form: { name: 'Sugar', itemCode: 'sugar', salePrice: 150 } });
  await untilQuiet(desktop, browser);
  // The price of 300 stays in the browser's books, while the desktop keeps 250. Sugar was made
  // without a stock and counts as 0.
  expect((await itemsOf(browser)).sort()).toEqual([
    ['Sugar', 0, 150],
    ['Tea', 12, 300],
  ]);
  expect(await itemsOf(desktop)).toContainEqual(['Tea', 12, 250]);
  expect(await browser.wipeIfSynced()).toEqual({ kind: 'neverSent', count: 1 });
});

/**
 * The body is raw text because `JSON.stringify` can't write a number such as 1e999. A refusal by
 * the service doesn't throw, since `fetch` rejects only when the request itself fails.
 */
const sendByHand = ({ session: { token, baseUrl } }: TestTill, table: string, body: string) =>
  fetch(`${baseUrl}/api/${table}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body,
  });

it('goes on syncing whatever somebody has sent by hand in place of a value', async () => {
  const { desktop } = await openTills();
  for (const table of ['companies', 'categories', 'brands', 'accounts', 'units', 'products'] as const)
    for (const value of ['1e999', '-1e999', '1.5', '0', '99', '""', '"x"', '"\\u0000"', '"\\ud800"', '[]', '[1]'])
      for (const column of [...sharedColumns(table).keys(), 'barcodes', 'quantity', 'a_balance']) {
        const name = JSON.stringify(`${table} ${column} ${value}`);
        // The odd value stands last on purpose: when the column is `name` or `code`, the key
        // occurs twice, and a parser like `JSON.parse` keeps the later one.
        await sendByHand(
          desktop,
          table,
          `{ "name": ${name}, "a_title": ${name}, "code": ${name}, "${column}": ${value} }`,
        );
      }
  expect(await desktop.sync()).toMatchObject({ lastError: null, pendingCount: 0, differences: [] });
  // Shows that many of the odd rows were really stored, so the clean sync above had something to
  // cope with.
  expect((await desktop.books()).parties.length).toBeGreaterThan(50);
}, 120_000);

it('takes in a party that a salesman has sent by hand, and numbers the next ones as ever', async () => {
  const { browser, desktop } = await openTills();
  const withValuesThatNoTillStores = { name: 'Asif', company: null, group_name: null, phone: true, cf1: {} };
  // Counting on from 9007199254740991 gives 9007199254740992, and adding 1 to that changes nothing
  // in a double. The second new party would get the id of the first, which is why two are made
  // below.
  const withTheLastNumber = { name: 'Zia', client_uid: `x.${Number.MAX_SAFE_INTEGER}` };
  for (const odd of [withValuesThatNoTillStores, withTheLastNumber])
    await sendByHand(desktop, 'companies', JSON.stringify(odd));
  await untilQuiet(desktop, browser);
  for (const name of ['Bilal', 'Sana']) await desktop.write({ kind: 'createParty', form: { name } });
  await untilQuiet(desktop, browser);
  for (const till of [desktop, browser]) {
    const { parties } = await till.books();
    expect(parties.map(({ name }) => name).sort()).toEqual(['Asif', 'Bilal', 'Sana', 'Zia']);
    expect(new Set(parties.map(({ id }) => id)).size).toBe(4);
  }
});
