/*
 * Plays through restores where the present books may differ from the backup, and checks both the
 * question asked beforehand and the books that come out of the answer. Before each test a shop
 * gets two tills with one session, and the first is filled and backed up. A test then lets the
 * tills go on working, writes the backup and the replaced books to files, and hands these to
 * askAboutLaterChanges or settleLaterChanges. What a till has sent matters throughout: write
 * changes its own books, while sync and untilQuiet exchange them with the service.
 */
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { LaterChanges } from '#shared/backup/backups';
import type { LedgerDraft } from '#shared/records/documents';
import type { ItemChanges } from '#shared/records/items';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { runPush } from '#shared/sync/push';
import { testRun } from '#shared/sync/push/testPush';
import { SYNCED } from '#shared/sync/sharing';
import { createExecutor } from '../db/executor';
import { TestTill, startTestService, untilQuiet, type TestService } from '../sync/testTills';
import { LAST_VERSION } from '#shared/db/migrations/records';
import { settleLaterChanges, askAboutLaterChanges, type Exchange } from './laterChanges';

let service: TestService;
let folder: string;
let own: TestTill;
let other: TestTill;
/**
 * Tests put other values into own, other and backup as they go. exchangeWith reads backup when it
 * is called, so a test that needs a newer one has to assign it first.
 */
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
  // This sync comes before the writes, so the parties, the soap and the cash are in the backup but
  // not sent yet. The other till has not synced at all.
  await own.sync();
  for (const name of ['Bilal', 'Asif']) await own.write({ kind: 'createParty', form: { name } });
  await own.write({ kind: 'createItem', form: { name: 'Soap', salePrice: 100, stock: 5 } });
  await own.write({ kind: 'postCashTxn', amount: 50, direction: 'in', desc: 'Float' });
  backup = own.backUp();
});

/**
 * An archive that shares only the name with the present shop: it comes from another computer and
 * another owner. Cases override single fields of it.
 */
const NAMED_ALIKE = {
  ...{ name: 'Corner Shop', isFromHere: false, isNamedOtherwise: false, hasSameOwner: false },
  staysAsSet: { undo: false, keep: true },
};

/** The restored backup and what it replaces, as files. */
function exchangeWith(till: TestTill): Exchange {
  // The paths are the same each time, so a new exchange overwrites the files of the one before.
  // Settling can remove the restored file, hence each exchange serves for one answer.
  const [restored, replaced] = [join(folder, 'restored.db'), join(folder, 'replaced.db')];
  writeFileSync(restored, backup.database);
  writeFileSync(replaced, till.db.serialize());
  return { restored, replaced };
}

// The last column is the suggested answer. Null also covers the case that no question comes back
// at all.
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
      // The first till has sent nothing since it was filled, so this sync brings the other one
      // nothing that the backup lacks.
      await other.sync();
      return other;
    },
    null,
  ],
  [
    'it moves to a computer that has later sales of the shop',
    async () => {
      // The contents of the backup go out first, then the party Later, and only then does the
      // other till read. It ends up with a party that the backup doesn't have.
      await untilQuiet(own);
      await own.write({ kind: 'createParty', form: { name: 'Later' } });
      await untilQuiet(own);
      await untilQuiet(other);
      return other;
    },
    'keep',
  ],
  ['it moves to a computer that has never synced', async () => other, 'keep'],
  [
    'this till has joined the others since',
    async () => {
      // The shop's books are at the service before a fresh till takes the place of the old one.
      // Its backup is made while it has only its own party, and the last sync then brings in the
      // rest, which the backup can't know.
      await untilQuiet(own);
      own = new TestTill(own.session);
      await own.write({ kind: 'createParty', form: { name: 'Alone' } });
      backup = own.backUp();
      await untilQuiet(own);
      return own;
    },
    'keep',
  ],
])('when %s, a restore suggests the right answer', async (_when, replaced, suggested) => {
  // This has to run before the comparison below, as a case may put a new till into own and a new
  // backup beside it.
  const till = await replaced();
  const archived = { ...NAMED_ALIKE, isFromHere: till === own };
  const question = await askAboutLaterChanges({ ...exchangeWith(till), archived });
  expect(question?.suggested ?? null).toBe(suggested);
});

// Once both tills have synced, a shared name doesn't make two shops one: the second case still
// counts as another shop, unless the backup is from here or has the same owner. Offline, the name
// decides.
it.each([
  { present: 'another till of the shop', archived: { ...NAMED_ALIKE, isNamedOtherwise: true }, isOther: false },
  { present: 'another shop of the same name', archived: NAMED_ALIKE, isOther: true },
  { present: 'another shop, which moved', archived: { ...NAMED_ALIKE, isFromHere: true }, isOther: false },
  { present: 'another shop with the same owner', archived: { ...NAMED_ALIKE, hasSameOwner: true }, isOther: false },
  { present: 'an offline shop', archived: { ...NAMED_ALIKE, isNamedOtherwise: true }, isOther: true },
  { present: 'an offline till', archived: NAMED_ALIKE, isOther: false },
])('$present meets a backup with $archived', async ({ present, archived, isOther }) => {
  // The wording of the case steers the setup. Another shop gets a session of its own, while a till
  // stays in the session of the first. Offline cases skip the sync, so the service can't tell
  // whose books these are.
  if (present.startsWith('another shop')) other = new TestTill(await service.openShop());
  await other.write({ kind: 'createParty', form: { name: 'Danish' } });
  if (!present.startsWith('an offline')) await untilQuiet(own, other);
  const question = await askAboutLaterChanges({ ...exchangeWith(other), archived });
  expect(question?.otherShop).toBe(isOther ? 'Corner Shop' : undefined);
});

/** Sells one piece of soap, which gets a number from the tax authority. */
async function sell(till: TestTill, ref: string): Promise<void> {
  const { items } = await till.books();
  const draft: LedgerDraft = {
    ...{ docKey: 'sale-invoices', type: DOC_KINDS['sale-invoices'].txnTitle, ref, date: '10/03/2025', partyId: null },
    items: [{ itemId: items[0]?.id ?? 0, qty: 1, unitId: 0, price: 100 }],
    ...{ total: 100, received: 100, paymentMethod: 'cash', taxAuthorityPending: true },
  };
  await till.write({ kind: 'postLedgerTxn', draft });
  // The status is a second write that finds the sale by its reference, so it has to follow the
  // posting. INV-1 gets the number TAX-INV-1.
  await till.write({ kind: 'setSaleTaxAuthorityStatus', saleRef: ref, status: 'synced', invoiceNo: `TAX-${ref}` });
}

/** Does what no cloud service hears of. */
async function workOnlyHere(till: TestTill): Promise<void> {
  // Changes an item by name, with the item as it was just read as the opened state. The callback
  // gets the id of the soap, since the box is made of it.
  const edit = async (name: string, changesWith: (soapId: number) => ItemChanges) => {
    const { items } = await till.books();
    const [item, soap] = [name, 'Soap'].map((wanted) => items.find((one) => one.name === wanted)!);
    await till.write({ kind: 'updateItem', id: item!.id, changes: changesWith(soap!.id), opened: item! });
  };
  await edit('Soap', () => ({
    batches: [{ batchNo: 'B-7', qty: 4 }],
    serials: [{ serialNo: 'S-1' }, { serialNo: 'S-2' }],
  }));
  // The box has to exist before it can be edited. Three pieces of soap at 100 make its cost of
  // 300.
  await till.write({ kind: 'createItem', form: { name: 'Box', salePrice: 300 } });
  await edit('Box', (rawMaterialId) => ({
    bom: [{ lineType: 'material', rawMaterialId, qty: 3, pricePerUnit: 100, cost: 300 }],
  }));
  await till.write({ kind: 'closeFiscalYear', periodStart: '01/07/2023', periodEnd: '30/06/2024' });
}

/**
 * Items are read by name and not by id, because another till may number the same item differently.
 * The order is fixed where a query can return several rows here.
 */
const ONLY_HERE = [
  'SELECT reference_no, tax_authority_status, tax_authority_invoice_no FROM sales ORDER BY 1',
  'SELECT name, batch_no, qty FROM product_batches JOIN products ON products.id = product_id',
  'SELECT name, serial_no FROM product_serials JOIN products ON products.id = product_id ORDER BY sort_order',
  `SELECT made.name, used.name, line.qty, line.cost FROM product_bom_items AS line
    JOIN products AS made ON made.id = product_id JOIN products AS used ON used.id = raw_material_id`,
  'SELECT period_start, period_end FROM fiscal_year_closes',
];
const onlyHere = ({ db }: TestTill) => ONLY_HERE.map((sql) => db.prepare(sql).raw().all());

it('names the sales that go for good, and loses nothing if later changes are kept', async () => {
  // Sends what the backup has, so that only the two sales below count as never sent.
  await untilQuiet(own);
  for (const ref of ['INV-1', 'INV-2']) await sell(own, ref);
  const exchange = exchangeWith(own);
  const { losses } = (await askAboutLaterChanges({ ...exchange, archived: NAMED_ALIKE }))!;
  expect(losses).toEqual({ undo: expect.stringContaining('2 sales that were never sent'), keep: '' });
  // Keeping the later changes costs nothing by itself. A warning appears only if the settings
  // don't stay as they are set here.
  const withEarlierSettings = { ...exchange, archived: { ...NAMED_ALIKE, staysAsSet: { undo: false, keep: false } } };
  expect((await askAboutLaterChanges(withEarlierSettings))?.losses.keep).toContain('settings will be those');
  await settleLaterChanges({ ...exchange, areStaffHere: false, hasOtherTills: false, answer: 'keep' });
  // The replaced books already have all that the backup has, so they can stay, and the restored
  // file is no longer there.
  expect(existsSync(exchange.restored)).toBe(false);
});

it.each(['a later shop', 'the shop that a mistaken restore has replaced'])(
  'each answer says how many sales the books then have, for a backup of %s',
  async (of) => {
    // INV-1 reaches both tills, INV-2 is only in the backup at first, and INV-3 comes from the
    // other till. As a later shop, the present books have all three. After the mistaken restore
    // they have INV-1 and INV-3. Either way undoing leaves the two sales of the backup, and
    // keeping gives three.
    await sell(own, 'INV-1');
    await untilQuiet(own, other);
    const earlier = own.backUp();
    await sell(own, 'INV-2');
    backup = own.backUp();
    await sell(other, 'INV-3');
    if (of === 'a later shop') await untilQuiet(own, other);
    else {
      await own.restore(earlier);
      await untilQuiet(own, other);
    }
    const archived = { ...NAMED_ALIKE, isFromHere: true };
    const { suggested, sales: said } = (await askAboutLaterChanges({ ...exchangeWith(own), archived }))!;
    for (const answer of ['undo', 'keep'] as const) {
      // The first answer has already altered its files, so the second starts from fresh ones.
      const exchange = exchangeWith(own);
      await settleLaterChanges({ ...exchange, areStaffHere: false, hasOtherTills: false, answer });
      // If the restored file is gone, the replaced books are those that stay in use.
      const db = new Database(existsSync(exchange.restored) ? exchange.restored : exchange.replaced);
      expect(db.prepare('SELECT count(*) FROM sales').pluck().get(), answer).toBe(said[answer]);
      db.close();
    }
    expect(said).toEqual({ undo: 2, keep: 3 });
    expect(suggested).toBe(of === 'a later shop' ? 'undo' : 'keep');
  },
);

it('goes on telling the other tills, whatever versions somebody has written into the backup', async () => {
  await untilQuiet(own, other);
  // The records stand one below the last version and the till claims to have heard the last one,
  // which leaves counting upwards hardly any room. The sale after the restore must reach the other
  // till all the same.
  own.db.exec(`UPDATE records SET version = ${LAST_VERSION} - 1;
    INSERT OR REPLACE INTO app_kv (key, value) VALUES ('sync.heard', ${LAST_VERSION})`);
  await own.restore(own.backUp());
  await sell(own, 'INV-1');
  await untilQuiet(own, other);
  expect(other.db.prepare('SELECT reference_no FROM sales').pluck().all()).toEqual(['INV-1']);
});

it('takes over what another till has done, sent or not, without asking the service', async () => {
  await untilQuiet(own, other);
  // Only the backup has this party so far, so the books of the other till can't just stay.
  await own.write({ kind: 'createParty', form: { name: 'Danish' } });
  backup = own.backUp();
  await sell(other, 'INV-1');
  await workOnlyHere(other);
  const before = onlyHere(other);
  // One sale, one batch, two serial numbers, one material line and one closed year make six rows.
  // The count guards against comparing empty results further down.
  expect(before.flat()).toHaveLength(6);

  const exchange = exchangeWith(other);
  await settleLaterChanges({ ...exchange, areStaffHere: false, hasOtherTills: false, answer: 'keep' });
  const file = new Database(exchange.restored);
  // A database with a write-ahead log can't be opened in memory.
  file.pragma('journal_mode = DELETE');
  const restored = new TestTill(other.session, undefined, { ...backup, database: file.serialize() });
  // Compared before any sync, so the rows can only have come out of the two files. The sync that
  // follows must neither lose them nor keep them from the first till.
  expect(onlyHere(restored)).toEqual(before);
  await untilQuiet(restored, own);
  for (const till of [restored, own]) expect(onlyHere(till)).toEqual(before);
});

it.each(['has its own service', 'has yet to meet the shop’s service'])(
  'makes one of what a new computer has, too, since it sold before the restore, and %s',
  async (where) => {
    // Both computers enter the same item and the same party by themselves, with different stock.
    // Merging has to recognize them as one, though neither has heard of the other's records.
    const enter = async (till: TestTill, stock: number) => {
      await till.write({
        kind: 'createItem',
        form: { name: 'Atlas', itemCode: '9789690102345', salePrice: 450, stock },
      });
      await till.write({
        kind: 'createParty',
        form: { name: 'City School', phone: '03001112223', openingBalance: 5000 },
      });
    };
    const sellAtlas = async (till: TestTill, ref: string) => {
      const itemId = (await till.books()).items.find(({ name }) => name === 'Atlas')!.id;
      const { txnTitle: type } = DOC_KINDS['sale-invoices'];
      const items = [{ itemId, qty: 1, unitId: 0, price: 450 }];
      const draft = { type, ref, date: '10/03/2025', partyId: null, items, total: 450, received: 450 };
      await till.write({ kind: 'postLedgerTxn', draft: { docKey: 'sale-invoices', paymentMethod: 'cash', ...draft } });
    };
    await enter(own, 10);
    for (const ref of ['INV-1', 'INV-2']) await sellAtlas(own, ref);
    await untilQuiet(own);
    backup = own.backUp();
    const isAlone = where === 'has its own service';
    // Alone, the computer belongs to a shop of its own and syncs with it. Otherwise it has the
    // session of the backed-up shop but hasn't synced yet.
    const computer = new TestTill(isAlone ? await service.openShop() : own.session);
    await enter(computer, 1);
    await sellAtlas(computer, 'INV-1');
    if (isAlone) await untilQuiet(computer);

    const exchange = exchangeWith(computer);
    await settleLaterChanges({ ...exchange, areStaffHere: false, hasOtherTills: false, answer: 'keep' });
    const file = new Database(exchange.restored);
    file.pragma('journal_mode = DELETE');
    const restored = new TestTill(computer.session, undefined, { ...backup, database: file.serialize() });
    // The restored till is checked before and after a sync, as each round ends with one. The first
    // till follows only if it belongs to the same shop.
    for (const till of [restored, restored, ...(isAlone ? [] : [own])]) {
      const { items, parties, ledger } = await till.books();
      // The stock of 10 in the backup less three sales makes 7. The single piece entered on the
      // new computer isn't added, and the opening balance stays 5000 instead of doubling. Both
      // sales called INV-1 remain, which makes three entries.
      expect(items.filter(({ name }) => name === 'Atlas')).toMatchObject([{ itemCode: '9789690102345', stock: 7 }]);
      expect(parties.filter(({ name }) => name === 'City School')).toMatchObject([{ balance: 5000 }]);
      expect(ledger).toHaveLength(3);
      await untilQuiet(restored, own);
    }
  },
);

describe('a service that gives records ids of its own', () => {
  /** As if the till had just sent all that it has. */
  const noteSent = ({ db }: TestTill) => {
    // Gives each synced row an id of the service, 1000 above its own, so that row 2 becomes 1002.
    // Where a table records its changes, the row also counts as unchanged since it was sent. What
    // is written afterwards counts as unsent.
    db.exec("DELETE FROM app_kv WHERE key IN ('sync.cloudBooks', 'sync.mark')");
    for (const [table, { key = 'id', changedAt, keepsRemoved }] of Object.entries(SYNCED))
      if (!keepsRemoved)
        db.exec(`INSERT INTO taking_in (id) VALUES (1);
          UPDATE ${table} SET sync = 1, remote_id = 1000 + ${key}${changedAt ? `, synced_last_updated = ${changedAt}` : ''};
          DELETE FROM taking_in;`);
  };

  /** What the restored till sends first. */
  const sentAfter = async (till: TestTill, answer: LaterChanges): Promise<string[]> => {
    // Settles the exchange and then pushes from the restored file to a recorder in place of the
    // service. Each record becomes its target, its id and its name, and a record without an id yet
    // shows only the other two.
    const exchange = exchangeWith(till);
    await settleLaterChanges({ ...exchange, areStaffHere: false, hasOtherTills: false, answer });
    const db = new Database(exchange.restored);
    const cloud = testRun(createExecutor(() => db));
    await runPush(cloud.run);
    db.close();
    return cloud.sent.flatMap(({ to, records }) =>
      records.map(({ id, del_id, product_id, name }) =>
        [to, id ?? del_id ?? product_id, name].filter(Boolean).join(' '),
      ),
    );
  };

  // Runs after the outer setup, whose backup was made before these ids existed. Tests here
  // therefore make a new backup.
  beforeEach(() => noteSent(own));

  it('hears what the restored shop undoes', async () => {
    await sell(own, 'INV-1');
    noteSent(own);
    backup = own.backUp();
    await own.write({ kind: 'updateParty', id: 1, changes: { phone: '0300' } });
    await own.write({ kind: 'createItem', form: { name: 'Tea', salePrice: 20 } });
    await sell(own, 'INV-2');
    noteSent(own);
    // The sale INV-2 and the item Tea are both second in their tables, so their deletions look the
    // same.
    const [sale, item] = ['deleted-tavo 1002', 'deleted-tavo 1002'];
    // Tea and INV-2 came after the backup and are deleted at the service, and Bilal is sent again
    // without the new phone number. INV-1 is in both books, so nothing is sent for it.
    expect(await sentAfter(own, 'undo')).toEqual(['product-deletes 1002', sale, item, 'companies 1001 Bilal']);
  });

  it('gets what only the backup has, and what only the replaced books had', async () => {
    // This till starts as a copy of the first, with the same ids of the service. Only Danish and
    // Chand then differ, each the third party in its own books, and neither may be taken for the
    // other.
    const other = new TestTill(own.session, undefined, own.backUp());
    await own.write({ kind: 'createParty', form: { name: 'Danish' } });
    backup = own.backUp();
    await other.write({ kind: 'createParty', form: { name: 'Chand' } });
    expect(await sentAfter(other, 'keep')).toEqual(['companies Danish', 'companies Chand']);
  });
});
