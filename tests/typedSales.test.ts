// A cashier who scans, types, corrects and changes their mind at random, at the speed of a person and of a scanner. What
// they meant must be what is charged. `TYPED_SALES=800 npm test -- typedSales` tries that many new rows of sales.
import './randomCases';
import fc from 'fast-check';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { SALES, isQuick, sell, type Sale } from './deeds';
import { EGGS, GOODS, PARTIES, SAMOSA, round } from './meant';
import { startShop, type Shop } from './shop';
import { forgetOpenSales } from './till';
import { Typist, seeded } from './typist';

const { TYPED_SALES } = process.env;
/** A random test takes as long as it tries. */
const MOST_MS = 60_000;

/** Each of them once charged something else than was meant, lost what was typed, or led the cursor astray. */
const FOUND: Sale[][] = [
  // The name was added to the one that stood there.
  [
    {
      steps: [
        ['scans', 'Tea', 1],
        ['names the customer', 'Tea', 1],
        ['names the customer', 'Tea', 2],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // The list of an emptied search box kept the arrow keys.
  [
    {
      steps: [
        ['changes their mind', 'Cola', 2],
        ['types the quantity first', 'Sugar', 10],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // F2 did nothing so soon after the last sale.
  [
    { steps: [['scans', 'Cola', 1]], end: ['presses twice', 'Tea', 1] },
    { steps: [['changes the price', 'Tea', 7]], end: ['forgets to press Enter', 'Cola', 1] },
  ],
  // F2 was lost while the last sale was still being stored, and of a code that was being scanned then, half stayed in the
  // search box.
  [
    { steps: [['scans', 'Cola', 1]], end: ['saves', 'Cola', 1] },
    { steps: [['scans', 'Cola', 1]], end: ['saves', 'Cola', 1] },
  ],
  // The notice of a low stock took the keys, and the quantity was searched for.
  [
    {
      steps: [
        ['names the customer', 'Cola', 8],
        ['weighs', 'Saffron', 10],
      ],
      end: ['takes a part', 'Tea', 8],
    },
  ],
  // A price that was agreed on was forgotten with the next one.
  [
    {
      steps: [
        ['names in a row', 'Cola', 1],
        ['corrects', 'Cola', 2],
        ['changes the price', 'Cola', 1],
        ['names', 'Cola', 1],
      ],
      end: ['forgets to press Enter', 'Cola', 1],
    },
  ],
  // A click into the box that had the cursor already placed it behind the figure.
  [{ steps: [['scans', 'Cola', 1]], end: ['takes a part', 'Cola', 8] }],
  // Escape took nothing back, and what was marked among the payment methods was lost at F2.
  [
    {
      steps: [
        ['scans', 'Tea', 1],
        ['takes back what was typed', 'Tea', 1],
        ['takes back what was typed', 'Tea', 2],
      ],
      end: ['sells on credit', 'Tea', 4],
    },
  ],
  // Of a code that came with a pause, the first digit was a quantity. At a click on Save, the marked method was lost, too.
  [
    {
      steps: [
        ['scans', 'Cola', 2],
        ['scans with a pause', 'Cola', 1],
        ['scans with a pause', 'Cola', 2],
      ],
      end: ['sells on credit', 'Tea', 5],
    },
  ],
  // A weight was added to what had been scanned by mistake, and a quantity outlived the unknown code that it was for.
  [
    {
      steps: [
        ['weighs', 'Sugar', 10],
        ['weighs', 'Sugar', 10],
        ['corrects', 'Sugar', 7],
        ['scans what nobody sells', 'Tea', 3],
        ['scans', 'Tea', 4],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // Escape closed the list, and the quantity stayed for what was scanned next.
  [{ steps: [['takes the quantity back', 'Cola', 12]], end: ['saves', 'Cola', 1] }],
  // Escape came before the quantity that it was to take back, as the host was asked about that first.
  [
    {
      steps: [
        ['scans', 'Cola', 12],
        ['takes the quantity back', 'Brown Sugar', 14],
      ],
      end: ['sells on credit', 'Saffron', 3],
    },
  ],
  // A figure that can't be meant was left with Enter, and the right one became the next quantity.
  [
    {
      steps: [
        ['scans', 'Tea', 4],
        ['corrects a refused quantity', 'Tea', 2],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // Escape left a half name in the search box, and the sale wasn't stored.
  [{ steps: [['scans instead of a name', 'Cola', 1]], end: ['saves', 'Tea', 1] }],
  // The arrow key down only opened the list of units, and Enter kept the old one: twelve eggs cost as much as one.
  [{ steps: [['sells dozens', 'Cola', 2]], end: ['saves', 'Tea', 1] }],
  // After F2 had refused half a name, Escape left it there.
  [
    {
      steps: [
        ['scans', 'Cola', 1],
        ['names the customer', 'Cola', 1],
        ['takes half a customer back', 'Cola', 2],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // A customer who had been taken out of the box came back with Escape, though the cashier had gone there anew.
  [
    {
      steps: [
        ['scans', 'Cola', 1],
        ['names the customer', 'Cola', 2],
        ['forgets the customer', 'Cola', 1],
        ['takes half a customer back', 'Cola', 2],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // After a scan at the Save button the list of all items opened, and took the keys that were for the quantity.
  [
    {
      steps: [
        ['scans', 'Cola', 1],
        ['takes the money first', 'Cola', 8],
        ['sells dozens', 'Cola', 3],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // The list of a figure stayed open when F2 had taken it, and held the arrow keys in the next sale.
  [
    { steps: [['scans', 'Cola', 1]], end: ['forgets Enter after the quantity', 'Cola', 1] },
    {
      steps: [
        ['types the quantity first', 'Cola', 1],
        ['scans', 'Cola', 1],
      ],
      end: ['saves', 'Cola', 3],
    },
  ],
  // All of that outlives its page.
  [
    {
      steps: [
        ['scans', 'Cola', 3],
        ['sells dozens', 'Cola', 3],
        ['changes the price', 'Cola', 3],
        ['gives a discount', 'Cola', 5],
        ['takes the money first', 'Cola', 2],
        ['loses the page', 'Cola', 4],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
  // F4 left a name behind in the search box, and how many were scanned late became the money, so that the customer owed the rest.
  [{ steps: [['scans', 'Cola', 1]], end: ['is handed one more at the payment', 'Soap', 1] }],
  // What a customer had paid of their bill was forgotten when they took something else instead.
  [
    {
      steps: [
        ['scans', 'Cola', 1],
        ['takes the money first', 'Cola', 1],
        ['takes the last one away', 'Cola', 1],
        ['scans', 'Saffron', 4],
      ],
      end: ['saves', 'Tea', 1],
    },
  ],
];

let shop: Shop;
let till: Page;
/** The sales so far that were charged as meant. */
let agreed = 0;
beforeAll(async () => {
  shop = await startShop();
  await stockUp();
  till = await shop.openTill();
  await till.setViewportSize({ width: 1366, height: 768 });
  // All pages have one clock, so each of them costs time at every key.
  for (const other of till.context().pages()) if (other !== till) await other.close();
  // The false clock hides from a page how it was loaded, and the program asks for that.
  await till
    .context()
    .addInitScript(() => Object.assign(globalThis, { entries: performance.getEntriesByType.bind(performance) }));
  await till.clock.install();
  await till
    .context()
    .addInitScript(() => Object.assign(performance, { getEntriesByType: Reflect.get(globalThis, 'entries') }));
  await clearTill();
});
afterAll(() => shop?.program.remove());

async function stockUp(): Promise<void> {
  await shop.office.evaluate(() => api?.settings.set({ toggles: { txn_negative_stock: true } }));
  const { changes } = await shop.write({ kind: 'createUnit', full: 'Piece', short: 'Pc' });
  const unitId = changes.units?.put?.[0]?.id;
  for (const { name, code, price, stock = 1e6, wholesale } of GOODS) {
    const form = { name, unitId, stock, barcode: code, salePrice: price };
    const bulk = wholesale && {
      isWholesaleEnabled: true,
      wholesalePrice: wholesale.price,
      minWholesaleQty: wholesale.from,
    };
    await shop.write({ kind: 'createItem', form: { ...form, ...bulk } });
  }
  const dozen = (await shop.write({ kind: 'createUnit', full: 'Dozen', short: 'Dz' })).changes.units?.put?.[0]?.id;
  const { name: eggs, code: barcode, price: salePrice } = EGGS;
  const form = { name: eggs, unitId, secondaryUnitId: dozen, conversionRate: 1 / 12, stock: 1e6, barcode, salePrice };
  await shop.write({ kind: 'createItem', form });
  const samosa = { name: SAMOSA.name, unitId, stock: 1e6, barcode: SAMOSA.code, salePrice: SAMOSA.price };
  await shop.write({ kind: 'createItem', form: samosa });
  for (const name of PARTIES) await shop.write({ kind: 'createParty', form: { name, phone: '03001234567' } });
}

/** Begins anew, whatever is open there. From then on, only the typist lets time pass. */
async function clearTill(): Promise<void> {
  const address = till.url();
  await till.clock.resume();
  // The till leaves its sale to the next one when it goes.
  await till.goto(new URL('/', address).href);
  await till.waitForFunction(() => globalThis.api);
  await forgetOpenSales(till);
  await till.goto(address);
  await till.getByRole('button', { name: 'Save', exact: true }).waitFor();
  await till.getByText('Starting up…').waitFor({ state: 'detached' });
  await till.clock.pauseAt(await till.evaluate(() => Date.now() + 1000));
}

/** The sales after that one, each as it was meant. */
function storedSince(last: number) {
  const sales = shop.stored(`SELECT s.id, c.name, s.grand_total, s.paid FROM sales s
    LEFT JOIN companies c ON c.id = s.customer_id WHERE s.id > ${last} ORDER BY s.id`);
  return (sales as [number, string | null, number, number][]).map(([id, party, total, paid]) => {
    const goods = shop.stored(`SELECT product_name, sum(quantity), sum(quantity * unit_price) FROM sale_items
      WHERE sale_id = ${id} GROUP BY product_name ORDER BY min(product_id)`) as [string, number, number][];
    return {
      party,
      goods: goods.map(([name, qty, cost]) => [name, round(qty), round(cost)]),
      total: round(total),
      paid: round(paid),
    };
  });
}

async function sellAll(sales: readonly Sale[], pace: number): Promise<void> {
  const typist = new Typist(till, seeded(pace));
  const told = { quantityFirst: pace % 2 === 0, shortCodes: pace % 4 < 2 };
  await till.evaluate((txnEntry) => api?.settings.set({ txnEntry }), told);
  const [last] = shop.stored('SELECT coalesce(max(id), 0) FROM sales').flat() as [number];
  try {
    const meant = [];
    for (const [place, sale] of sales.entries()) {
      meant.push(await sell(typist, told, sale));
      const next = sales[place + 1];
      if (!next || !isQuick(next)) await typist.seeSaved(() => storedSince(last).length > place);
    }
    expect(storedSince(last)).toEqual(meant);
    agreed += sales.length;
    if (TYPED_SALES) console.info(`${agreed} sales were charged as meant`);
  } catch (error) {
    if (TYPED_SALES) console.info('Not so:', JSON.stringify([sales, pace]), String(error), typist.pressed.join(' '));
    await clearTill();
    throw new Error(`The keys were ${typist.pressed.join(' ')}`, { cause: error });
  }
}

it('charges what was meant', { retry: 0, timeout: 0 }, async () => {
  await fc.assert(fc.asyncProperty(SALES, fc.nat(), sellAll), {
    examples: FOUND.map((sales): [Sale[], number] => [sales, 1]),
    ...(TYPED_SALES ? { numRuns: Number(TYPED_SALES) } : { interruptAfterTimeLimit: MOST_MS }),
  });
});
