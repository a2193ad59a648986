import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { TestTill, startTestService, untilQuiet, type TestService } from '../sync/testTills';
import { settleLaterChanges, suggestForLaterChanges, type Exchange } from './laterChanges';

let service: TestService;
let folder: string;
let own: TestTill;
let other: TestTill;
let backup: ReturnType<TestTill['backUp']>;
beforeAll(async () => {
  service = await startTestService();
  folder = mkdtempSync(join(tmpdir(), 'tavo-later-'));
});
afterAll(async () => {
  await service.cloud.close();
  rmSync(folder, { recursive: true });
});

beforeEach(async () => {
  const session = await service.openShop();
  [own, other] = [new TestTill(session), new TestTill(session)];
  await own.begin();
  await own.sync();
  for (const name of ['Bilal', 'Asif']) await own.write({ kind: 'createParty', form: { name } });
  await own.write({ kind: 'createItem', form: { name: 'Soap', salePrice: 100, stock: 5 } });
  await own.write({ kind: 'postCashTxn', amount: 50, direction: 'in', txnType: 'Entry', desc: 'Float' });
  backup = own.backUp();
});

/** The restored backup and what it replaces, as files. */
function exchangeWith(till: TestTill): Exchange {
  const [restored, replaced] = [join(folder, 'restored.db'), join(folder, 'replaced.db')];
  writeFileSync(restored, backup.database);
  writeFileSync(replaced, till.db.serialize());
  return { restored, replaced };
}

it.each<[string, () => Promise<TestTill>, string | null]>([
  ['nothing has changed since', async () => own, null],
  ['only the backup itself was sent since', () => untilQuiet(own).then(() => own), null],
  [
    'a price has changed since',
    async () => {
      await own.write({ kind: 'setItemPrice', itemId: 1, price: 900 });
      await untilQuiet(own);
      return own;
    },
    'undo',
  ],
  [
    'it moves to a computer that has synced no more than the backup',
    async () => {
      await other.begin();
      await other.sync();
      return other;
    },
    null,
  ],
  [
    'it moves to a computer that has later sales of the shop',
    async () => {
      await untilQuiet(own);
      await own.write({ kind: 'createParty', form: { name: 'Later' } });
      await untilQuiet(own);
      await other.begin();
      await untilQuiet(other);
      return other;
    },
    'keep',
  ],
  ['it moves to a computer that has never synced', async () => other, 'keep'],
])('when %s, a restore suggests the right answer', async (_when, replaced, suggested) => {
  expect(await suggestForLaterChanges(exchangeWith(await replaced()))).toBe(suggested);
});

it('refuses to keep changes that were never sent, as they would be lost', async () => {
  await untilQuiet(own);
  await own.write({ kind: 'createParty', form: { name: 'Later' } });
  await expect(settleLaterChanges({ ...exchangeWith(own), answer: 'keep' })).rejects.toThrow(
    'One change on this computer',
  );
});
