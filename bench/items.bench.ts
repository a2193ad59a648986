import { byTurns, compareBy, shared, type Benchmark } from './benchmark';
import { timeUntilShown, type Sought } from './inPage';
import { withShops, type InstalledShop } from './program/installShop';
import { placeOf, wholeHistory } from './program/screens';

/** What the owner waits for on the items page, in milliseconds. Each is the first of its kind after a start. */
interface Visit {
  /** From the click in the navigation to the painted list. */
  open: number;
  /** From a key in the search box to the list of what it finds. */
  filter: number;
  /** From the click on an item to its painted transactions. */
  show: number;
}

const SIZES = {
  large: { sales: 50_000, items: 50_000, parties: 300 },
  small: { sales: 500, items: 500, parties: 300 },
};

const ITEMS_ENTRY = '[data-tour="nav"] [aria-label="Items"]';
const SEARCH_BOX = '[data-tour="list-search"] input';
const FIRST_ROW = '[data-tour="list-items"] [data-index="0"]';
const TRANSACTION = '[role=grid] [data-index]';

/** The least that a quick user takes between one action and the next. */
const PAUSE_MS = 200;
const pause = (): Promise<void> => new Promise((resolve) => setTimeout(resolve, PAUSE_MS));

async function visit({ start }: InstalledShop): Promise<Visit> {
  const shop = await start();
  const { office } = shop;
  await wholeHistory(office);
  const timeClick = async (selector: string, sought: Sought): Promise<number> => {
    const { x, y } = await placeOf(office, selector);
    await pause();
    return timeUntilShown(office, sought, () => office.mouse.click(x, y));
  };

  const open = await timeClick(ITEMS_ENTRY, { selector: FIRST_ROW, text: '^Item 1Rs' });
  await office.click(SEARCH_BOX);
  await pause();
  // In both shops the first item with a 0 has been traded.
  const filter = await timeUntilShown(office, { selector: FIRST_ROW, text: '^Item 10Rs' }, () =>
    office.keyboard.press('0'),
  );
  const show = await timeClick(FIRST_ROW, { selector: TRANSACTION, text: 'Sale Invoice|Purchase Bill' });
  await shop.stop();
  return { open, filter, show };
}

const visits = shared(() => withShops(SIZES, (shops) => byTurns(5, shops, visit)));

const WAITS: [keyof Visit, string][] = [
  ['open', 'opening the page'],
  ['filter', 'the first key in the search'],
  ['show', 'showing the first item'],
];

export const benchmarks: Benchmark[] = WAITS.map(([figure, name]) => ({
  name: `items: ${name}, 50,000 items and sales to 500`,
  limit: 2,
  measure: async () => compareBy(await visits(), figure),
}));
