// Business of every kind, as somebody at a till does it with what that till shows, and as the model notes it.
import type { BusinessData } from '#shared/erp/snapshot';
import type { ErpWriteOp } from '#shared/erp/writeOp';
import {
  LEDGER_DOC_KEYS,
  NON_LEDGER_DOC_KEYS,
  type LedgerDocKey,
  type LedgerLine,
  type LedgerTxnRow,
  type NonLedgerDocKey,
  type NonLedgerDocRow,
} from '#shared/records/documents';
import type { ItemRow } from '#shared/records/items';
import type { PaymentMethod } from '#shared/records/money';
import { DOC_KINDS } from '#shared/rules/documentKinds';
import { itemEditOf } from '#shared/rules/itemEdits';
import { nextRef } from '#shared/rules/numbering';
import { CASH, SERIALS, keyOf, serialOf, type Deal, type Master, type Model } from './testModel';
import { round } from './testShown';

/** Where a deed is done, and the chance that decides its details. */
interface Scene {
  /**
   * What this till shows, which can lag behind the model. The deeds choose their rows from it and
   * take ids from it, but leave it alone: the effect goes into the model and into the answered
   * write.
   */
  books: BusinessData;
  /**
   * Changed in place by the deeds. Whatever can throw has to run before the first change here, or
   * the model would hold a deed whose write was never answered.
   */
  model: Model;
  /** Of this deed. */
  serial: number;
  /** A whole number below `count`. */
  roll(count: number): number;
  /**
   * Whether people also change what the other till has changed before its change has come. Which of two such changes
   * stands depends on the order of the syncs, so the model can't follow them.
   */
  isCareless: boolean;
}

/** Answers its write, and has noted it in the model. Throws `NothingToDo` before that, when the till lacks something. */
type Deed = (scene: Scene) => ErpWriteOp;

/**
 * A class of its own, so that a caller can tell a till without a fitting row from a real failure.
 */
export class NothingToDo extends Error {}

/**
 * On an empty list no index finds a row, so this throws. Deeds therefore pick before they touch
 * the model.
 */
function pick<Row>({ roll }: Scene, rows: readonly Row[]): Row {
  const row = rows[roll(rows.length)];
  if (row === undefined) throw new NothingToDo();
  return row;
}

/**
 * Rolls one place beyond the end, which stands for no choice: with three rows, one of the four
 * rolls gives undefined. An empty list gives undefined too, where `pick` would throw.
 */
const perhaps = <Row>({ roll }: Scene, rows: readonly Row[]): Row | undefined => rows[roll(rows.length + 1)];
/**
 * The amount carries the serial, so a row that shows only its amount leads back to its deal
 * through `serialOf`. The multiple runs from 2 to 6, which leaves SERIALS + serial free as a
 * smaller part payment in `post`.
 */
const amountOf = ({ roll, serial }: Scene): number => SERIALS * (2 + roll(5)) + serial;
const dateOf = ({ roll }: Scene): string => `1${roll(10)}/03/2025`;
const keyOfRow = (row: { name: string } | undefined): string | undefined => row && keyOf(row.name);

// Master data

function open({ model, serial }: Scene, kind: string, fields: Omit<Master, 'name'> = {}): string {
  // The serial makes the name unique, and this first name stays the key of the row in the model
  // through later renames. The write must carry the returned name, since the till's rows are
  // matched to the model by it.
  const name = `${kind} ${serial}`;
  model.masters.set(name, { name, ...fields });
  return name;
}

/** One of the rows that this till shows as they are. */
const current = <Row extends { name: string; salePrice?: number }>(scene: Scene, rows: readonly Row[]): Row =>
  pick(
    scene,
    rows.filter(({ name, salePrice }) => {
      // A rename or a new price from the other till changes the model at once but not yet the
      // shown row, so either difference rules the row out, as does a master that is gone. Rows
      // without a price compare undefined with undefined and pass.
      const master = scene.model.masters.get(keyOf(name));
      return scene.isCareless || (master?.name === name && master.price === salePrice);
    }),
  );

/**
 * Puts a new version behind the lasting key: with serial 9, both "Item 3" and "Item 3 v7" become
 * "Item 3 v9", still noted under "Item 3". Fields that aren't given keep their noted values, while
 * one given as undefined is cleared.
 */
function rename({ model, serial }: Scene, row: { name: string }, fields: Omit<Master, 'name'> = {}): string {
  const key = keyOf(row.name);
  const name = `${key} v${serial}`;
  model.masters.set(key, { ...model.masters.get(key), ...fields, name });
  return name;
}

/**
 * Uses `pick` and not `current`, because a deletion goes by id and key, and an outdated name or
 * price leads to the same ones.
 */
function close(scene: Scene, rows: readonly { id: number; name: string }[]): number {
  const { id, name } = pick(scene, rows);
  scene.model.masters.delete(keyOf(name));
  // Expense categories are opened as "Cost". The deed that closes them notes them in
  // `deletedCosts` instead.
  if (!name.startsWith('Cost')) scene.model.deleted.add(keyOf(name));
  return id;
}

/**
 * Makes the deed for kinds where only the name can change. `Kind` keeps the literal type of the
 * write, without which the result wouldn't satisfy `Deed`.
 */
const edit = <Kind extends string>(kind: Kind, rows: (books: BusinessData) => { id: number; name: string }[]) =>
  function (scene: Scene) {
    const row = current(scene, rows(scene.books));
    return { kind, id: row.id, name: rename(scene, row) };
  };

/**
 * Gives units the `name` that `current` and `pick` work with here. The array is new, so
 * `createUnitConversion` can sort it in place without reordering the books.
 */
const unitsOf = ({ units }: BusinessData) => units.map(({ id, full }) => ({ id, name: full }));
/** Careless people give two items one code. */
const codeOf = ({ isCareless, roll, serial }: Scene): string => `C${isCareless && roll(3) === 0 ? 0 : serial}`;

/**
 * Says the same choice twice: ids for the write, lasting keys for the model. With no category the
 * form gets null and the note undefined, which also clears an earlier category when `rename`
 * spreads it. The serial serves as price, so a changed price is recognisable.
 */
function filing(scene: Scene) {
  const [category, brand] = [perhaps(scene, scene.books.categories), perhaps(scene, scene.books.brands)];
  return {
    form: { categoryId: category?.id ?? null, brandId: brand?.id ?? null, salePrice: scene.serial },
    noted: { category: keyOfRow(category), brand: keyOfRow(brand), price: scene.serial },
  };
}

/**
 * Somebody types a stock that is so much above the shown one: that many are there, whatever the other till has done meanwhile.
 * The model follows that only where this till has heard of it all. `counts.property.test.ts` tries the rest.
 */
function countedMore({ model, serial, isCareless }: Scene, { name, stock }: ItemRow, more: number): number {
  const key = keyOf(name);
  // If the shown stock is 20 but the model has 25, the other till has done something unseen here,
  // so nothing is added and the caller gets 0. A stock of null counts as 0.
  if (!isCareless && round(stock ?? 0) !== model.sumOf(key)) return 0;
  // Only the difference is noted, as a move of this deed, so it adds up with what other deals
  // move.
  model.deals.set(serial, { moves: [[key, more]] });
  return more;
}

const MASTER_DEEDS = {
  createParty(scene) {
    const opening = 100 * scene.roll(3);
    const name = open(scene, 'Party', { opening });
    return {
      kind: 'createParty',
      form: { name, phone: `0300${scene.serial}`, openingBalance: opening, address: 'Bazaar' },
    };
  },
  updateParty(scene) {
    const party = current(scene, scene.books.parties);
    const opening = 100 * scene.roll(3);
    // `rename` notes the opening balance while the object is being built. Both places must get the
    // same `opening`, or the party's sum in the model drifts from the books.
    const changes = { name: rename(scene, party, { opening }), openingBalance: opening, gstin: 'G-1' };
    return { kind: 'updateParty', id: party.id, changes };
  },
  deleteParty: (scene) => ({ kind: 'deleteParty', id: close(scene, scene.books.parties) }),

  createItem(scene) {
    const unitId = pick(scene, scene.books.units).id;
    const second = perhaps(scene, scene.books.units)?.id;
    // Only a second unit that differs from the base unit brings a rate of its own. Otherwise this
    // is undefined or false, and spreading it below adds nothing. A rate of 4 means that one
    // second unit makes a quarter of a base unit in `countsOf`.
    const ownRate = second && second !== unitId && { secondaryUnitId: second, conversionRate: 4, saleUnitId: second };
    const { form, noted } = filing(scene);
    const stock = 10 * scene.roll(4);
    // Every other item gets its purchase price by the bills that it is on.
    const purchasePrice = scene.serial % 2 ? 7 : 0;
    // Comes after the unit is picked, so a till without units leaves no item in the model. The
    // opening stock and the pack of 6 repeat what the form sends.
    const name = open(scene, 'Item', { ...noted, opening: stock, hasPurchasePrice: purchasePrice > 0, pack: 6 });
    const altBarcodes = [`8${scene.serial}`];
    const details = { altBarcodes, purchasePrice, mrp: 99, description: 'Fresh', size: 'L', packQty: 6 };
    return {
      kind: 'createItem',
      form: { name, itemCode: codeOf(scene), unitId, stock, ...ownRate, ...form, ...details },
    };
  },
  updateItem(scene) {
    const item = current(scene, scene.books.items);
    const { form, noted } = filing(scene);
    // With 20 shown, this sends 20 or 25. The 5 is added only if `countedMore` has noted it, so
    // the sent stock and the model stay in step.
    const stock = (item.stock ?? 0) + (scene.roll(2) ? countedMore(scene, item, 5) : 0);
    const itemCode = scene.roll(2) ? item.itemCode : codeOf(scene);
    const changes = { ...form, name: rename(scene, item, noted), itemCode, stock };
    return { kind: 'updateItem', ...itemEditOf(item, changes) };
  },
  packItem(scene) {
    const item = current(scene, scene.books.items);
    // From 12 to 48 in dozens, so it differs from the 6 that an item starts with.
    const pack = 12 * (1 + scene.roll(4));
    const name = rename(scene, item, { pack });
    return {
      kind: 'updateItem',
      ...itemEditOf(
        item,
        scene.roll(2) ? { name, packQty: pack } : { name, packQty: pack, boxBarcode: `9${scene.serial}` },
      ),
    };
  },
  setItemPrice(scene) {
    const item = current(scene, scene.books.items);
    // Changes the noted master in place and keeps its name. If careless people price an item that
    // the model has lost, the price goes into a throwaway object and the item doesn't come back.
    Object.assign(scene.model.masters.get(keyOf(item.name)) ?? {}, { price: scene.serial });
    return { kind: 'setItemPrice', itemId: item.id, price: scene.serial };
  },
  adjustStock(scene) {
    // Any shown item will do, even an outdated one: the write sends a difference and not a new
    // stock, so it doesn't matter what stock this till shows.
    const item = pick(scene, scene.books.items);
    const delta = pick(scene, [5, -3]);
    scene.model.deals.set(scene.serial, { moves: [[keyOf(item.name), delta]] });
    return { kind: 'adjustStock', itemId: item.id, delta, reason: 'Counted' };
  },
  setItemFigures(scene) {
    const item = current(scene, scene.books.items);
    const more = countedMore(scene, item, pick(scene, [4, -2]));
    // Undefined leaves the stock out of the write when nothing was noted, so only the price is
    // set. Sending the shown stock could be taken for a count.
    const stock = more === 0 ? undefined : (item.stock ?? 0) + more;
    Object.assign(scene.model.masters.get(keyOf(item.name)) ?? {}, { price: scene.serial });
    return { kind: 'setItemFigures', items: [{ id: item.id, salePrice: scene.serial, stock }] };
  },
  deleteItem: (scene) => ({ kind: 'deleteItem', id: close(scene, scene.books.items) }),

  createUnit: (scene) => ({ kind: 'createUnit', full: open(scene, 'Unit'), short: `u${scene.serial}` }),
  updateUnit(scene) {
    const unit = current(scene, unitsOf(scene.books));
    return { kind: 'updateUnit', id: unit.id, changes: { full: rename(scene, unit), short: `u${scene.serial}` } };
  },
  /** The later unit is always the big one, so that two tills give a pair the same factor. */
  createUnitConversion(scene) {
    // The serial starts after the five characters of "Unit ", and `parseInt` stops at the blank,
    // so "Unit 12 v30" counts as 12. Sorting by text would put 12 before 3. This relies on unit
    // names made by `open`.
    const units = unitsOf(scene.books).sort((a, b) => parseInt(a.name.slice(5)) - parseInt(b.name.slice(5)));
    // The earliest unit is left out, as none is smaller than it. With fewer than two units this
    // throws; otherwise the slice for the small one has at least one row.
    const big = pick(scene, units.slice(1));
    const small = pick(scene, units.slice(0, units.indexOf(big)));
    return { kind: 'createUnitConversion', bigUnitId: big.id, smallUnitId: small.id, factor: 8 };
  },
  createCategory: (scene) => ({ kind: 'createCategory', name: open(scene, 'Category') }),
  updateCategory: edit('updateCategory', (books) => books.categories),
  deleteCategory: (scene) => ({ kind: 'deleteCategory', id: close(scene, scene.books.categories) }),
  // Careless people at both tills give the same name, and that brand isn't noted in the model.
  createBrand: (scene) => ({ kind: 'createBrand', name: scene.isCareless ? 'Lux' : open(scene, 'Brand') }),
  updateBrand: edit('updateBrand', (books) => books.brands),
  deleteBrand: (scene) => ({ kind: 'deleteBrand', id: close(scene, scene.books.brands) }),
  createExpenseCategory: (scene) => ({ kind: 'createExpenseCategory', name: open(scene, 'Cost') }),
  updateExpenseCategory: edit('updateExpenseCategory', (books) => books.expenseCategories),
  deleteExpenseCategory(scene) {
    // The deletion takes the expenses along, so a category qualifies only if this till shows all
    // of them as the model has them. One without expenses qualifies too.
    const { expenseCategories, expenseTxns } = scene.books;
    const id = close(
      scene,
      expenseCategories.filter((one) => (expenseTxns[one.id] ?? []).every(({ total }) => isCurrent(scene, total))),
    );
    // The model has to lose the same expenses as the cascade, or their sums would still count
    // against cash and bank.
    for (const { total } of expenseTxns[id] ?? []) scene.model.deals.delete(serialOf(total));
    scene.model.deletedCosts.add(keyOf(expenseCategories.find((one) => one.id === id)?.name ?? ''));
    return { kind: 'deleteExpenseCategory', id, cascade: true };
  },

  createBankAccount(scene) {
    const opening = 500 * scene.roll(3);
    return { kind: 'createBankAccount', name: open(scene, 'Bank', { opening }), accountNo: '42', opening };
  },
  updateBankAccount(scene) {
    const bank = current(scene, scene.books.bankAccounts);
    const opening = 500 * scene.roll(3);
    return {
      kind: 'updateBankAccount',
      id: bank.id,
      changes: { name: rename(scene, bank, { opening }), accountNo: '43', opening },
    };
  },
  deleteBankAccount: (scene) => ({ kind: 'deleteBankAccount', id: close(scene, scene.books.bankAccounts) }),
} satisfies Record<string, Deed>;

// Documents

/** Whether this till shows the deal of that amount as it is, with its cheque. */
function isCurrent({ model, books, isCareless }: Scene, amount: number): boolean {
  // An edit notes its deal under a new serial and drops the old one, so a missing deal means that
  // the document was changed or removed elsewhere. The cheque is found by the same serial, because
  // a part payment carries it as well as the total does.
  const deal = model.deals.get(serialOf(amount));
  // One that was sent anew between this till's feed and its pull stands beside its old self until the next feed.
  const [cheque, twin] = books.cheques.filter((one) => serialOf(one.amount) === serialOf(amount));
  return isCareless || (deal !== undefined && twin === undefined && deal.cheque?.status === cheque?.status);
}

/** Takes one of the deals that this till shows as they are out of the model. */
function takeBack<Row>(scene: Scene, rows: readonly Row[], amount: (row: Row) => number): [Row, Deal | undefined] {
  // Choosing comes first, so that a till without a fitting row throws before any deal is lost. An
  // edit then notes its successor under its own serial. The answered deal can be undefined only
  // for careless people.
  const row = pick(
    scene,
    rows.filter((one) => isCurrent(scene, amount(one))),
  );
  const deal = scene.model.deals.get(serialOf(amount(row)));
  scene.model.deals.delete(serialOf(amount(row)));
  return [row, deal];
}

function meansOf<Method extends PaymentMethod>(scene: Scene, methods: readonly Method[]) {
  // Without bank accounts this is undefined, and "bank" is then left out of the methods below.
  // Credit and cheque answer no account, since neither moves money in cash or bank yet.
  const bank = scene.books.bankAccounts[scene.roll(scene.books.bankAccounts.length)];
  const paymentMethod = pick(
    scene,
    methods.filter((method) => bank || method !== 'bank'),
  );
  if (paymentMethod === 'bank') return { form: { paymentMethod, bankAccountId: bank?.id }, account: keyOfRow(bank) };
  return { form: { paymentMethod }, account: paymentMethod === 'cash' ? CASH : undefined };
}

/** The units that an item can be counted in at this till, each with the base units that it makes. */
export function countsOf({ unitId, secondaryUnitId, conversionRate }: ItemRow, { unitConversions }: BusinessData) {
  // The base unit counts as 1. A conversion applies from either side: with factor 8, the big unit
  // makes 8 of a small base unit, and the small one makes 1/8 of a big base unit.
  const counts = new Map([[unitId ?? 0, 1]]);
  for (const { bigUnitId, smallUnitId, factor } of unitConversions) {
    if (smallUnitId === unitId) counts.set(bigUnitId, factor);
    if (bigUnitId === unitId) counts.set(smallUnitId, 1 / factor);
  }
  // Comes last so that the item's own rate replaces a general conversion for the same unit: with a
  // rate of 4 and a factor of 8, 1/4 stands and not 1/8.
  if (secondaryUnitId && conversionRate) counts.set(secondaryUnitId, 1 / conversionRate);
  return [...counts];
}

/**
 * Extras for about one line in four. They don't reach the model, which notes only item, quantity
 * and price; the total comes from `amountOf` and not from the lines.
 */
const LINE_DETAILS = {
  serialNo: 'S-1',
  batchNo: 'B-1',
  expDate: '01/01/2030',
  taxId: 'gst',
  taxRate: 5,
  taxAmt: 1,
  discountPct: 2,
  discountAmt: 1,
};

function linesOf(scene: Scene) {
  return Array.from({ length: 1 + scene.roll(2) }, () => {
    const item = pick(scene, scene.books.items);
    const [unitId, factor] = pick(scene, countsOf(item, scene.books));
    const line: LedgerLine = { itemId: item.id, unitId, qty: 1 + scene.roll(5), price: 10 + scene.roll(9) };
    if (scene.roll(4) === 0) Object.assign(line, LINE_DETAILS);
    // The document keeps the quantity as typed, while stock moves in base units: 3 of a unit that
    // makes 1/4 move 0.75.
    return { line, key: keyOf(item.name), inBaseUnits: line.qty * factor };
  });
}

function headerOf(scene: Scene, docKey: LedgerDocKey | NonLedgerDocKey, edited?: LedgerTxnRow | NonLedgerDocRow) {
  const { books, serial } = scene;
  const party =
    edited && scene.roll(3) > 0 ? books.parties.find(({ id }) => id === edited.partyId) : perhaps(scene, books.parties);
  // Payments have no lines, and `post` recognises them by that. For other kinds `linesOf` throws
  // if the till has no items.
  const lines = docKey.startsWith('payment') ? [] : linesOf(scene);
  // An edited document keeps its number. A new one is numbered after the documents that this till
  // shows, of both sorts.
  const ref = edited?.ref ?? nextRef(docKey, books.ledger, ...Object.values(books.nonLedgerDocs));
  const items = lines.map(({ line }) => line);
  return {
    lines,
    draft: {
      ref,
      date: dateOf(scene),
      partyId: party?.id ?? 0,
      items,
      note: `Note ${serial}`,
      discount: 3,
      tax: 2,
      taxRate: 5,
    },
    // A function, because the caller settles the total only after the header is made.
    noted: (total: number): NonNullable<Deal['document']> => ({
      kind: docKey,
      total,
      party: keyOfRow(party),
      lines: lines.map(({ key, line }) => [key, line.qty, line.price]),
    }),
  };
}

/** Which way a kind of document moves money, and stock the other way. */
const BRINGS_MONEY: Record<LedgerDocKey, number> = {
  'sale-invoices': 1,
  'purchase-return': 1,
  'payment-in': 1,
  'purchase-bills': -1,
  'sale-return': -1,
  'payment-out': -1,
};

type Payments = NonNullable<Deal['payments']>;
const sumOf = (payments: Payments = []): number => payments.reduce((sum, [, amount]) => sum + amount, 0);

/**
 * What is added comes in the way that is named, and what is taken off leaves the latest payment. Another way for no more money
 * is that of all.
 */
function paidAnew(before: Payments, paid: number, account: string | undefined, docKey: LedgerDocKey): Payments {
  const others = before.filter(([one]) => one !== account);
  // With 100 paid in cash before, 150 by bank gives cash 100 and bank 50. An account that had a
  // share already gets one joined entry at the end, so it becomes the latest.
  if (paid > sumOf(before)) return [...others, [account, paid - sumOf(others)]];
  // A purchase says how its money went. A sale also says where none came.
  const latest = before.findLast(([, amount]) => amount > 0 || docKey.startsWith('sale'));
  // With cash 100 and then bank 50 before, a new sum of 120 by cash becomes cash 120 alone,
  // because cash isn't the latest way.
  if (account !== latest?.[0]) return [[account, paid]];
  // The earlier payments are filled first: of cash 100 and bank 50, a sum of 120 leaves 100 and
  // 20, and a sum of 80 leaves 80 and 0. The entry of 0 stays in the list.
  let left = paid;
  return before.map(([one, amount]) => {
    const kept = Math.min(amount, left);
    left -= kept;
    return [one, kept];
  });
}

/** An edit may leave what was paid as it is, whatever the new total. */
function post(scene: Scene, docKey: LedgerDocKey, edited?: LedgerTxnRow, was?: Deal, keepsPaid = false): ErpWriteOp {
  const { lines, draft, noted } = headerOf(scene, docKey, edited);
  const isPayment = lines.length === 0;
  // A document that stays paid by cheque keeps the one that it has. The model knows only new ones.
  const mayBeByCheque = !isPayment && !was?.cheque && !keepsPaid;
  let { form, account } = meansOf(scene, [
    ...(['cash', 'bank'] as const),
    ...(isPayment ? [] : (['credit'] as const)),
    ...(mayBeByCheque ? (['cheque'] as const) : []),
  ]);
  const total = amountOf(scene);
  const inFull = isPayment || scene.roll(2) === 0;
  // The part payment stays below the total, which is at least 2 * SERIALS + serial, and still
  // leads back to this deal by its serial.
  const said = inFull ? total : SERIALS + scene.serial;
  const before = (!isPayment && was?.payments) || [];
  // A cheque stays beside what is paid in another way, which the model doesn't follow.
  if ((was?.cheque || form.paymentMethod === 'cheque') && sumOf(before) > 0 && said > sumOf(before))
    [form, account] = [{ paymentMethod: 'credit' }, undefined];
  // A kept sum carries over even if it exceeds the new total, credit pays nothing, and everything
  // else pays what was said.
  const paid = edited && keepsPaid ? edited.paid : form.paymentMethod === 'credit' ? 0 : said;
  const payments = keepsPaid ? before : paidAnew(before, paid, account, docKey);
  scene.model.notePaid(scene.serial, paid);
  const sign = BRINGS_MONEY[docKey];
  const document = noted(total);
  // A sale of 300 with 100 paid in cash for 2 pieces moves cash +100, the party +200 and the item
  // -2; a purchase bill reverses all three. A payment-in of 300 moves cash +300 and the party
  // -300. A cheque lowers what the party owes at once, but has no account until `settleCheque`
  // clears it.
  scene.model.deals.set(scene.serial, {
    document,
    payments,
    cheque: form.paymentMethod === 'cheque' ? { amount: paid, status: 'open', brings: sign * paid } : undefined,
    moves: [
      ...payments.map(([paidTo, amount]): Deal['moves'][0] => [paidTo, sign * amount]),
      [document.party, sign * ((isPayment ? 0 : total) - paid)],
      ...lines.map(({ key, inBaseUnits }): Deal['moves'][0] => [key, -sign * inBaseUnits]),
    ],
  });
  // Quantities are rolled without a look at the stock, so the write has to allow stock below zero.
  const amounts = { total, balance: total - paid, allowNegativeStock: true };
  const { paymentMethod, bankAccountId } = edited && keepsPaid ? edited : { bankAccountId: undefined, ...form };
  const kind = { docKey, type: DOC_KINDS[docKey].txnTitle };
  return {
    kind: 'postLedgerTxn',
    draft: { ...draft, ...kind, ...amounts, paymentMethod, bankAccountId },
    source: edited?.__src,
  };
}

function offer(scene: Scene, docKey: NonLedgerDocKey, edited?: NonLedgerDocRow): ErpWriteOp {
  const { draft, noted } = headerOf(scene, docKey, edited);
  const total = amountOf(scene);
  // The empty moves keep these documents out of all sums: they are noted, but change no money,
  // stock or party.
  scene.model.deals.set(scene.serial, { document: noted(total), moves: [] });
  const kind = { docKey, status: pick(scene, ['Open', 'Closed']) };
  return { kind: 'postNonLedgerDoc', draft: { ...draft, ...kind, total }, source: edited?.__src };
}

const totalOf = ({ total }: { total: number }): number => total;
export const offersIn = (books: BusinessData) => Object.values(books.nonLedgerDocs).flat();
const expensesIn = (books: BusinessData) => Object.values(books.expenseTxns).flat();

/** An edit of a document that can't be made leaves the model as it was. */
function withItems(scene: Scene): Scene {
  // `takeBack` drops the old deal before `post` or `offer` picks new lines, so a lack of items has
  // to show up earlier. The check also stops edits of payments, which need no items.
  if (scene.books.items.length === 0) throw new NothingToDo();
  return scene;
}

/**
 * Whether a bill shows no more as paid with it than was. While a payment to its supplier is yet to be pulled, its editor
 * shows that as paid too, and whoever corrects the sum there means another one than the model.
 */
function showsOwnPayment({ model, isCareless }: Scene, bill: LedgerTxnRow): boolean {
  const { docKey, total } = bill;
  // A bill whose deal is gone counts as paid with 0, so it passes only if it shows nothing paid.
  const paid = sumOf(model.deals.get(serialOf(total))?.payments);
  return isCareless || docKey !== 'purchase-bills' || bill.paid <= paid;
}

/** The documents of this till but for the payments that were cheques: without its payment a cheque is open again. */
const ledgerIn = ({ books, model, isCareless }: Scene) =>
  books.ledger.filter(
    ({ items, total }) => isCareless || items.length > 0 || !model.deals.get(serialOf(total))?.cheque,
  );

const DOCUMENT_DEEDS = {
  post: (scene) => post(scene, pick(scene, LEDGER_DOC_KEYS)),
  postSale: (scene) => post(scene, 'sale-invoices'),
  postForSupplier: (scene) => post(scene, pick(scene, ['purchase-bills', 'payment-out'] as const)),
  editDocument(scene) {
    const editable = ledgerIn(scene).filter((one) => showsOwnPayment(scene, one));
    const [row, was] = takeBack(withItems(scene), editable, totalOf);
    // Links the new serial to the replaced one, since the old deal itself has just left the model.
    scene.model.editedFrom.set(scene.serial, serialOf(row.total));
    return post(scene, row.docKey, row, was);
  },
  correctPaidBill(scene) {
    const paidByCheque = ({ paymentMethod, total }: LedgerTxnRow) =>
      paymentMethod === 'cheque' || scene.model.deals.get(serialOf(total))?.cheque;
    // Takes any kind of document with lines and something paid, sales and returns included.
    // Cheques are left out, whether the row or the model tells of them.
    const paidBills = ledgerIn(scene).filter(
      (one) => one.items.length > 0 && one.paid > 0 && !paidByCheque(one) && showsOwnPayment(scene, one),
    );
    const [row, was] = takeBack(withItems(scene), paidBills, totalOf);
    scene.model.editedFrom.set(scene.serial, serialOf(row.total));
    return post(scene, row.docKey, row, was, true);
  },
  removeDocument: (scene) => ({
    kind: 'removeLedgerTxn',
    source: takeBack(scene, ledgerIn(scene), totalOf)[0].__src,
  }),
  offer: (scene) => offer(scene, pick(scene, NON_LEDGER_DOC_KEYS)),
  editOffer(scene) {
    const [row] = takeBack(withItems(scene), offersIn(scene.books), totalOf);
    scene.model.editedFrom.set(scene.serial, serialOf(row.total));
    return offer(scene, row.docKey, row);
  },
  removeOffer: (scene) => ({
    kind: 'removeNonLedgerDoc',
    source: takeBack(scene, offersIn(scene.books), totalOf)[0].__src,
  }),
} satisfies Record<string, Deed>;

// Money

function moved(scene: Scene, ...moves: [key: string | undefined, sign: number][]): number {
  // One amount serves all sides, so a transfer's two moves cancel out. A sign of 0 notes a move of
  // nothing.
  const amount = amountOf(scene);
  scene.model.deals.set(scene.serial, { moves: moves.map(([key, sign]) => [key, sign * amount]) });
  return amount;
}

const directionOf = (scene: Scene) =>
  pick(scene, [
    ['in', 1],
    ['out', -1],
  ] as const);
/** Whether a cheque was given without a document. */
const isByItself = (ref: string): boolean => ref.startsWith('CH-');
const amountIn = ({ amount }: { amount: number }): number => amount;

/**
 * Replaces the whole deal of an expense, for new and corrected ones alike. How it was paid isn't
 * in the answered fields, so `createExpense` adds that itself.
 */
function spend(scene: Scene, category: { id: number; name: string }, account: string | undefined) {
  const total = amountOf(scene);
  scene.model.deals.set(scene.serial, {
    expense: { total, category: keyOf(category.name), account },
    moves: [[account, -total]],
  });
  return { categoryId: category.id, date: dateOf(scene), total, item: `Tea ${scene.serial}` };
}

const MONEY_DEEDS = {
  createExpense(scene) {
    const category = pick(scene, scene.books.expenseCategories);
    const { form, account } = meansOf(scene, ['cash', 'bank']);
    return { kind: 'createExpense', form: { ...spend(scene, category, account), ...form, ref: 'EXP-1' } };
  },
  updateExpense(scene) {
    const category = pick(scene, scene.books.expenseCategories);
    // One whose bank account is gone asks for another.
    const editable = expensesIn(scene.books).filter((one) => one.paymentMethod !== 'bank' || one.bankAccountId);
    const [{ id }, was] = takeBack(scene, editable, totalOf);
    // The changes don't name a payment method, so the account of the old deal is noted again.
    return { kind: 'updateExpense', id, changes: spend(scene, category, was?.expense?.account) };
  },
  deleteExpense: (scene) => ({ kind: 'deleteExpense', id: takeBack(scene, expensesIn(scene.books), totalOf)[0].id }),

  postCashTxn(scene) {
    const [direction, sign] = directionOf(scene);
    return { kind: 'postCashTxn', amount: moved(scene, [CASH, sign]), direction, desc: 'Float' };
  },
  postBankTxn(scene) {
    const bank = pick(scene, scene.books.bankAccounts);
    const [direction, sign] = directionOf(scene);
    const amount = moved(scene, [keyOf(bank.name), sign]);
    return { kind: 'postBankTxn', accountId: bank.id, amount, direction, ref: 'B-1' };
  },
  moneyTransfer(scene) {
    const bank = pick(scene, scene.books.bankAccounts);
    const [, sign] = directionOf(scene);
    // The sign is seen from the cash side: +1 brings money from the bank to cash, -1 takes it
    // there.
    const amount = moved(scene, [CASH, sign], [keyOf(bank.name), -sign]);
    return { kind: 'moneyTransfer', bankAccountId: bank.id, amount, direction: sign > 0 ? 'bankToCash' : 'cashToBank' };
  },
  removeMoneyTxn(scene) {
    const entries = [...scene.books.cashTxns, ...Object.values(scene.books.bankTxns).flat()];
    // A transfer is taken back once both its sides have come.
    const isWhole = ({ amount }: { amount: number }) => entries.filter((one) => one.amount === amount).length === 2;
    // Both sides of a transfer show the same amount, so two entries with it make it whole. The id
    // of one side is sent, and the deal with both moves leaves the model.
    const own = entries.filter((one) => one.type === 'Entry' || (/^(Bank|Cash) to/.test(one.type) && isWhole(one)));
    return { kind: 'removeMoneyTxn', id: takeBack(scene, own, amountIn)[0].id };
  },

  createLoanAccount(scene) {
    const name = open(scene, 'Loan');
    // Only the loan itself moves here; neither cash nor a bank gets the amount.
    return { kind: 'createLoanAccount', name, amount: moved(scene, [name, 1]), ref: 'L-1' };
  },
  postLoanTxn(scene) {
    const loan = pick(scene, scene.books.loanAccounts);
    const loanKind = pick(scene, ['disbursement', 'payment', 'charge'] as const);
    const { form, account } = meansOf(scene, ['cash', 'bank']);
    const sign = loanKind === 'payment' ? -1 : 1;
    // A disbursement raises the loan and the account, a payment lowers both, and a charge raises
    // the loan alone. The loan's name serves as its key as it stands, because no deed renames
    // loans.
    const amount = moved(scene, [loan.name, sign], [account, loanKind === 'charge' ? 0 : sign]);
    const settlementMethod = form.paymentMethod === 'bank' ? 'bank' : 'cash';
    const entry = { loanId: loan.id, loanKind, amount, txnType: 'Loan', ref: 'L-2', date: dateOf(scene) };
    return { kind: 'postLoanTxn', ...entry, settlementMethod, settlementAccountId: form.bankAccountId };
  },
  removeLoanTxn: (scene) => ({
    kind: 'removeLoanTxn',
    id: takeBack(scene, Object.values(scene.books.loanTxns).flat(), amountIn)[0].id,
  }),

  createCheque(scene) {
    const [direction, sign] = directionOf(scene);
    const amount = amountOf(scene);
    scene.model.notePaid(scene.serial, amount);
    // An open cheque moves nothing. `brings` keeps the signed amount for the day that it clears.
    scene.model.deals.set(scene.serial, { cheque: { amount, status: 'open', brings: sign * amount }, moves: [] });
    const partyId = perhaps(scene, scene.books.parties)?.id ?? 0;
    return { kind: 'createCheque', date: dateOf(scene), ref: `CH-${scene.serial}`, amount, direction, partyId };
  },
  settleCheque(scene) {
    const unsettled = scene.books.cheques.filter(
      ({ status, amount }) => status !== 'cleared' && isCurrent(scene, amount),
    );
    const { id, amount, status, direction, ref, partyId } = pick(scene, unsettled);
    const settled = (): 'bounced' | 'cleared' => (scene.roll(3) === 0 ? 'bounced' : 'cleared');
    // An open cheque bounces in one of three rolls and otherwise clears; a bounced one is opened
    // again.
    const result = status === 'open' ? settled() : 'open';
    const { form, account } = meansOf(scene, ['cash', 'bank']);
    const deal = scene.model.deals.get(serialOf(amount));
    if (deal?.cheque) deal.cheque.status = result;
    // The deal is changed in place under its old serial. For a cheque of 300 coming in, the
    // account gets +300 now, as nothing was moved while it was open.
    if (deal?.cheque && result === 'cleared') {
      deal.moves.push([account, deal.cheque.brings]);
      // Only a cheque without a document settles with its party here, which turns it into a
      // payment. For a document's cheque, `post` has already counted the sum for the party, and a
      // second move would count it twice.
      const party = keyOfRow(scene.books.parties.find((one) => isByItself(ref) && one.id === partyId));
      if (party) {
        deal.moves.push([party, -deal.cheque.brings]);
        deal.document = { kind: `payment-${direction}`, total: amount, party, lines: [] };
      }
    }
    const destination = form.paymentMethod === 'bank' ? 'bank' : 'cash';
    return { kind: 'settleCheque', id, result, destination, bankAccountId: form.bankAccountId };
  },
  removeCheque(scene) {
    // A document's cheque shares its deal, so taking that back would drop the whole document from
    // the model. Such cheques are left to careless people.
    const own = scene.books.cheques.filter(({ ref }) => scene.isCareless || isByItself(ref));
    return { kind: 'removeCheque', id: takeBack(scene, own, amountIn)[0].id };
  },
} satisfies Record<string, Deed>;

/**
 * Later groups would replace earlier deeds of the same name, so names must differ across all
 * three.
 */
export const DEEDS = { ...MASTER_DEEDS, ...DOCUMENT_DEEDS, ...MONEY_DEEDS };
/**
 * Follows the keys by itself when a deed is added, because `satisfies` checks the groups without
 * widening their names to string.
 */
export type DeedName = keyof typeof DEEDS;
