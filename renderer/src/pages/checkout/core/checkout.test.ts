/*
 * Drives a whole till the way a cashier's keys and scanner do, and checks what the bill, the
 * messages and the database hold afterwards. A test opens its own till with openTill, often after
 * SQL has changed the products, calls methods of till.checkout, and compares till.rows(),
 * till.titles(), till.fault() and the stored stock. Settings live outside the till, so they are
 * reset before each test, and those set before openTill are in force when the till opens. Order
 * matters throughout: a scan can be held behind an open question, and a typed figure belongs to
 * whatever comes next or came before.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { applyHydration, getItemById, getPartyById } from '#data/books';
import { resetSettings, setSettings } from '#data/settings/settingsStore';
import { BOX_UNIT_ID, SALE_INVOICE, getItemUnits } from '#forms/bill';
import { findExactItemMatch, matchedItems } from '#forms/bill/lookups';
import { itemEditOf } from '#shared/rules/itemEdits';
import { LOW_STOCK_THRESHOLD } from '#shared/rules/stock';
import { CUSTOMER, DOZEN, EGGS, PIECE, SOAP, SUPPLIER, TEA, type TestShop } from '#shared/erp/write/testShop';
import { openTill } from './testTill';

// Vitest hoists this above the imports, so the checkout modules load with a notify that does
// nothing. Messages are read through till.titles() instead.
vi.mock('#kit/toasts/notify', () => ({ notify: () => {} }));
// The returned promise makes Vitest wait for the reset, so no test begins with the taxes or
// toggles of the one before. The catch keeps a rejected reset from failing the hook.
beforeEach(() => resetSettings().catch(() => undefined));

/**
 * No price is given for the box, so one costs 12 × 10 = 120. The closing semicolon matters,
 * because several tests append another statement to this string.
 */
const SOAP_IN_BOXES = `UPDATE products SET pack_quantity = 12, box_barcode = 'BOXSOAP' WHERE id = ${SOAP};`;
/**
 * The serial numbers are offered in the order S1, S2, which the tests with a serial picker rely
 * on.
 */
const SOAP_SERIALS = `INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${SOAP}, 'S1', 1), (${SOAP}, 'S2', 2);`;
/**
 * From 24 pieces on a piece costs 9 instead of 10, so 24 pieces come to 216 and save 24, while 23
 * still cost 230.
 */
const WHOLESALE = `UPDATE products SET is_wholesale_enabled = 1, min_wholesale_qty = 24, wholesale_price = 9 WHERE id = ${SOAP};`;

/**
 * The box has a code but no pack_quantity, which is the state that makes the checkout ask for the
 * size of the box. The void drops what exec returns, so the function fits a setup that returns
 * nothing.
 */
const UNKNOWN_BOX = ({ db }: TestShop) =>
  void db.exec(`UPDATE products SET box_barcode = 'BOXSOAP' WHERE id = ${SOAP}`);

/** Closes a dialog the way that dialogs do it: with an answer, and once more for good measure. */
async function close(answer: () => void, dismiss = answer): Promise<void> {
  // The second call comes in the same turn as the first. It must be ignored, and must not close
  // the question that a held scan opens next.
  answer();
  dismiss();
  // A timer fires after the promise callbacks that are already queued, so the scans that waited
  // behind the dialog have been worked off when this resolves.
  await new Promise((next) => setTimeout(next));
}

/**
 * Throwing here names the missing party at once, where an undefined passed to pickParty would fail
 * somewhere less telling.
 */
const pick = (id: number) => {
  const party = getPartyById(id);
  if (!party) throw new Error(`No party ${id}`);
  return party;
};

describe('scanning', () => {
  it('counts the same code up, and keeps boxes and pieces apart', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
    // The codes differ in case and one ends in a space, and still match. Three scans are of the
    // piece and two of the box, so the bill has to end with 3 pieces at 10 and 2 boxes at 120.
    for (const code of ['soap', 'soap', 'BOXSOAP', 'boxsoap ', 'soap']) till.checkout.applyBarcode(code);
    expect(till.titles()).toEqual([
      'Item added: Soap',
      'Quantity increased: Soap',
      'Box added: Soap · 12 Piece/box',
      'Box qty increased: Soap',
      'Quantity increased: Soap',
    ]);
    expect(till.rows()).toEqual(['3 Piece Soap 10', '2 Box Soap 120']);
    // The third row is the blank one that waits for the next item. till.rows() leaves it out, so
    // only the draft shows that it is there.
    expect(till.checkout.getState().draft.rows).toHaveLength(3);
  });

  it.each([
    ['the same size', 12],
    ['none', 'NULL'],
  ])('sells a whole carton by its code, where the box has %s of its own', async (_size, pack) => {
    // The rate says how many dozens one piece is, so 1/12 gives the Dozen a factor of 12. Writing
    // 1.0 is necessary: SQLite divides whole numbers as integers, and 1 / 12 would store 0.
    const units = `secondary_unit_id = ${DOZEN}, conversion_rate = 1.0 / 12, pack_quantity = ${pack}`;
    // This update runs after SOAP_IN_BOXES and replaces its pack size, so in the second case the
    // box has a code and no size of its own. The Dozen then has to supply the 12.
    const till = await openTill(({ db }) =>
      db.exec(`${SOAP_IN_BOXES} UPDATE products SET ${units} WHERE id = ${SOAP}`),
    );
    // The box adds no third unit in either case. Its code is sold as the Dozen, which is why the
    // messages below speak of a dozen and not of a box.
    expect(getItemUnits(SOAP).map(({ label, factor }) => `${label} ${factor}`)).toEqual(['Piece (Base) 1', 'Dozen 12']);
    for (const code of ['boxsoap', 'soap', 'BOXSOAP']) till.checkout.applyBarcode(code);
    expect(till.titles()).toEqual([
      'Dozen added: Soap · 12 Piece/dozen',
      'Item added: Soap',
      'Dozen qty increased: Soap',
    ]);
    expect(till.rows()).toEqual(['2 Dozen Soap 120', '1 Piece Soap 10']);
    await till.checkout.completeSale();
    // 2 dozen and 1 piece are 2 × 12 + 1 = 25 pieces, taken from a stock of 100.
    expect(till.shop.stock(SOAP)).toBe(75);
  });

  it('asks how many a box holds where nobody has said it, and sells no single piece in its place', async () => {
    const till = await openTill(UNKNOWN_BOX);
    // The first scan opens the question. The eggs and the second scan of the box are held behind
    // it, so nothing is on the bill yet, not even a single Soap.
    for (const code of ['boxsoap', 'eggs', 'boxsoap']) till.checkout.applyBarcode(code);
    expect([till.checkout.getState().boxSizeFor, till.rows()]).toEqual([{ itemId: SOAP, code: 'boxsoap' }, []]);
    // Whoever doesn't know it goes on without the box, and is asked again at the next scan only.
    await close(till.checkout.closeBoxSize);
    // The eggs that waited are added. The box that was scanned a second time meanwhile is dropped
    // together with the first, as otherwise the same question would open again at once.
    expect([till.checkout.getState().boxSizeFor, till.rows()]).toEqual([null, ['1 Piece Eggs 5']]);

    for (const code of ['boxsoap', 'boxsoap']) till.checkout.applyBarcode(code);
    // The size becomes known while the question is open. Closing it then looks at the item afresh,
    // and both scans count: 2 boxes of 12 at 120, though closeBoxSize is given no answer.
    await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(till.item(SOAP), { packQty: 12 }) });
    await close(till.checkout.closeBoxSize);
    expect(till.rows()).toEqual(['1 Piece Eggs 5', '2 Box Soap 120']);
  });

  it('sends whoever may not edit items to somebody who may', async () => {
    // The function is asked module by module what this user may do. Here it refuses only the
    // items, so selling still works while the size of the box can't be entered.
    const till = await openTill(UNKNOWN_BOX, { can: (module) => module !== 'items' });
    till.checkout.applyBarcode('boxsoap');
    expect(till.titles()).toEqual([expect.stringContaining('Ask somebody who may edit items')]);
    expect([till.checkout.getState().boxSizeFor, till.rows()]).toEqual([null, []]);
  });

  it('takes a code that is on the piece and on its box for the piece', async () => {
    // Both codes of Soap are now the same. Taking it for the box would put 120 on the bill instead
    // of 10.
    const till = await openTill(({ db }) => db.exec(`${SOAP_IN_BOXES} UPDATE products SET box_barcode = code`));
    till.checkout.applyBarcode('soap');
    expect(till.rows()).toEqual(['1 Piece Soap 10']);
  });

  it('offers to add an item for an unknown code, holds what is scanned meanwhile, and then goes on', async () => {
    const till = await openTill();
    till.checkout.setSearch('47110000 ');
    till.checkout.enterSearch();
    // All three wait behind the open form, known or not, so that the bill keeps the order in which
    // things were scanned.
    for (const code of ['tea', 'nothing', 'eggs']) till.checkout.applyBarcode(code);
    expect([till.titles(), till.checkout.getState()]).toMatchObject([
      ['No matching item: Add a new item for "47110000"'],
      { newItemFor: { pendingBarcodeValue: '47110000' }, search: '' },
    ]);
    // The first call brings the new item and the second brings none, as a dialog does that also
    // reports its closing. Soap is added for the code, then Tea, and then the unknown "nothing"
    // opens the form again. The eggs stay behind that, and the second call must not have closed
    // the new form.
    await close(() => till.checkout.closeNewItem(till.item(SOAP)), till.checkout.closeNewItem);
    expect([till.rows(), till.checkout.getState().newItemFor]).toEqual([
      ['1 Piece Soap 10', '1 Box Tea 20'],
      { pendingBarcodeValue: 'nothing' },
    ]);
    await close(till.checkout.closeNewItem);
    expect(till.rows()).toHaveLength(3);
  });

  it.each([
    ['White sugar ', { pendingName: 'White sugar' }],
    ['15601/44011', { pendingBarcodeValue: '15601/44011' }],
    ['0 986 452 041', { pendingBarcodeValue: '0 986 452 041' }],
    ['1 1/2', null],
    ['3/4', null],
  ])('offers to add %j, unless it can be a quantity', async (text, newItem) => {
    // Text with letters is offered as a name and a long run of figures as a code, even with a
    // slash or spaces inside. "1 1/2" and "3/4" have the shape of a quantity, so no form opens for
    // them. The space behind "White sugar " is cut off.
    const till = await openTill();
    till.checkout.setSearch(text);
    till.checkout.enterSearch();
    expect(till.checkout.getState().newItemFor).toEqual(newItem);
  });

  it('sells a box if the new item has the scanned code on that', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('4711');
    const box = { boxBarcode: '4711', packQty: 12 };
    // The code ends up on the box of Soap while the form is open. What carries the code decides
    // the unit, so closing the form with Soap sells 12 pieces for 120 and not one for 10.
    await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(till.item(SOAP), box) });
    await close(() => till.checkout.closeNewItem(till.item(SOAP)));
    expect(till.rows()).toEqual(['1 Box Soap 120']);
  });

  it('opens the form for an unknown code once, however often it was scanned before the form was cancelled', async () => {
    const till = await openTill();
    // Codes are compared without regard to case or outer spaces, so the second and the fourth scan
    // are the same as the first. Cancelling drops them too, adds the soap, and goes on to
    // "nothing".
    for (const code of ['Ab-4711', 'ab-4711', 'soap', 'AB-4711 ', 'nothing']) till.checkout.applyBarcode(code);
    await close(till.checkout.closeNewItem);
    expect([till.rows(), till.checkout.getState().newItemFor]).toEqual([
      ['1 Piece Soap 10'],
      { pendingBarcodeValue: 'nothing' },
    ]);
    await close(till.checkout.closeNewItem);
    // Cancelling settles only the scans that were waiting then. A later scan of the same code asks
    // again.
    till.checkout.applyBarcode('ab-4711');
    expect(till.checkout.getState().newItemFor).toEqual({ pendingBarcodeValue: 'ab-4711' });
  });

  it('waits for an item that is still on its way after a sign-in, and saves nothing without it', async () => {
    // The promise hands its resolve function out, so the test decides when the items arrive. Until
    // come() is called, the checkout has to treat an unknown code as one that may still turn up.
    let come = (): void => {};
    const coming = new Promise<void>((resolve) => (come = resolve));
    const till = await openTill(undefined, { untilItemsCame: () => coming });
    for (const code of ['soap', '4711']) till.checkout.applyBarcode(code);
    till.checkout.setSearch('3*');
    // Tea is known, but it has to wait behind 4711, and it takes the 3 from the search box with
    // it. Only the soap, scanned before the unknown code, is on the bill.
    till.checkout.applyBarcode('tea');
    expect(till.rows()).toEqual(['1 Piece Soap 10']);
    // Reading the titles also empties them, so the next reading shows only what completeSale says.
    till.titles();
    await till.checkout.completeSale();
    expect(till.titles()).toEqual([
      'Complete the sale: What you scanned is still on its way — save again when it is here',
    ]);
    await till.writeElsewhere({
      kind: 'createItem',
      form: { name: 'Rice', barcode: '4711', salePrice: 30, unitId: PIECE },
    });
    come();
    // The held scans follow in their old order after the promise resolves, and therefore some time
    // after come() has returned. Tea still has the quantity of 3 that was typed before it.
    await vi.waitFor(() => expect(till.rows()).toEqual(['1 Piece Soap 10', '1 Piece Rice 30', '3 Box Tea 20']));
  });

  it('adds what a name says, not the first item on its way that is called alike', async () => {
    // The checkout passes a test for whether its item is here, and this asks it every 5
    // milliseconds until it says yes. The moment that isHere turns true is what the test is about.
    const untilItemsCame = (isHere: () => boolean): Promise<void> =>
      vi.waitFor(() => expect(isHere()).toBe(true), { interval: 5 });
    const till = await openTill(undefined, { untilItemsCame });
    till.checkout.setSearch('rice');
    till.checkout.enterSearch();
    for (const name of ['Rice Flour', 'Rice']) {
      await till.writeElsewhere({ kind: 'createItem', form: { name, salePrice: 30, stock: 9, unitId: PIECE } });
      // The pause gives the polling above several tries after each new item. "Rice Flour" arrives
      // first and would be sold if a name that merely begins with "rice" ended the wait.
      await new Promise((done) => setTimeout(done, 20));
    }
    await vi.waitFor(() => expect(till.rows()).toEqual(['1 Piece Rice 30']));
  });

  it('lets Escape take back a quantity that was typed a moment ago', async () => {
    const till = await openTill(undefined, { untilItemsCame: () => Promise.resolve() });
    till.checkout.setSearch('14');
    // With items still on their way, 14 might be a code as well as a quantity, so it isn't settled
    // at once. takeBackTyped comes before it is, and the soap must then count 1 and not 14.
    till.checkout.enterSearch();
    till.checkout.takeBackTyped();
    await Promise.resolve();
    till.checkout.applyBarcode('soap');
    expect(till.rows()).toEqual(['1 Piece Soap 10']);
  });

  it('lets Escape take back a slip in a name, and only then how many are wanted', async () => {
    const { checkout, rows } = await openTill();
    const typeAll = (...texts: string[]) => texts.forEach(checkout.setSearch);
    for (const escapes of [1, 2]) {
      checkout.enterBox();
      // These are the contents of the box after each change. The star turns the 6 into the
      // quantity and leaves the box for the name, so "so" follows "6*". One Escape clears "sop"
      // and keeps the 6; the second gives up the 6 as well, and the next soap counts 1 in a row of
      // its own.
      typeAll('6', '6*', 'so', 'sop');
      for (let times = 0; times < escapes; times++) checkout.takeBackTyped();
      checkout.applyBarcode('soap');
    }
    expect(rows()).toEqual(['6 Piece Soap 10', '1 Piece Soap 10']);
  });

  it('lets Escape take back what was refused, and put back who stood there before', async () => {
    const till = await openTill();
    const { checkout } = till;
    checkout.applyBarcode('soap');
    const inBox = () => [checkout.getState().draft.party, checkout.getState().draft.discountPct];
    checkout.update({ discountPct: '10' });
    // Each pair holds what is typed and what the party and the discount look like while the sale
    // is refused. Only the refused field may go back afterwards: the 10 percent agreed on before
    // stays in both rounds.
    for (const [type, refused] of [
      [() => checkout.typeParty('Nobody'), ['Nobody', '10']],
      [() => checkout.update({ discountPct: '150' }), ['', '150']],
    ] as const) {
      checkout.enterBox();
      type();
      await checkout.completeSale();
      expect(inBox()).toEqual(refused);
      checkout.takeBackTyped();
      expect(inBox()).toEqual(['', '10']);
    }
    // Here the name is typed before enterBox is called. Since the sale was refused for it, Escape
    // still brings back the empty party that was there earlier.
    checkout.typeParty('Nobody');
    checkout.enterBox();
    await checkout.completeSale();
    checkout.takeBackTyped();
    expect(inBox()).toEqual(['', '10']);
  });

  it('charges the tax that was chosen, also when the shop deletes or changes it before the sale is stored', async () => {
    const gst = { id: 'gst', name: 'GST', rate: 10, type: 'GST' } as const;
    setSettings({ taxRates: [gst] });
    const { checkout } = await openTill();
    checkout.applyBarcode('soap');
    checkout.update({ taxId: 'gst' });
    // The tax is first deleted and then raised to 20 percent. The draft goes on with the 10
    // percent it was given, so Soap stays at 11; reading the settings again would give 10 or 12.
    for (const later of [[], [{ ...gst, rate: 20 }]]) {
      setSettings({ taxRates: later });
      expect(checkout.getState().figures.grandTotal).toBe(11);
    }
  });

  it('empties the search box at Enter, also when its text has to wait', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    // onWrite runs its function while the sale is being stored, which is when a fast cashier
    // already types the next one.
    till.onWrite(async () => {
      for (const text of ['te', 'egg']) {
        // The new text is put behind whatever the box still holds. If Enter had left "te" there,
        // the second round would look for "teegg" and find nothing.
        till.checkout.setSearch(till.checkout.getState().search + text);
        till.checkout.enterSearch();
      }
    });
    await till.checkout.completeSale();
    // Both entries waited for the sale to be stored and then opened the next bill. They are not
    // part of the sale with the soap.
    expect(till.rows()).toEqual(['1 Box Tea 20', '1 Piece Eggs 5']);
  });

  it('stops a sale for the text in the search box, and leaves there what is typed after it was saved', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    till.checkout.setSearch('tea');
    await till.checkout.completeSale();
    expect(till.fault()).toBe('search: "tea" isn\'t on the bill yet — press Enter to add it, or Esc to empty the box');
    // Enter puts the tea on the bill and takes the fault away with it, so the same sale could now
    // be saved.
    till.checkout.enterSearch();
    expect([till.fault(), till.rows()]).toEqual([null, ['1 Piece Soap 10', '1 Box Tea 20']]);

    // This text arrives after the check for a filled search box has passed. It belongs to the next
    // customer, so the finished sale empties the rows but not the box; only cancelSale does that.
    till.onWrite(async () => till.checkout.setSearch('te'));
    await till.checkout.completeSale();
    expect([till.rows(), till.checkout.getState().search]).toEqual([[], 'te']);
    till.checkout.cancelSale();
    expect(till.checkout.getState().search).toBe('');
  });

  it('opens no form for who may not add items', async () => {
    const till = await openTill(undefined, { can: (module) => module !== 'items' });
    till.checkout.applyBarcode('4711');
    till.checkout.openNewItem({ pendingBarcodeValue: '' });
    // The scan and the direct call together give one message, and neither opens the form.
    expect([till.titles().length, till.checkout.getState().newItemFor]).toEqual([1, null]);
  });

  it('adds what Enter finds: the exact match, also without stock, else the first match', async () => {
    const till = await openTill(({ db }) =>
      db.exec(`UPDATE warehouses_products SET quantity = 0 WHERE product_id = ${EGGS}`),
    );
    const enter = (text: string) => {
      till.checkout.setSearch(text);
      till.checkout.enterSearch();
    };
    // The list of suggestions leaves out Eggs, which has no stock, both for an empty search and
    // for its own name.
    expect([matchedItems('', SALE_INVOICE).map(({ id }) => id), matchedItems('EGG', SALE_INVOICE)]).toEqual([
      [SOAP, TEA],
      [],
    ]);
    // A part of the name finds only something sold out. The cashier is told so, and no form opens,
    // because the item exists already.
    enter('egg');
    expect([till.titles(), till.checkout.getState().newItemFor]).toEqual([
      ['Eggs is out of stock: Enter a purchase or adjust the stock under Items, then it can be sold.'],
      null,
    ]);
    // Blanks add nothing. The full name "eggs" is an exact match and is taken in spite of the
    // empty stock, and "oa" finds Soap by the middle of its name.
    for (const text of ['  ', 'eggs', 'oa']) enter(text);
    expect(till.rows()).toEqual(['1 Piece Eggs 5', '1 Piece Soap 10']);
    // With sales below zero allowed, the sold-out Eggs come back into the suggestions.
    setSettings({ toggles: { txn_negative_stock: true } });
    expect(matchedItems('EGG', SALE_INVOICE)).toHaveLength(1);
  });

  it('takes a number for a whole code, a quantity or the end of a code, never for another part of one', async () => {
    const till = await openTill(({ db }) =>
      db.exec(
        `UPDATE products SET name = 'Charger 25W', code = '8961000123' WHERE id = ${SOAP};
          UPDATE products SET code = '25' WHERE id = ${TEA}`,
      ),
    );
    const enter = (text: string) => {
      till.checkout.setSearch(text);
      till.checkout.enterSearch();
    };
    // The 2 stands in "Charger 25W", in its code and in the code 25 of Tea, but it is the whole or
    // the end of none of them. So it becomes the quantity of the next item, and saving is refused
    // until there is one.
    enter('2');
    await till.checkout.completeSale();
    expect([till.rows(), till.titles()]).toEqual([[], ['2 of the next item: Scan it, or enter its name']]);
    expect(till.fault()).toContain('no item was chosen for this');
    enter('eggs');
    expect(till.rows()).toEqual(['2 Piece Eggs 5']);
    // " .5*" sets the quantity for Tea and keeps its spelling. "0123" is the end of 8961000123 and
    // so finds the Charger, with a quantity of 1.
    for (const text of [' .5*', 'tea', '0123']) enter(text);
    expect(till.rows()).toEqual(['2 Piece Eggs 5', '.5 Box Tea 20', '1 Piece Charger 25W 10']);
    const key = till.checkout.getState().draft.rows.at(-1)?.key ?? '';
    // A figure that is typed into the item cell of the blank row works like one in the search box:
    // the eggs scanned next count 4. They get their own row beside the 2 from before.
    till.checkout.typeItem(key, '4');
    till.checkout.leaveItem(key);
    till.checkout.applyBarcode('eggs');
    expect(till.rows().at(-1)).toBe('4 Piece Eggs 5');
    // 1000 stands in the middle of 8961000123, and a middle doesn't count. It is offered as the
    // code of a new item, and the bill keeps its 4 rows.
    enter('1000');
    expect([till.rows().length, till.checkout.getState().newItemFor]).toEqual([4, { pendingBarcodeValue: '1000' }]);
  });

  it('adds none of several items that a name or the end of a code means, until one is picked', async () => {
    const till = await openTill(({ db }) =>
      db.exec(`UPDATE products SET name = 'Shirt', code = '8961' || id || '0123' WHERE id IN (${SOAP}, ${TEA})`),
    );
    for (const text of ['shirt', '0123']) {
      till.checkout.setSearch(text);
      till.checkout.enterSearch();
      // The text stays in the box, so the cashier can go on to pick from the list or type more of
      // it.
      expect([till.rows(), till.checkout.getState().search]).toEqual([[], text]);
    }
    const { key } = till.checkout.getState().draft.rows[0] ?? { key: '' };
    // The item cell of a row follows the same rule: leaving it with an ambiguous name chooses
    // nothing.
    till.checkout.typeItem(key, 'Shirt');
    till.checkout.leaveItem(key);
    expect(till.checkout.getState().draft.rows[0]?.itemId).toBeNull();
  });

  it('finds the item that carries a text as its code, before one that has it as its name', async () => {
    await openTill(({ db }) =>
      db.exec(
        `UPDATE products SET name = '555' WHERE id = ${SOAP};
          UPDATE products SET code = '555' WHERE id = ${TEA}`,
      ),
    );
    // " 555" is the code of Tea and the name of Soap, and the code wins. Spaces and case don't
    // matter, and an empty text finds nothing, even though items without a code may exist.
    expect([' 555', 'SOAP', ''].map((text) => findExactItemMatch(text)?.id)).toEqual([TEA, SOAP, undefined]);
  });

  it('finds an item without a code by its label, and none by a number that nobody knows', async () => {
    await openTill(({ db }) => db.exec(`UPDATE products SET code = '' WHERE id = ${EGGS}`));
    // Eggs has lost its code and answers to "item" with its id behind it. The bare id finds
    // nothing, and Tea, which has a code, isn't found by such a label either.
    const texts = [`item${EGGS}`, String(EGGS), `item${TEA}`, String(TEA)];
    expect(texts.map((text) => findExactItemMatch(text)?.id)).toEqual([EGGS, undefined, undefined, undefined]);
  });
});

describe('rows', () => {
  it('take an item once, unless it is weighed', async () => {
    const till = await openTill();
    const key = (place: number) => till.checkout.getState().draft.rows[place]?.key ?? '';
    const pick = (place: number) => till.checkout.setRowToItem(key(place), till.item(SOAP));
    pick(0);
    // The second row already has a letter in it when Soap is picked there. The pick goes to the
    // first row, which then counts 2, instead of making a second row of Soap.
    till.checkout.typeItem(key(1), 's');
    pick(1);
    expect([till.rows(), till.titles()]).toEqual([['2 Piece Soap 10'], ['Quantity increased: Soap']]);
    // A fraction marks goods that are weighed. The 3.05 is not added to the 2 above it, and the
    // third pick doesn't count it up either but starts a row of 1.
    till.checkout.setRow(key(1), { qty: '3.05' });
    pick(1);
    pick(2);
    expect(till.rows()).toEqual(['2 Piece Soap 10', '3.05 Piece Soap 10', '1 Piece Soap 10']);
  });

  it('give a quantity that was typed first to what is scanned next', async () => {
    const till = await openTill();
    // The last row is the blank one, so this types a quantity where no item has been chosen yet.
    const typeFirst = (qty: string) =>
      till.checkout.setRow(till.checkout.getState().draft.rows.at(-1)?.key ?? '', { qty });
    till.checkout.applyBarcode('soap');
    typeFirst('3');
    await till.checkout.completeSale();
    expect(till.fault()).toBe('item: Row 2: no item was chosen for this — pick one, or remove the row');
    // The first scan fills the waiting row with its 3 instead of counting up the soap above. The
    // last one raises neither of the two soap rows, since the nearest has a typed quantity, and
    // starts a third.
    for (const code of ['soap', 'eggs', 'soap']) till.checkout.applyBarcode(code);
    expect(till.rows()).toEqual(['1 Piece Soap 10', '3 Piece Soap 10', '1 Piece Eggs 5', '1 Piece Soap 10']);
  });

  it('come back when the sale was cancelled by mistake', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    // Whether a second cancel brings the rows back depends on the time since the first one. Fake
    // timers let the test choose that time without waiting for it.
    vi.useFakeTimers();
    const cancel = (wait: number) => {
      vi.advanceTimersByTime(wait);
      till.checkout.cancelSale();
      return till.rows().length;
    };
    // A double click cancels, too.
    expect([cancel(0), cancel(100), cancel(1000), cancel(0)]).toEqual([0, 0, 1, 0]);
    vi.useRealTimers();
  });

  it('take a price that was agreed on for all of an item that come in the same unit', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
    const { applyBarcode, setRow, setRowUnit, getState } = till.checkout;
    // lastAddedKey is the key of the row that the latest scan added or raised. Reading it anew
    // each time is necessary because a scan can open another row.
    const last = (): string => getState().draft.lastAddedKey ?? '';
    applyBarcode('soap');
    setRow(last(), { price: '8' });
    applyBarcode('soap');
    setRow(last(), { qty: '3' });
    applyBarcode('BOXSOAP');
    setRow(last(), { price: '90', qty: '2' });
    applyBarcode('soap');
    // A typed price goes with the item and its unit: later pieces cost 8 and boxes 90. The last
    // soap doesn't raise the first row, whose 3 was typed, but it still takes over the 8.
    expect(till.rows()).toEqual(['3 Piece Soap 8', '2 Box Soap 90', '1 Piece Soap 8']);
    expect(till.titles().at(-1)).toBe('Item added: Soap at Rs 8, as typed before');
    // Changing the unit looks up the typed price for that unit. The row goes to 90 for a box, and
    // not to 12 × 8 = 96 or to 120.
    setRowUnit(last(), { id: BOX_UNIT_ID });
    expect(till.rows().at(-1)).toBe('1 Box Soap 90');
  });

  it('charge for what comes after a free piece', async () => {
    const till = await openTill();
    const { applyBarcode, setRow, getState } = till.checkout;
    const last = (): string => getState().draft.lastAddedKey ?? '';
    applyBarcode('soap');
    setRow(last(), { qty: '10' });
    applyBarcode('soap');
    setRow(last(), { price: '0' });
    for (let more = 0; more < 2; more++) applyBarcode('soap');
    // A price of 0 is a gift for one row and isn't carried over as the 8 in the test above was.
    // The two later scans share a new row at 10.
    expect(till.rows()).toEqual(['10 Piece Soap 10', '1 Piece Soap 0', '2 Piece Soap 10']);
  });

  it('weigh each bag apart, and count them together for the wholesale price', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES + WHOLESALE));
    // 12.5 and 11.5 make 24, exactly the least quantity for wholesale. Both rows go on showing 10,
    // and only the total is worked out with 9.
    for (const qty of ['12.5', '11.5']) {
      till.checkout.applyBarcode('soap');
      till.checkout.setRow(till.checkout.getState().draft.lastAddedKey ?? '', { qty });
    }
    expect([till.rows(), till.checkout.getState().figures.grandTotal]).toEqual([
      ['12.5 Piece Soap 10', '11.5 Piece Soap 10'],
      24 * 9,
    ]);
  });

  it('keep a typed quantity, and count what is scanned after it apart', async () => {
    const till = await openTill();
    const type = (qty: string) => {
      till.checkout.setRow(till.checkout.getState().draft.lastAddedKey ?? '', { qty });
      till.checkout.leaveQty();
    };
    const scan = (...codes: string[]) => codes.forEach(till.checkout.applyBarcode);
    scan('soap', 'soap');
    // The scans had counted 2, and the cashier corrects that to 1. The next scans must not undo
    // the correction, so they count up to 2 in a new row. After 0.5 the same happens again.
    type('1');
    scan('soap', 'soap');
    expect(till.rows()).toEqual(['1 Piece Soap 10', '2 Piece Soap 10']);
    type('0.5');
    scan('soap');
    expect(till.rows()).toEqual(['1 Piece Soap 10', '0.5 Piece Soap 10', '1 Piece Soap 10']);
  });

  it('take a number in the search box for the quantity of what is scanned next', async () => {
    const till = await openTill();
    till.checkout.setSearch('3');
    till.checkout.applyBarcode('soap');
    expect([till.rows(), till.checkout.getState().search]).toEqual([['3 Piece Soap 10'], '']);
    // Somebody began to type a code.
    till.checkout.setSearch('89640000');
    till.checkout.applyBarcode('soap');
    expect([till.rows(), till.checkout.getState().search]).toEqual([
      ['3 Piece Soap 10', '1 Piece Soap 10'],
      '89640000',
    ]);
  });

  it('end a search by name with the scan of the item that was sought, and of no other', async () => {
    const { checkout } = await openTill();
    const left = ['so', 'te', 'tea'].map((text) => {
      checkout.setSearch(text);
      checkout.applyBarcode('soap');
      return checkout.getState().search;
    });
    // "so" is a part of Soap, so the scan has answered that search and the box is emptied. "te"
    // and "tea" seek something else and stay.
    expect(left).toEqual(['', 'te', 'tea']);
  });

  /** Each text is entered, or scanned if it stands in brackets. Behind an arrow stands what it is asked to mean. */
  it.each([
    ['2, tea, 3 → 3 of the next item, soap, 4, eggs', '2 Box Tea 20, 3 Piece Soap 10, 4 Piece Eggs 5'],
    ['tea, 3 → 3 × Tea in all, soap, 2, eggs', '3 Box Tea 20, 2 Piece Soap 10, 1 Piece Eggs 5'],
    [
      'tea, 3 → 3 × Tea in all, soap, 2*, eggs, 3x, soap',
      '3 Box Tea 20, 1 Piece Soap 10, 2 Piece Eggs 5, 3 Piece Soap 10',
    ],
    ['[tea], 3 [tea] → 3 of the next item, 2 [eggs]', '1 Box Tea 20, 3 Box Tea 20, 2 Piece Eggs 5'],
    ['[tea], [tea], [tea], 2 → 2 × Tea in all, eggs', '2 Box Tea 20, 1 Piece Eggs 5'],
    ['[tea], [eggs], [tea], 2 → 3 × Tea in all, [tea]', '3 Box Tea 20, 1 Piece Eggs 5, 1 Box Tea 20'],
    [
      'soap, 1 → 1 × Soap in all, [tea], [eggs], [tea], 3 → 3 × Tea in all',
      '1 Piece Soap 10, 3 Box Tea 20, 1 Piece Eggs 5',
    ],
    ['[tea], [tea], 0.5 → 1.5 × Tea in all', '1.5 Box Tea 20'],
    ['3* [tea], [tea], 5 → 5 × Tea in all, 5 → 8 × Tea in all', '3 Box Tea 20, 5 Box Tea 20'],
    ['[tea], 3 [soap] → 3 × Tea in all, 0.5 [eggs]', '3 Box Tea 20, 0.5 Piece Soap 10, 1 Piece Eggs 5'],
    ['7 → 1 × Tea\\, code 7, soap, 7, 3*, eggs', '2 Box Tea 20, 1 Piece Soap 10, 3 Piece Eggs 5'],
    ['soap, 7 → 7 × Soap in all, eggs, 7', '7 Piece Soap 10, 7 Piece Eggs 5'],
  ])('ask once what a figure means: %s', async (keys, rows) => {
    // Tea has the code 7, so a 7 in these cases may be a code, or a quantity for the item before
    // or after it.
    const till = await openTill(({ db }) => db.exec(`UPDATE products SET code = '7' WHERE id = ${TEA}`));
    const { applyBarcode, setSearch, enterSearch, getState } = till.checkout;
    // A step ends at a comma with a space behind it, unless a backslash stands before the comma.
    // That keeps "Tea\, code 7" together, and the backslash is then taken out. What follows the
    // arrow is the answer that is expected and given.
    for (const [text = '', answer] of keys.split(/(?<!\\), /).map((step) => step.replace('\\', '').split(' → '))) {
      // The expression parts typed text from a scanned code: "3 [tea]" gives "3" and "tea",
      // "[tea]" gives an empty text and "tea", and "soap" has no scanned part and is entered with
      // Enter.
      const [, typed = '', scanned] = /^([^[]*?) ?(?:\[(.*)\])?$/.exec(text) ?? [];
      setSearch(typed);
      if (scanned) applyBarcode(scanned);
      else enterSearch();
      const { ofWhich } = getState();
      const meant = ofWhich?.meanings.find(({ says }) => says === answer);
      // Both directions are checked. With an answer there has to be a question that offers it, and
      // without one there must be no question at all. An unexpected question makes the second
      // value false, and the case fails.
      expect([meant?.says, ofWhich === null]).toEqual([answer, answer === undefined]);
      ofWhich?.answer(meant);
      await new Promise((next) => setTimeout(next));
    }
    // In the case of tea, eggs, tea and then 2, the figure replaces the 1 of the last scan, so 1 +
    // 2 = 3 in all. After three teas in a row, the 2 stands for the whole run and the row ends at
    // 2.
    expect(till.rows().join(', ')).toBe(rows);
  });

  it('take a figure that no item has for a wrong code, where figures are codes', async () => {
    // With shortCodes on, a bare figure in the search box is looked up as a code and isn't taken
    // for a quantity.
    setSettings({ txnEntry: { shortCodes: true, quantityFirst: true } });
    const till = await openTill(({ db }) => db.exec(`UPDATE products SET code = '7' WHERE id = ${TEA}`));
    const { applyBarcode, setSearch, enterSearch, getState } = till.checkout;
    const enter = (text: string) => {
      setSearch(text);
      enterSearch();
    };
    for (const text of ['7', '8']) enter(text);
    expect([till.rows(), getState().search]).toEqual([['1 Box Tea 20'], '8']);
    expect(till.fault()).toBe('search: No item has the code 8. For 8 of an item, type 8* and its name or code');
    // The 8 that was refused still stands in the search box, and the scan adds nothing while it
    // does.
    applyBarcode('soap');
    expect(till.rows()).toEqual(['1 Box Tea 20']);
    const { key = '' } = getState().draft.rows.at(-1) ?? {};
    till.checkout.typeItem(key, '8');
    till.checkout.leaveItem(key);
    enter('7');
    // The 8 in the item cell is kept as text that names no item, so the row has no quantity or
    // price. The 7 from the search box leaves that row alone and raises Tea to 2.
    expect(till.rows()).toEqual(['2 Box Tea 20', ' Pcs 8 ']);
    till.checkout.typeItem(key, '');
    // With the star, 8 is a quantity even in this shop. The soap takes the row that has just been
    // emptied.
    for (const text of ['8*', 'soap']) enter(text);
    expect(till.rows()).toEqual(['2 Box Tea 20', '8 Piece Soap 10']);
  });

  it.each([
    ['500 → Rs 500 received, 3', '1 Piece Soap 10, received 3'],
    ['3 → 3 × Soap in all, 4', '4 Piece Soap 10, received 40'],
    ['1000', '1 Piece Soap 10, received 1000'],
    ['.5, 1.5 → 1.5 × Soap in all, 500 → Rs 500 received', '1.5 Piece Soap 10, received 500'],
    ['soap', '1 Piece Soap 10, received 10'],
  ])('ask once whether a figure before the key for the money is money: %s', async (texts, result) => {
    setSettings({ txnEntry: { quantityFirst: false } });
    const till = await openTill();
    const { applyBarcode, setSearch, getState } = till.checkout;
    applyBarcode('soap');
    for (const [text = '', answer] of texts.split(', ').map((step) => step.split(' → '))) {
      // goOn stands for moving to the money field. goToMoney calls it at once if nothing needs
      // asking, and otherwise only after the answer.
      const goOn = vi.fn();
      setSearch(text);
      till.checkout.goToMoney(goOn);
      const { ofWhich } = getState();
      // With a question open, goOn has not been called and ofWhich is set; without one it is the
      // other way round.
      expect([goOn.mock.calls.length, ofWhich === null]).toEqual(answer ? [0, false] : [1, true]);
      ofWhich?.answer(ofWhich.meanings.find(({ says }) => says === answer));
      await expect.poll(() => goOn.mock.calls.length).toBe(1);
    }
    // A decision holds for the figures after it. Once 500 was money, the 3 is received money too,
    // and once 3 was the count, the 4 makes 4 pieces for 40. 1000 is taken for money without a
    // question.
    expect(`${till.rows().join()}, received ${getState().draft.received}`).toBe(result);
  });

  it('leave money that was typed after a sale to the customer who gave it', async () => {
    const till = await openTill();
    // The bill is still empty, so this 500 is the money of the customer before. The first scan of
    // a new sale replaces it with the total of 10. Typed again with the soap on the bill, it
    // stays.
    till.checkout.typeReceived('500');
    till.checkout.applyBarcode('soap');
    expect(till.checkout.getState().draft.received).toBe('10');
    till.checkout.typeReceived('500');
    till.checkout.applyBarcode('soap');
    expect(till.checkout.getState().draft.received).toBe('500');
    // A customer who is known may owe the rest of what they take instead.
    till.checkout.pickParty(getPartyById(CUSTOMER)!);
    till.checkout.typeReceived('5');
    // This empties the bill, and the Tea begins it anew. The 5 stays this time, because a known
    // party may pay a part and owe the other 15.
    till.checkout.removeMarkedRow();
    till.checkout.applyBarcode('tea');
    expect([till.rows(), till.checkout.getState().draft.received]).toEqual([['1 Box Tea 20'], '5']);
  });

  it('refuse a figure for the item before it where there is none, and one that was left in the search box', async () => {
    setSettings({ txnEntry: { quantityFirst: false } });
    const till = await openTill();
    const { applyBarcode, setSearch, enterSearch, completeSale } = till.checkout;
    // On an empty bill it can only be for the next one.
    setSearch('3');
    applyBarcode('soap');
    expect(till.rows()).toEqual(['3 Piece Soap 10']);
    till.checkout.cancelSale();
    applyBarcode('soap');
    for (const [text, problem] of [
      ['7', '7 × Soap in all? Press Enter'],
      ['usman', `"usman" isn't on the bill yet`],
    ] as const) {
      setSearch(text);
      // A text left in the search box stops the sale. The 7 is read as a possible quantity of the
      // soap and is neither added nor ignored, and the bill keeps its one row.
      await completeSale();
      expect([till.fault(), till.rows().length]).toEqual([expect.stringContaining(problem), 1]);
    }
    // A figure behind a name that finds nothing is refused with a hint at the star. The 0 after it
    // is refused as a quantity, and neither changes the row of soap.
    setSearch('soa 3');
    enterSearch();
    expect(till.fault()).toContain('For 3 of an item, type 3* and its name');
    setSearch('0');
    enterSearch();
    expect(till.fault()).toContain('Enter a quantity greater than zero');
  });

  it('take no number that follows a refused item for the quantity of the one before it', async () => {
    setSettings({ txnEntry: { quantityFirst: false } });
    const till = await openTill(({ db }) =>
      db.exec(`UPDATE warehouses_products SET quantity = 0 WHERE product_id = ${EGGS}`),
    );
    // Eggs is refused for lack of stock, so the 7 was probably meant for it. It must not turn the
    // one Soap above into 7.
    for (const text of ['soap', 'egg', '7']) {
      till.checkout.setSearch(text);
      till.checkout.enterSearch();
    }
    expect([till.rows(), till.fault()]).toEqual([['1 Piece Soap 10'], expect.stringContaining('there is none')]);
  });

  it.each([
    ['7 Up 500 ml, 7 Up 1.5 L', ['7 up 1.5', '7 up'], '1 7 Up 1.5 L, 1 7 Up 500 ml'],
    ['7up 500 ml, 7up 250 ml Can', ['7 up can', '2* 7 up'], '1 7up 250 ml Can, 2 7up 500 ml'],
    ['Soap 2 Diet 7-Up, Cola', ['7 up'], '1 Soap 2 Diet 7-Up'],
    ['Sugar 1 Kg, Sugar 5kg', ['5 kg sugar', '1kg sugar'], '1 Sugar 5kg, 1 Sugar 1 Kg'],
    ['LED Bulb 9W, LED Bulb 12W', ['12 w bulb', '3*bulb 9'], '1 LED Bulb 12W, 3 LED Bulb 9W'],
    ['LED Bulb 9W, LED Bulb 12W', ['3*12 bulb'], '3 LED Bulb 12W'],
    ['LED Bulb 9W, LED Bulb 12W', ['12 bulb'], 'Which item is "12 bulb"?'],
    ['Sugar 1 Kg (5), Sugar 5kg', ['5 kg sugar'], 'Which item is "5 kg sugar"?'],
    ['Pepsi 500 ml, Pepsi 2 L', ['2 pepsi'], 'Which item is "2 pepsi"?'],
    ['Pepsi 500 ml, Pepsi 1.5 L', ['3x pepsi'], 'Nothing is called "3x pepsi".'],
    ['Coke 500 ml, Coke 1.5 L', ['coke 2'], 'Nothing is called "coke 2".'],
    ['Sugar, Sugar 5 kg', ['2kg sugar'], 'Nothing is called "2kg sugar".'],
    ['Nails, Screws', ['2 kg nails'], 'Nothing is called "2 kg nails".'],
    [
      'Panadol 500 mg, Panadol Extra',
      ['0,5*panadol 500'],
      '"0,5" can mean two figures. Write a point before decimals, as in 12.5.',
    ],
    ['Panadol 500 mg, Panadol Extra', ['1/2* panadol'], `"1/2" can't be used here. Write a figure such as 12 or 0.5.`],
    ['2 Samosa + Tea, Samosa', ['2 sam'], 'Which item is "2 sam"?'],
    ['Omelette 2 Egg, Egg', ['2 egg'], 'Which item is "2 egg"?'],
    ['2 Samosa + Tea, Tea', ['tea 2'], 'Which item is "tea 2"?'],
    ['Sugar 5 kg, Sugar 50 kg', ['sugar 5'], '1 Sugar 5 kg'],
    ['Omelette 2 Egg, Egg', ['2 egg ome', '2*egg'], '1 Omelette 2 Egg, 2 Egg'],
    ['7up 1.5 L, Upma', ['7 up'], '1 7up 1.5 L'],
  ])('count what is named only where a star says so: of %s, %j', async (names, texts, result) => {
    const till = await openTill(({ db }) => {
      const rename = db.prepare('UPDATE products SET name = ? WHERE id = ?');
      // The names replace those of Soap and Tea in that order, so a case can have two names at
      // most. No other data changes: both stay in stock, and Eggs keeps its own name.
      for (const [place, name] of names.split(', ').entries()) rename.run(name, [SOAP, TEA][place]);
    });
    const { setSearch, enterSearch, getState } = till.checkout;
    for (const text of texts) {
      // The last key comes alone, as the box shows only the name by then.
      for (const typed of text) setSearch(getState().search + typed);
      enterSearch();
    }
    // Only rows with an item count as sold. Text that merely stands in a row would otherwise look
    // like a success.
    const sold = getState().draft.rows.flatMap(({ itemId, qty, item }) => (itemId ? `${qty} ${item}` : []));
    // If nothing was sold, the fault is compared instead, without its field name and the hint that
    // begins with "For". In "2* 7 up" the star takes the 2 as quantity, and " 7 up" then finds the
    // bottle; "2 pepsi" has no star, so it sells nothing and asks which item is meant.
    expect(sold.join(', ') || till.fault()?.replace(/search: | For .*/g, '')).toBe(result);
  });

  it('count nothing by the stars of a code, whether it is typed or scanned', async () => {
    const till = await openTill(({ db }) => db.exec(`UPDATE products SET code = '25*40*8-TC' WHERE id = ${SOAP}`));
    const { setSearch, enterSearch, applyBarcode, getState } = till.checkout;
    const type = (text: string) => [...text].forEach((typed) => setSearch(getState().search + typed));
    // "25*" at first looks like a quantity here as well. The whole code and its beginning "25*40"
    // each still find one Soap, which makes 2, while "25*tea" finds no such code and counts 25 of
    // Tea.
    for (const text of ['25*40*8-TC', '25*40', '25*tea']) {
      type(text);
      enterSearch();
    }
    type('25*');
    // Only the quantity is waiting when the eggs are scanned, so they get the 25.
    applyBarcode('eggs');
    expect(till.rows()).toEqual(['2 Piece Soap 10', '25 Box Tea 20', '25 Piece Eggs 5']);
  });

  it('ask whether a figure before something that comes in sizes is the size', async () => {
    const till = await openTill(({ db }) => {
      for (const [id, size] of [
        [SOAP, '7'],
        [TEA, '8'],
      ])
        db.exec(`UPDATE products SET name = 'Ladies Sandal', size = '${size}' WHERE id = ${id}`);
    });
    const { setSearch, enterSearch, getState } = till.checkout;
    // The star comes between what is there already, when somebody puts "3 sandal 7" right.
    for (const text of ['8 sandal', 'sandal 8', '3* sandal 7', 'sandal 9']) {
      // The text is set in one piece, unlike in the tests above that type key by key. "3* sandal
      // 7" therefore arrives with the star in the middle and must still be parted into 3 and size
      // 7.
      setSearch(text);
      enterSearch();
      if (text === '8 sandal') expect([till.fault(), till.rows()]).toEqual([expect.stringContaining('type 8*'), []]);
    }
    // "sandal 8" is the Tea product with size 8, and size 7 is the Soap one, counted 3. Nothing
    // has size 9, so that text becomes the name of a new item.
    expect(till.rows()).toEqual(['1 Box Ladies Sandal 20', '3 Piece Ladies Sandal 10']);
    expect(getState().newItemFor).toEqual({ pendingName: 'sandal 9' });
  });

  it.each([
    ["Men's Shirt S", "Men's Shirt M", ['men s', 'shirt s']],
    ['Belladonna 30 Drops 30 ml', 'Belladonna 200 Drops 30 ml', ['belladonna 30']],
  ])('sell nothing else for %s, which is sold out', async (gone, other, texts) => {
    const till = await openTill(({ db }) => {
      const rename = db.prepare('UPDATE products SET name = ? WHERE id = ?');
      rename.run(other, SOAP);
      rename.run(gone, TEA);
      db.exec(`UPDATE warehouses_products SET quantity = 0 WHERE product_id = ${TEA}`);
    });
    // The last text is the beginning that both names share. It shows that the other product can be
    // sold, and that the earlier texts were refused because they name the one that is gone.
    for (const text of [...texts, other.slice(0, 9)]) {
      till.checkout.setSearch(text);
      till.checkout.enterSearch();
    }
    const refused = texts.map(() => expect.stringContaining(`${gone} is out of stock`) as string);
    expect(till.titles()).toEqual([...refused, `Item added: ${other}`]);
  });

  it('adds the phone whose serial number is scanned, once', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) =>
      db.exec(
        `INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${TEA}, '3567', 1), (${TEA}, '3568', 2);
          UPDATE products SET name = '3568' WHERE id = ${SOAP}`,
      ),
    );
    // 3568 is a serial number of Tea and the name of Soap, and the serial number wins. The second
    // scan of it adds nothing, as there is only one such piece; the empty entry below is the blank
    // row.
    for (const code of ['3568', '3567', '3568']) till.checkout.applyBarcode(code);
    expect(till.checkout.getState().draft.rows.map(({ serial }) => serial)).toEqual(['3568', '3567', '']);
    expect(till.titles().at(-1)).toBe('This Tea is on the bill already: Serial number 3568');
  });

  it('asks which of the two is meant by the code of one item and the serial number of another', async () => {
    const till = await openTill(({ db }) =>
      db.exec(
        `INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${TEA}, '3567', 1);
          UPDATE products SET code = '3567' WHERE id = ${SOAP}`,
      ),
    );
    // The same code is scanned twice and answered differently each time. The first answer must not
    // settle the second scan, and only the row of Tea gets a serial number.
    for (const item of ['Tea, serial number 3567', 'Soap']) {
      till.checkout.applyBarcode('3567');
      const { ofWhich } = till.checkout.getState();
      ofWhich?.answer(ofWhich.meanings.find(({ says }) => says === item));
      // The answer is worked off after a promise, so the row is there only once this timer has
      // fired.
      await new Promise((next) => setTimeout(next));
    }
    expect(till.checkout.getState().draft.rows.map(({ item, serial }) => [item, serial])).toEqual([
      ['Tea', '3567'],
      ['Soap', ''],
      ['', ''],
    ]);
  });

  it('gives back a name that no item was added for', async () => {
    const till = await openTill();
    till.checkout.setSearch('potatos');
    till.checkout.enterSearch();
    await close(till.checkout.closeNewItem);
    // Cancelling the form leaves "potatos" in the box to be corrected. Until that is done it stops
    // a sale like any other text there.
    expect([till.checkout.getState().search, till.fault()]).toEqual([
      'potatos',
      expect.stringContaining('press Enter'),
    ]);
    // The quantity that was typed before it is for the right name, too.
    for (const typed of ['2*', 'eegs']) till.checkout.setSearch(typed);
    till.checkout.enterSearch();
    // The form is cancelled a second time, now with a quantity waiting. The 2 isn't used up by the
    // wrong name, and "eggs" gets it.
    await close(till.checkout.closeNewItem);
    expect(till.checkout.getState().search).toBe('eegs');
    till.checkout.setSearch('eggs');
    till.checkout.enterSearch();
    expect(till.rows()).toEqual(['2 Piece Eggs 5']);
  });

  it('take a typed code for what carries it, which may be a whole box', async () => {
    const till = await openTill(({ db }) =>
      db.exec(`${SOAP_IN_BOXES}; UPDATE products SET code = '25' WHERE id = ${TEA}`),
    );
    // 25 is the code of Tea here, so it is read as an item and not as a quantity. "boxsoap" stands
    // for the box, and the row gets 12 pieces for 120.
    for (const code of ['25', 'boxsoap']) {
      const key = till.checkout.getState().draft.rows.at(-1)?.key ?? '';
      till.checkout.typeItem(key, code);
      till.checkout.leaveItem(key);
    }
    expect(till.rows()).toEqual(['1 Box Tea 20', '1 Box Soap 120']);
  });

  it('are new ones once they were emptied', async () => {
    const till = await openTill();
    // The columns for discount and tax are switched on, so that the row has something in them that
    // could be left behind.
    setSettings({ txnEntry: { itemWiseDiscount: true, itemWiseTax: true } });
    till.checkout.applyBarcode('soap');
    const key = till.keyOf(SOAP);
    till.checkout.setRow(key, { qty: '5', discountPct: '50', taxId: 'gst17' });
    till.checkout.typeItem(key, '');
    till.checkout.leaveItem(key);
    till.checkout.applyBarcode('eggs');
    // The row keeps its key, which the screen may still hold, but nothing else: the eggs start
    // with a quantity of 1 and without the discount and tax of the soap.
    expect(till.checkout.getState().draft.rows[0]).toMatchObject({ key, qty: '1', discountPct: '', taxId: 'none' });
  });

  it('ask for the price of an item that has none, and take 0 from who types it', async () => {
    // A stored price of 0 counts as no price, so the sale stops. The same 0 typed by the cashier
    // is a decision, and the soap goes out for nothing.
    const till = await openTill(({ db }) => db.exec(`UPDATE products SET price = 0 WHERE id = ${SOAP}`));
    till.checkout.applyBarcode('soap');
    await till.checkout.completeSale();
    expect(till.fault()).toBe('price: Soap: enter a valid price');
    till.checkout.setRow(till.keyOf(SOAP), { price: '0' });
    await till.checkout.completeSale();
    expect(till.shop.stock(SOAP)).toBe(99);
  });

  it('sell what stands in them, whatever was typed over it', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
    // The row is looked up anew at each call, because the draft is replaced as it changes. The
    // texts in the list below have the form quantity, unit, item, price.
    const row = (place = 0) => till.checkout.getState().draft.rows[place];
    const type = (text: string, place = 0) => till.checkout.typeItem(row(place)?.key ?? '', text);
    const leave = (place = 0) => till.checkout.leaveItem(row(place)?.key ?? '');
    till.checkout.applyBarcode('boxsoap');
    till.checkout.setRow(till.keyOf(SOAP), { qty: '5', price: '115' });

    // The text names no item, so the row loses its unit and price and adds 0 to the total. What it
    // had is remembered: typing "Soap" again brings back the box and the agreed 115.
    type('Tea pot');
    leave();
    expect([till.rows(), till.checkout.getState().figures.grandTotal]).toEqual([['5 Pcs Tea pot '], 0]);
    type('Soap');
    expect(till.rows()).toEqual(['5 Box Soap 115']);
    type('SOAP');
    leave();
    expect(till.rows()).toEqual(['5 Box Soap 115']);
    // Another item keeps the quantity of 5 but not the price of 115, which was agreed on for the
    // boxes of Soap.
    type('tea ');
    leave();
    expect(till.rows()).toEqual(['5 Box Tea 20']);

    // The second row keeps what it has.
    type('');
    leave();
    for (const code of ['tea', 'eggs', 'eggs']) till.checkout.applyBarcode(code);
    // The row of eggs is turned into Tea although the first row has Tea already. It stays where it
    // is with its 2, and isn't added to the 1 above.
    type('Tea', 1);
    leave(1);
    expect([till.rows(), row(1)]).toMatchObject([['1 Box Tea 20', '2 Box Tea 20'], { itemId: TEA }]);
    type('');
    leave();
    // The emptied row still exists, with neither item nor quantity. Only the second row is left to
    // be sold.
    expect([till.rows(), row()]).toMatchObject([['2 Box Tea 20'], { qty: '', price: '', itemId: null }]);
  });

  it('show what Save would charge before it does, when the cursor is still in one', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    // leaveItem isn't called, as if the cashier pressed the key for saving with the cursor still
    // in the cell. The bill on the screen has yet to show the price of Eggs.
    till.checkout.typeItem(till.keyOf(SOAP), 'Eggs');
    till.titles();
    await till.checkout.completeSale();
    // The first attempt only puts the Eggs in and stops, since the total changes from 10 to 5. The
    // second one stores the sale.
    expect([till.titles(), till.rows()]).toEqual([
      ['Complete the sale: Eggs was just added — check the total, then save again'],
      ['1 Piece Eggs 5'],
    ]);
    await till.checkout.completeSale();
    expect(till.shop.rows('SELECT product_id, quantity FROM sale_items')).toEqual([{ product_id: EGGS, quantity: 1 }]);
  });

  it('take one more by a scan only if they count in what the code stands for', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('eggs');
    // The code of Eggs stands for one piece. Counting it onto this row would sell a whole dozen
    // more with each scan, so the pieces get their own row.
    till.checkout.setRowUnit(till.keyOf(EGGS), { id: DOZEN });
    till.checkout.applyBarcode('eggs');
    till.checkout.applyBarcode('eggs');
    expect(till.rows()).toEqual(['1 Dozen Eggs 10', '2 Piece Eggs 5']);
  });

  it('say which item was deleted in another window', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    await till.writeElsewhere({ kind: 'deleteItem', id: SOAP });
    await till.checkout.completeSale();
    expect(till.fault()).toBe('item: Soap: this item has been deleted — remove its row or pick another one');
  });

  it('lead to the item form of a product that was stored without a unit', async () => {
    const till = await openTill(({ db }) => db.exec(`UPDATE products SET unit = NULL WHERE id = ${SOAP}`));
    till.checkout.applyBarcode('soap');
    await till.checkout.completeSale();
    expect(till.fault()).toBe('item: Soap: this item has no unit — choose one in its item form, then add it again');
    // The row was made while the product had no unit, so the sale is dropped and the soap scanned
    // again after the item has been put right.
    till.checkout.cancelSale();
    const soap = getItemById(SOAP);
    if (soap) await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(soap, { unitId: PIECE }) });
    till.checkout.applyBarcode('soap');
    await till.checkout.completeSale();
    expect(till.shop.stock(SOAP)).toBe(99);
  });

  it('go only after a question where the shop wants one, and the last one stays', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('soap');
    till.checkout.applyBarcode('tea');
    setSettings({ txnEntry: { confirmBeforeDeleteRow: true } });
    const [soap] = till.checkout.getState().draft.rows;
    if (soap) till.checkout.requestRemoveRow(soap);
    // false keeps the row and true removes it. The question has to be asked again after the
    // refusal.
    till.checkout.closeRemoveQuestion(false);
    expect(till.rows()).toHaveLength(2);
    if (soap) till.checkout.requestRemoveRow(soap);
    till.checkout.closeRemoveQuestion(true);
    till.checkout.removeMarkedRow();
    const [blank] = till.checkout.getState().draft.rows;
    // The blank row is all that is left. Asking to remove it changes nothing, because a draft
    // needs a row to type into.
    if (blank) till.checkout.requestRemoveRow(blank);
    expect([till.rows(), till.checkout.getState().draft.rows.length]).toEqual([[], 1]);
  });

  it('go by one key from the marked one on, or from where the cursor is', async () => {
    const till = await openTill();
    for (const code of ['soap', 'tea', 'eggs']) till.checkout.applyBarcode(code);
    // The given key stands for the row with the cursor. The mark then moves on to the next row, so
    // the same key pressed again removes Tea and leaves the mark on Eggs.
    till.checkout.removeMarkedRow(till.keyOf(SOAP));
    till.checkout.removeMarkedRow();
    expect([till.rows(), till.checkout.getState().draft.lastAddedKey]).toEqual([['1 Piece Eggs 5'], till.keyOf(EGGS)]);
    till.checkout.removeMarkedRow();
    expect(till.checkout.getState().draft.rows).toMatchObject([{ itemId: null, item: '' }]);
  });

  it('cost what their unit costs', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES + WHOLESALE));
    expect(getItemUnits(SOAP).map(({ label, factor }) => `${label} ${factor}`)).toEqual(['Piece (Base) 1', 'Box 12']);
    expect(getItemUnits(TEA).map(({ label }) => label)).toEqual(['Box (Base)']);
    till.checkout.applyBarcode('soap');
    // Leaving out the unit keeps the one the row has, so the calls in a list build on one another
    // and must stay in this order. It returns the subtotal and what wholesale has saved.
    const amounts = (qty: string, unit?: number | null) => {
      if (unit !== undefined) till.checkout.setRowUnit(till.keyOf(SOAP), { id: unit });
      till.checkout.setRow(till.keyOf(SOAP), { qty });
      const { subtotal, wholesaleSavings } = till.checkout.getState().figures;
      return [subtotal, wholesaleSavings];
    };
    // The wholesale price is 9 a piece, from 24 pieces on.
    expect([amounts('23'), amounts('24'), amounts('1', -1), amounts('2')]).toEqual([
      [230, 0],
      [216, 24],
      [120, 0],
      [216, 24],
    ]);
    // A typed price turns wholesale off: 2 boxes cost 2 × 115 = 230 with nothing saved. It belongs
    // to the box, so going back to pieces restores the 10, and 2 cost 20.
    till.checkout.setRow(till.keyOf(SOAP), { price: '115' });
    expect([amounts('2'), amounts('2', till.item(SOAP).unitId)]).toEqual([
      [230, 0],
      [20, 0],
    ]);
  });

  /** Bottles at 55 in crates of 24, and at 50 from 24 on. */
  it.each([
    ['24 bottles', {}, [[24, 'bottle']], 1200],
    ['the crate that is the second unit', { secondaryUnitId: DOZEN, conversionRate: 1 / 24 }, [[1, 'crate']], 1200],
    ['the crate that has only a code', { packQty: 24 }, [[1, 'crate']], 1200],
    ['23 bottles', {}, [[23, 'bottle']], 1265],
    [
      'a crate and a bottle',
      { secondaryUnitId: DOZEN, conversionRate: 1 / 24 },
      [
        [1, 'crate'],
        [1, 'bottle'],
      ],
      1250,
    ],
    ['a crate that costs less as a whole', { packQty: 24, boxPrice: 1150 }, [[1, 'crate']], 1150],
    ['240 glasses of a tenth', { secondaryUnitId: DOZEN, conversionRate: 10 }, [[240, DOZEN]], 1200],
  ] as const)('cost the same for %s as what is in it', async (_what, units, sold, total) => {
    const till = await openTill();
    // 24 bottles reach wholesale and cost 24 × 50 = 1200, while 23 cost 23 × 55 = 1265. A crate
    // and a bottle are 25 bottles, so both rows get the 50 and make 1250. With a rate of 10, a
    // glass is a tenth of a bottle, and 240 of them are 24 bottles again.
    const prices = { salePrice: 55, wholesalePrice: 50, minWholesaleQty: 24, isWholesaleEnabled: true };
    const changes = { ...prices, boxBarcode: 'crate', barcode: 'bottle', itemCode: 'bottle', ...units };
    await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(till.item(SOAP), changes) });
    for (const [qty, unit] of sold) {
      // A word is the code that is scanned, and a number is the id of a unit that is set
      // afterwards. The quantity goes to the last row of Soap, because the blank row always comes
      // behind it.
      till.checkout.applyBarcode(typeof unit === 'string' ? unit : 'bottle');
      const { key = '' } = till.checkout.getState().draft.rows.findLast(({ itemId }) => itemId === SOAP) ?? {};
      till.checkout.setRow(key, { qty: String(qty) });
      if (typeof unit === 'number') till.checkout.setRowUnit(key, { id: unit });
    }
    expect(till.checkout.getState().figures.grandTotal).toBe(total);
  });

  it('follow the prices of the party, except typed ones', async () => {
    setSettings({ checks: { it_partyRate: true } });
    const till = await openTill();
    const sell = async (price: string) => {
      till.checkout.applyBarcode('soap');
      till.checkout.pickParty(pick(CUSTOMER));
      // The price is set after the party, so it is the one that the sale stores for this customer.
      // The 8 is what the next sale finds.
      till.checkout.setRow(till.keyOf(SOAP), { price });
      await till.checkout.completeSale();
    };
    await sell('8');
    for (const code of ['soap', 'tea']) till.checkout.applyBarcode(code);
    till.checkout.setRow(till.keyOf(TEA), { price: '19' });
    till.checkout.pickParty(pick(CUSTOMER));
    expect(till.rows()).toEqual(['1 Piece Soap 8', '1 Box Tea 19']);
    // The supplier has no such price for Soap, so it goes back to 10. The 19 for Tea was typed and
    // stays through both changes of party.
    till.checkout.pickParty(pick(SUPPLIER));
    expect(till.rows()).toEqual(['1 Piece Soap 10', '1 Box Tea 19']);
  });

  it.each([
    [10, null, 120],
    [10, 110, 110],
    [null, 110, 120],
  ])('price an open box of 12 as such once it holds %s', async (packQty, boxPrice, price) => {
    setSettings({ checks: { it_partyRate: true } });
    const till = await openTill(({ db }) =>
      db.exec(`${SOAP_IN_BOXES} UPDATE products SET pack_sale_price = ${boxPrice} WHERE id = ${SOAP}`),
    );
    till.checkout.applyBarcode('boxsoap');
    const soap = getItemById(SOAP);
    // The item is changed while a box of 12 is already on the bill. That row goes on holding 12
    // pieces, which is why the stock falls by 12 to 88 in each case.
    if (soap) await till.writeElsewhere({ kind: 'updateItem', ...itemEditOf(soap, { packQty }) });
    // Changing the party makes the prices be worked out again. A price for the whole box of 110
    // applies while the item still has a box; without one, the row costs 12 × 10 = 120.
    till.checkout.pickParty(pick(SUPPLIER));
    expect(till.rows()).toEqual([`1 Box Soap ${price}`]);
    await till.checkout.completeSale();
    expect(till.shop.stock(SOAP)).toBe(88);
  });
});

describe('the party', () => {
  it('is picked, typed or nobody', async () => {
    const till = await openTill(({ db }) => db.exec(`UPDATE companies SET phone = '+92300' WHERE id = ${CUSTOMER}`));
    const now = () => {
      const { party, partyId, phone } = till.checkout.getState().draft;
      return [party, partyId, phone];
    };
    till.checkout.pickParty(pick(CUSTOMER));
    expect(now()).toEqual(['Asif', CUSTOMER, '+92300']);
    // One changed letter already cuts the link to the stored party, and the phone number goes with
    // it. Leaving the field with the full name restores both, whatever the case or the outer
    // spaces.
    till.checkout.typeParty('Asi');
    expect(now()).toEqual(['Asi', null, '']);
    till.checkout.typeParty(' ASIF ');
    till.checkout.leaveParty();
    expect(now()).toEqual(['Asif', CUSTOMER, '+92300']);
    // Another window deletes the party.
    applyHydration({ parties: [] });
    till.checkout.applyBarcode('soap');
    await till.checkout.completeSale();
    expect(till.fault()).toBe('party: Pick "Asif" from the party list, or use + Add New Party');
  });
});

it('tells whoever may add nothing what else gets the sale saved', async () => {
  const till = await openTill(undefined, { can: (module) => module === 'sale' });
  applyHydration({ bankAccounts: [] });
  const { checkout } = till;
  // The comma runs the save first and returns the fault that it left behind.
  const fault = async (): Promise<string | null> => (await checkout.completeSale(), till.fault());
  checkout.typeItem(checkout.getState().draft.rows[0]?.key ?? '', 'shampoo');
  expect(await fault()).toMatch(/pick it from the list or ask somebody who may add items to add it$/);
  // The "shampoo" row is still wrong, yet the fault now speaks of the bank, and after the next
  // step of the party. So the party is checked before the bank account, and that before the rows.
  checkout.choosePaymentMethod('bank');
  expect(await fault()).toMatch(/^bank: There is no bank account yet. Choose another payment method, or ask/);
  checkout.typeParty('Zia');
  expect(await fault()).toBe('party: Pick "Zia" from the party list, or ask somebody who may add parties to add it');
});

describe('saving', () => {
  // The table below needs the type of the till to spell its steps as functions, and openTill's
  // return type is the only source for it.
  type Till = Awaited<ReturnType<typeof openTill>>;
  // Each case gives the one sentence that is expected and the steps that lead to it. In the case
  // with two faults, Soap has no price and Tea a quantity of 0: quantities of all rows are checked
  // before prices. For the unpaid rest, 0.333 × 640 = 213.12, so 213 leaves 0.12 and the hint at
  // rounding, while 212 leaves 1.12 and no such hint.
  it.each<[string, (till: Till) => void]>([
    ['search: Add at least one item to this sale', () => {}],
    [
      'party: Pick "Zia" from the party list, or use + Add New Party',
      ({ checkout }) => (checkout.typeParty(' Zia '), checkout.choosePaymentMethod('credit')),
    ],
    ['party: Select the party this credit sale is for', ({ checkout }) => checkout.choosePaymentMethod('credit')],
    [
      'bank: Choose which bank account this money moves through',
      ({ checkout }) => (applyHydration({ bankAccounts: [] }), checkout.choosePaymentMethod('bank')),
    ],
    [
      'item: Row 2: "shampoo" isn\'t a saved item — pick it from the list or use + Add New Item',
      ({ checkout }) => (
        checkout.applyBarcode('soap'),
        checkout.typeItem(checkout.getState().draft.rows[1]?.key ?? '', 'shampoo')
      ),
    ],
    [
      'qty: Enter a quantity greater than zero, or remove the row with Ctrl+Delete',
      ({ checkout, keyOf }) => (
        checkout.applyBarcode('soap'),
        checkout.applyBarcode('tea'),
        checkout.setRow(keyOf(SOAP), { price: '' }),
        checkout.setRow(keyOf(TEA), { qty: '0' })
      ),
    ],
    [
      'price: Soap: enter a valid price',
      ({ checkout, keyOf }) => (checkout.applyBarcode('soap'), checkout.setRow(keyOf(SOAP), { price: ' ' })),
    ],
    [
      'qty: "1,5" can mean two figures. Write a point before decimals, as in 12.5.',
      ({ checkout, keyOf }) => (checkout.applyBarcode('soap'), checkout.setRow(keyOf(SOAP), { qty: '1,5' })),
    ],
    [
      'received: "7,5" can mean two figures. Write a point before decimals, as in 12.5.',
      ({ checkout }) => (checkout.applyBarcode('soap'), checkout.typeReceived('7,5')),
    ],
    [
      'received: 4006381333931 is the code of Tea. Enter it in the search box.',
      ({ checkout, item }) => (
        applyHydration({ items: [{ ...item(TEA), barcode: '4006381333931' }] }),
        checkout.applyBarcode('tea'),
        checkout.typeReceived('4006381333931')
      ),
    ],
    [
      'received: Rs 0.12 stay unpaid, and nobody is named who owes them. Turn on "Round Off", pick the party, or correct the amount',
      ({ checkout, keyOf }) => (
        checkout.applyBarcode('soap'),
        checkout.setRow(keyOf(SOAP), { qty: '0.333', price: '640' }),
        checkout.typeReceived('213')
      ),
    ],
    [
      'received: Rs 1.12 stay unpaid, and nobody is named who owes them. Pick the party, or correct the amount',
      ({ checkout, keyOf }) => (
        checkout.applyBarcode('soap'),
        checkout.setRow(keyOf(SOAP), { qty: '0.333', price: '640' }),
        checkout.typeReceived('212')
      ),
    ],
    [
      'discount: A discount is in percent, so it is at most 100.',
      ({ checkout }) => (checkout.applyBarcode('soap'), checkout.update({ discountPct: '150' })),
    ],
  ])('asks first: %s', async (sentence, enter) => {
    const till = await openTill();
    enter(till);
    // This clears the messages of the scans, so the empty list below proves that the refusal shows
    // only at its field.
    till.titles();
    await till.checkout.completeSale();
    // A refused sale must not reach the database either, which the count of 0 shows.
    expect([till.fault(), till.titles(), till.shop.number('SELECT count(*) FROM sales')]).toEqual([sentence, [], 0]);
  });

  it('marks a field until it is put right, and no field of the next sale', async () => {
    const till = await openTill();
    till.checkout.applyBarcode('tea');
    till.checkout.setRow(till.keyOf(TEA), { qty: '0' });
    await till.checkout.completeSale();
    // An empty quantity is as wrong as the 0, so the mark stays through it. It goes with the 2,
    // without another attempt to save.
    till.checkout.setRow(till.keyOf(TEA), { qty: '' });
    expect(till.fault()).toBe('qty: Enter a quantity greater than zero, or remove the row with Ctrl+Delete');
    till.checkout.setRow(till.keyOf(TEA), { qty: '2' });
    expect(till.fault()).toBeNull();
    till.checkout.removeMarkedRow();
    await till.checkout.completeSale();
    expect(till.fault()).toBe('search: Add at least one item to this sale');
    // The fault speaks of a sale that no longer exists, so cancelling has to take it away as well.
    till.checkout.cancelSale();
    expect(till.fault()).toBeNull();
  });

  it('takes the mark from a row that is put right, also if another row lacks the same', async () => {
    const till = await openTill(({ db }) => db.exec(SOAP_IN_BOXES));
    for (const code of ['soap', 'boxsoap']) till.checkout.applyBarcode(code);
    const [piece = '', box = ''] = till.checkout.getState().draft.rows.map(({ key }) => key);
    for (const key of [piece, box]) till.checkout.setRow(key, { qty: '0' });
    await till.checkout.completeSale();
    // Both rows have the same fault and the first one is named. The key of the row is what tells
    // them apart, so putting the piece right clears the mark although the box still has a quantity
    // of 0.
    expect(till.checkout.getState().fault).toMatchObject({ field: 'qty', rowKey: piece });
    till.checkout.setRow(piece, { qty: '5' });
    expect(till.fault()).toBeNull();
    await till.checkout.completeSale();
    expect(till.checkout.getState().fault).toMatchObject({ field: 'qty', rowKey: box });
  });

  it('names no more than what can be sold of the stock, in each unit', async () => {
    // Here the rate is 1 / 0.9144, so one of the second unit holds 0.9144 pieces.
    const metresInGaz = `secondary_unit_id = ${DOZEN}, conversion_rate = 1 / 0.9144`;
    const till = await openTill(({ db }) =>
      db.exec(
        `UPDATE products SET ${metresInGaz} WHERE id = ${SOAP};
          UPDATE warehouses_products SET quantity = 66.3857 WHERE product_id = ${SOAP}`,
      ),
    );
    till.checkout.applyBarcode('soap');
    const left = ['66.386', '66.385'].map((qty) => {
      till.checkout.setRow(till.keyOf(SOAP), { qty });
      return till.checkout.leftInStock();
    });
    // Figures are cut after three decimals and not rounded up: 66.3857 becomes 66.385, and 66.3857
    // / 0.9144 = 72.6002 becomes 72.6. Rounding to 66.386 would name more than there is. The
    // second quantity fits, so nothing is returned for it.
    expect(left).toEqual(['66.385 Piece or 72.6 Dozen', undefined]);
  });

  it.each([
    [14, false, true],
    [15, false, false],
    [14, true, false],
  ])(
    'with %i in stock, and sales without stock allowed: %s, refuses 3 pieces and a box of 12: %s',
    async (stock, allowed, refused) => {
      setSettings({ toggles: { txn_negative_stock: allowed } });
      const till = await openTill(({ db }) =>
        db.exec(`${SOAP_IN_BOXES} UPDATE warehouses_products SET quantity = ${stock} WHERE product_id = ${SOAP}`),
      );
      // Neither row alone exceeds the stock of 14. Only 3 pieces and 12 from the box together do,
      // with 15, so the rows of an item have to be added up.
      for (const code of ['soap', 'soap', 'boxsoap', 'soap']) till.checkout.applyBarcode(code);
      await till.checkout.completeSale();
      expect(till.checkout.getState().outOfStockItemName).toBe(refused ? 'Soap' : null);
      // A refused sale leaves the stock as it was. An allowed one takes the 15 even from 14, which
      // ends at -1.
      expect(till.shop.stock(SOAP)).toBe(refused ? stock : stock - 15);
      till.checkout.closeOutOfStock();
      // The fault appears at the quantity once the dialog is closed. 14 / 12 = 1.1666 is cut to
      // 1.166, since 1.167 boxes would be more than 14 pieces.
      expect(till.fault()).toBe(refused ? 'qty: Soap: 14 Piece or 1.166 Box in stock' : null);
    },
  );
});

describe('the received amount', () => {
  it('follows the total until it is typed, and is nothing on credit', async () => {
    const till = await openTill();
    const figures = () => [till.checkout.getState().draft.received, till.checkout.getState().figures.balance];
    till.checkout.applyBarcode('soap');
    expect(figures()).toEqual(['10', 0]);
    till.checkout.typeReceived('50');
    till.checkout.applyBarcode('soap');
    // The typed 50 no longer follows the total of 20, and the balance of -30 is the change to give
    // back.
    expect(figures()).toEqual(['50', -30]);
    till.checkout.choosePaymentMethod('credit');
    expect(figures()).toEqual(['', 20]);
    till.checkout.choosePaymentMethod('cash');
    // Credit has cleared the typed amount for good. Back at cash, the field follows the total
    // again and doesn't return to 50.
    expect(figures()).toEqual(['20', 0]);
  });
});

describe('questions of the cart', () => {
  it('sells what it has none of, without a warning, in a shop that counts no stock', async () => {
    // With it_stock off, an empty stock neither hides an item from the search nor warns nor stops
    // the sale.
    setSettings({ checks: { it_stock: false } });
    const till = await openTill(({ db }) => db.exec('UPDATE warehouses_products SET quantity = 0'));
    expect(matchedItems('oa', SALE_INVOICE).map(({ name }) => name)).toEqual(['Soap']);
    till.checkout.applyBarcode('soap');
    expect(till.checkout.lowStock()).toBeUndefined();
    await till.checkout.completeSale();
    // The sale is still booked against the stock, which goes from 0 to -1.
    expect([till.checkout.getState().outOfStockItemName, till.shop.stock(SOAP)]).toEqual([null, -1]);
  });

  it('warns once of a product that is low, and not after it was sold', async () => {
    // In SQLite a comparison yields 1 or 0, so Tea gets one more than the threshold and the others
    // exactly the threshold. The first Tea therefore leaves it at the threshold without a warning,
    // and the first Soap drops below it.
    const till = await openTill(({ db }) =>
      db.exec(`UPDATE warehouses_products SET quantity = ${LOW_STOCK_THRESHOLD} + (product_id = ${TEA})`),
    );
    const low = () => till.checkout.lowStock()?.itemName;
    till.checkout.applyBarcode('tea');
    expect(low()).toBeUndefined();
    till.checkout.applyBarcode('soap');
    expect(till.checkout.lowStock()).toEqual({ itemName: 'Soap', remainingQty: 1, unitShort: 'Piece' });
    await close(till.checkout.closeLowStock);
    till.checkout.applyBarcode('soap');
    expect(low()).toBeUndefined();
    // Removing the row ends what the cashier was told. When Soap comes back it is news again,
    // unlike the second piece before.
    till.checkout.removeMarkedRow();
    till.checkout.applyBarcode('soap');
    expect(low()).toBe('Soap');
    await close(till.checkout.closeLowStock);
    // start() needs a window for its events, and this test runs without one, so a bare EventTarget
    // takes its place until unstubAllGlobals.
    vi.stubGlobal('window', new EventTarget());
    const end = till.checkout.start();
    const seen: unknown[] = [];
    // The subscriber notes the warning at each change during the save. A warning that flashed up
    // only for a moment, when the stock falls while the rows are still there, would show in this
    // list.
    till.checkout.subscribe(() => seen.push(till.checkout.getState().lowStockRowKey));
    await till.checkout.completeSale();
    expect([till.shop.stock(TEA), seen.filter(Boolean), till.openSales]).toEqual([2, [], [true, false]]);
    till.checkout.applyBarcode('tea');
    end();
    // The sale is reported as open with its first item and as closed once it is stored. Ending the
    // checkout with Tea on the bill also has to report it as closed.
    expect(till.openSales).toEqual([true, false, true, false]);
    vi.unstubAllGlobals();
  });

  it('warns once of a low product whose pieces have a row each, and counts them all', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) =>
      db.exec(`UPDATE warehouses_products SET quantity = 2;
        ${SOAP_SERIALS}`),
    );
    const { checkout } = till;
    // Both scans come before any serial number is picked. The second waits behind the picker for
    // the first, and then gets a row of its own.
    for (const _piece of [1, 2]) checkout.applyBarcode('soap');
    for (const serial of ['S1', 'S2']) await close(() => checkout.closeSerialPicker(serial));
    // The two rows are counted together, so the warning says that 2 - 2 = 0 are left, and not 1
    // for each.
    expect([till.rows().length, checkout.lowStock()?.remainingQty]).toEqual([2, 0]);
    await close(checkout.closeLowStock);
    expect(checkout.lowStock()).toBeUndefined();
    // One piece stays, so the cashier knows. After the last one has gone, the next one is news again.
    checkout.removeRow(till.keyOf(SOAP));
    expect([till.rows().length, checkout.lowStock()]).toEqual([1, undefined]);
    checkout.removeRow(till.keyOf(SOAP));
    checkout.applyBarcode('soap');
    expect(checkout.lowStock()?.remainingQty).toBe(1);
  });

  it('asks for the serial number of each row in turn, and offers none twice', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) =>
      db.exec(
        `INSERT INTO product_serials (product_id, serial_no, sort_order) VALUES (${SOAP}, 'S1', 1), (${SOAP}, 'S2', 2), (${EGGS}, 'E1', 1); ${SOAP_IN_BOXES}`,
      ),
    );
    // It finds the row the picker is open for and gives the numbers still on offer there. No open
    // picker means no row, and the result is undefined.
    const asked = () => {
      const row = till.checkout
        .getState()
        .draft.rows.find(({ key }) => key === till.checkout.getState().serialPickerRowKey);
      return row && till.checkout.availableSerialsFor(row.key, till.item(row.itemId ?? 0));
    };
    for (const code of ['soap', 'boxsoap', 'eggs']) till.checkout.applyBarcode(code);
    expect(asked()).toEqual(['S1', 'S2']);
    // The second call has no serial number. If it counted for the next row, the box would be
    // skipped without having been asked for.
    await close(() => till.checkout.closeSerialPicker('S1'), till.checkout.closeSerialPicker);
    // S1 is taken by the first row, so the box of the same item is offered S2 only.
    expect(asked()).toEqual(['S2']);
    await close(till.checkout.closeSerialPicker);
    expect(asked()).toEqual(['E1']);
    await close(till.checkout.closeSerialPicker);
    expect(asked()).toBeUndefined();
    await till.checkout.completeSale();
    // Skipping the picker doesn't hold the sale up. The rows without a choice are stored with a
    // null.
    expect(till.shop.rows('SELECT serial_no FROM sale_items')).toEqual([
      { serial_no: 'S1' },
      { serial_no: null },
      { serial_no: null },
    ]);
  });

  it('sells each piece with its own serial number, and all of them at the wholesale price', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) =>
      db.exec(
        `${SOAP_SERIALS}
        ${WHOLESALE} UPDATE products SET min_wholesale_qty = 4 WHERE id = ${SOAP}`,
      ),
    );
    const subtotals: number[] = [];
    for (const serial of ['S2', 'S1', undefined, undefined]) {
      till.checkout.applyBarcode('soap');
      // The subtotal is read before the picker is closed, so the new piece counts already. With
      // the fourth piece the rows reach the least quantity of 4, and 4 × 9 = 36 replaces 40,
      // though they are spread over several rows.
      subtotals.push(till.checkout.getState().figures.subtotal);
      await close(() => till.checkout.closeSerialPicker(serial));
    }
    expect(subtotals).toEqual([10, 20, 30, 36]);
    await till.checkout.completeSale();
    // Each piece with a number is stored as a line of quantity 1. The two without one can share a
    // line.
    expect(till.shop.rows('SELECT serial_no, quantity FROM sale_items ORDER BY id')).toEqual([
      { serial_no: 'S2', quantity: 1 },
      { serial_no: 'S1', quantity: 1 },
      { serial_no: null, quantity: 2 },
    ]);
  });

  it('asks for each serial number of a row with several pieces', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) => db.exec(SOAP_SERIALS));
    till.checkout.applyBarcode('soap');
    const [row] = till.checkout.getState().draft.rows;
    // The quantity is raised while the picker is still open for the first piece, so it has more
    // pieces to ask for.
    till.checkout.setRow(row?.key ?? '', { qty: '4', price: '8' });
    // Each number splits one piece off: 4 become 1, 1 and 2. Closing without a number ends the
    // questions for the rest, and the typed price of 8 goes with each part.
    for (const serial of ['S1', 'S2', undefined]) await close(() => till.checkout.closeSerialPicker(serial));
    expect(till.checkout.getState().serialPickerRowKey).toBeNull();
    await till.checkout.completeSale();
    expect(till.shop.rows('SELECT serial_no, quantity, unit_price FROM sale_items ORDER BY id')).toEqual([
      { serial_no: 'S1', quantity: 1, unit_price: 8 },
      { serial_no: 'S2', quantity: 1, unit_price: 8 },
      { serial_no: null, quantity: 2, unit_price: 8 },
    ]);
  });

  it('asks for the serial numbers of the pieces that are typed in after the first has its own', async () => {
    setSettings({ checks: { ai_serialTracking: true } });
    const till = await openTill(({ db }) => db.exec(SOAP_SERIALS));
    till.checkout.applyBarcode('soap');
    await close(() => till.checkout.closeSerialPicker('S1'));
    // The quantity passes through 1 on its way to 12, as it does under the fingers. No picker may
    // open during that, because it would take the cursor away from the field.
    for (const qty of ['1', '12']) till.checkout.setRow(till.keyOf(SOAP), { qty });
    expect([till.rows(), till.checkout.getState().serialPickerRowKey]).toEqual([['12 Piece Soap 10'], null]);
    till.titles();
    // The questions that were put off come up now, and the sale stops for them. Once S2 is picked
    // and the rest skipped, the next attempt stores 1 + 1 + 10 = 12 pieces.
    await till.checkout.completeSale();
    expect(till.titles()).toEqual(['Complete the sale: Pick a serial number for each Soap, then save again']);
    for (const serial of ['S2', undefined]) await close(() => till.checkout.closeSerialPicker(serial));
    await till.checkout.completeSale();
    expect(till.shop.rows('SELECT serial_no, quantity FROM sale_items ORDER BY id')).toEqual([
      { serial_no: 'S1', quantity: 1 },
      { serial_no: 'S2', quantity: 1 },
      { serial_no: null, quantity: 10 },
    ]);
  });

  it.each([
    // Each batch once, and then more of the last one.
    [true, ['B1 1', 'B2 3']],
    [false, ['B1 4']],
  ])('sells from another batch what is picked in a row of its own, where batches show: %s', async (shows, sold) => {
    setSettings({ checks: { ai_mrp: true, ai_mrpBatchTracking: shows } });
    const till = await openTill(({ db }) =>
      db.exec(
        `INSERT INTO product_batches (product_id, batch_no, qty, sort_order) VALUES (${SOAP}, 'B1', 5, 1), (${SOAP}, 'B2', 5, 2)`,
      ),
    );
    const pickInLastRow = () =>
      till.checkout.setRowToItem(till.checkout.getState().draft.rows.at(-1)?.key ?? '', till.item(SOAP));
    // With batches shown, the picks take B1, then B2, and then B2 once more, as no other batch is
    // left. The scan afterwards also counts there, which gives B2 3. Without them, the three picks
    // and the scan go to one row of B1.
    for (let row = 0; row < 3; row++) pickInLastRow();
    till.checkout.applyBarcode('soap');
    const { rows } = till.checkout.getState().draft;
    expect(rows.filter(({ itemId }) => itemId).map(({ batch, qty }) => `${batch} ${qty}`)).toEqual(sold);
  });
});
