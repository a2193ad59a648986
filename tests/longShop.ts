import type { Page } from 'playwright-core';
import { databasePath } from '#main/db/database';
import { passWelcome } from './program';
import { startShop, type Shop } from './shop';
import { replaceBooks, shopFile } from './shops/shopFile';
import type { ShopSize } from './shops/trade';

/** A shop that has traded for four years. `openOffice` opens one more of its main windows, which has the whole history. */
export interface LongShop extends Shop {
  openOffice(): Promise<Page>;
}

export async function startLongShop(size: ShopSize): Promise<LongShop> {
  const shop = await startShop();
  const { program } = shop;
  // The host keeps what it has read of its books.
  await program.stop();
  await replaceBooks(databasePath(program.dataFolder), await shopFile(size));
  await program.start();
  const openOffice = async (): Promise<Page> => {
    const office = await program.openPage();
    await passWelcome(office);
    await office.getByRole('progressbar', { name: 'Loading your history' }).waitFor({ state: 'detached' });
    return office;
  };
  return { ...shop, office: await openOffice(), openOffice };
}
