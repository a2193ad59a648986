// What a cashier does at a till: each deed in keys, and in what is meant by it.
import fc from 'fast-check';
import { EGGS, GOODS, Meant, PARTIES, SAMOSA, round, type Good, type Told } from './meant';
import type { Typist } from './typist';

/**
 * Each deed presses keys and notes in meant what the bill should be afterwards. Both must tell the
 * same story, so a deed that doesn't fit the bill returns before it does either. The number n
 * chooses the variant as well as the amount.
 */
type Hand = (typist: Typist, meant: Meant, good: Good, n: number) => Promise<void>;

/** How much of a good is meant by a number: pieces, or tenths of a kilo. So each weight costs whole paisas. */
const amountOf = ({ isWeighed }: Good, n: number): number => (isWeighed ? n / 10 : n);
const isOf =
  ({ name }: Good) =>
  ({ item }: { item: string }): boolean =>
    item === name;

/** Takes what was added at the price that the row shows, if somebody has agreed on one for the good. */
async function add(typist: Typist, meant: Meant, good: Good, qty: number): Promise<void> {
  // The price comes from the row as the till shows it now, so this has to run after the keys that
  // put the good there.
  const { row } = await typist.look();
  meant.take(good, qty, meant.typedPrice(good, row?.price));
}

/** What is typed in a row stands for all that it counts, and it may count one from before. */
const weigh: Hand = async (typist, meant, good, n) => {
  await typist.scan(good.code);
  await goToQty(typist);
  const { row } = await typist.look();
  // The scan has already added 1, which is taken off again. If the row had 0.5 kilos, it shows 1.5
  // now, and n = 7 makes 1.5 − 1 + 0.7 = 1.2. Rounding removes the tail that such sums of
  // fractions can have.
  await typist.type(String(round(Number(row?.qty) - 1 + amountOf(good, n))));
  await typist.press('Enter');
  // Only the new weight is added here, because meant already has what the row held before.
  await add(typist, meant, good, amountOf(good, n));
};
/** Goes to the quantity of the item that was just added. A scan may have found the cursor in the payment. */
async function goToQty(typist: Typist): Promise<void> {
  await typist.goToSearch();
  await typist.press('ArrowUp');
}

/** How many of the next item, as it is typed into the search box. The sign is only needed where the till takes it otherwise. */
const ofNext = (meant: Meant, qty: number): string => (meant.figures === 'next' ? String(qty) : `${qty}*`);

/**
 * Names an item, then types how many of it. If the bill has some already, the figure may be for all of them, and the till may
 * ask, so the quantity itself is typed.
 */
async function typeHowMany(typist: Typist, meant: Meant, good: Good, n: number): Promise<void> {
  await typist.goToSearch();
  await typist.enter(good.name);
  const { row } = await typist.look();
  const figure = String(amountOf(good, n));
  // A bare figure is only typed in the search box where the till applies it to the last item and
  // the bill has none of the good yet. Otherwise the row gets its full new quantity.
  const isOfLast = meant.figures === 'last' && !meant.has(good);
  if (!isOfLast) await goToQty(typist);
  await typist.type(isOfLast ? figure : String(round(Number(row?.qty) - 1 + amountOf(good, n))));
  // Noted as sold although the figure is only typed so far. The caller has to finish it, with
  // Enter or with whatever should have the same effect.
  await add(typist, meant, good, amountOf(good, n));
}

const nameCustomer: Hand = async (typist, meant, _good, n) => {
  meant.party = PARTIES[n % PARTIES.length] ?? null;
  await typist.press('Alt+c');
  // Three times out of four the whole name is entered. If n is a multiple of 4, three letters are
  // typed and the name is picked from the list.
  if (n % 4 > 0) return typist.enter(meant.party ?? '');
  await typist.type((meant.party ?? '').slice(0, 3));
  await typist.pick(meant.party ?? '');
};

/** What a cashier does, in keys, and what is meant by each. */
const DEEDS = {
  scans: async (typist, meant, good, n) => {
    if (good.isWeighed) return weigh(typist, meant, good, n);
    // One to four scans: n = 7 gives 1 + 3 = 4, and n = 8 gives just one.
    for (let times = 0; times < 1 + (n % 4); times++) await typist.scan(good.code);
    await add(typist, meant, good, 1 + (n % 4));
  },
  weighs: weigh,
  'scans with a pause': async (typist, meant, good, n) => {
    if (good.isWeighed || good.code.length < 13) return;
    // The good needn't be on the bill. If its row can't be reached, the scan simply starts from
    // wherever the cursor is.
    if (n % 2 === 0) await typist.goToRow(isOf(good)).catch(() => undefined);
    if (n % 4 === 0) await typist.press('Tab');
    // For n from 1 to 14 both figures run through 0 to 13, each in its own order, so n = 3 gives 2
    // and 1.
    await typist.scan(good.code, n - 1, (n * 5) % 14);
    await add(typist, meant, good, 1);
  },
  'scans what nobody sells': async (typist, meant, good, n) => {
    if (n % 2 === 0 || !meant.has(good)) await typist.goToSearch();
    else await typist.goToRow(isOf(good));
    // Meant isn't told of this figure or of the code after it, so neither may show up in the bill.
    // With n = 2, a 3 is typed and then 250 is scanned, which looks like a quantity itself.
    if (n % 2 === 0) await typist.type(ofNext(meant, n + 1));
    await typist.scan(['8964000999990', '4711', '250', 'AB-9'][n % 4] ?? '');
    // The form for a new item opens.
    await typist.seeSaved(() => false);
    await typist.press('Escape');
    await typist.wait(300);
  },
  'takes back what was typed': async (typist, meant, good, n) => {
    if (!meant.has(good)) return;
    await typist.goToRow(isOf(good));
    if (n % 2 === 0) await typist.press('Tab');
    await typist.type(String(n));
    // Meant stays as it is, so Escape has to bring back the old quantity, or the old price after a
    // Tab.
    await typist.press('Escape');
  },
  'corrects what was refused': async (typist, meant, good, n) => {
    await typist.goToSearch();
    // None of these is a number that the till takes. With n = 6 it is "0,5" with Enter, with n = 7
    // "1/2" with a scan right behind it.
    await typist.type(['0,5', '1/2', '3/4x'][n % 3] ?? '');
    if (n % 2 === 0) await typist.press('Enter');
    else await typist.scan(good.code);
    // Typed without clearing the box first, so the refused text has to give way to it.
    await typist.type(ofNext(meant, amountOf(good, n)));
    await typist.scan(good.code);
    await add(typist, meant, good, amountOf(good, n));
  },
  'corrects a refused quantity': async (typist, meant, good, n) => {
    if (!meant.has(good)) return;
    const { qty, price } = await typist.goToRow(isOf(good));
    await typist.type(n % 2 === 0 ? '0,5' : '1/2');
    // With n = 3 this is F2, which must not save a sale while a quantity is refused. The
    // correction goes into the same field.
    await typist.press(n % 3 === 0 ? 'F2' : 'Enter');
    await typist.type(String(amountOf(good, n)));
    await typist.press('Enter');
    // Takes the difference, as the typed figure replaces the old one: from 5 pieces to n = 2 is
    // −3. The old quantity was read before the typing.
    meant.take(good, amountOf(good, n) - Number(qty), meant.typedPrice(good, price));
  },
  'takes the quantity back': async (typist, _meant, _good, n) => {
    if (n % 2 === 0) await typist.goToSearch();
    else await typist.goToEmptyRow();
    await typist.type(`${n}*`);
    if (n % 3 > 0) await typist.press('Enter');
    // The quantity is dropped whether or not Enter had accepted it. If it were kept, the next item
    // of the sale would be multiplied by it.
    await typist.press('Escape');
  },
  'takes a name back': async (typist, _meant, good, n) => {
    await typist.goToSearch();
    // Part of the name, or all of it if n is at least its length. The pause lets the till react to
    // it before Escape.
    await typist.type(good.name.slice(0, n));
    if (n % 2 === 0) await typist.wait(300);
    await typist.press('Escape');
  },
  'scans instead of a name': async (typist, meant, good, n) => {
    if (good.isWeighed) return;
    await typist.goToSearch();
    await typist.type(good.name.slice(0, 3));
    // The code arrives behind three typed letters, which must not spoil it or become an item of
    // their own.
    await typist.scan(good.code);
    await add(typist, meant, good, 1);
    // An even n ends with one piece, while an odd one enters the name as well and sells a second.
    if (n % 2 === 0) return typist.press('Escape');
    await typist.enter(good.name);
    await add(typist, meant, good, 1);
  },
  'types the quantity first': async (typist, meant, good, n) => {
    await typist.goToEmptyRow();
    await typist.type(String(amountOf(good, n)));
    await typist.press('Enter');
    if (n % 2 === 0) await typist.scan(good.code);
    else await typist.enter(good.name);
    await add(typist, meant, good, amountOf(good, n));
  },
  'types the quantity into the search box': async (typist, meant, good, n) => {
    await typist.goToSearch();
    const amount = amountOf(good, n);
    // Three spellings of the same amount. With n = 4 it is "4*", then Enter and the name; with n =
    // 5 it is "5x" and a scan right behind it.
    await typist.type([ofNext(meant, amount), `${amount}*`, `${amount}x`][n % 3] ?? '');
    if (n % 2 === 0) await typist.press('Enter');
    // Multiples of 4 are even, so a name is only typed after Enter. Otherwise it would run on from
    // the figure in the same box.
    if (n % 4 === 0) await typist.enter(good.name);
    else await typist.scan(good.code);
    await add(typist, meant, good, amountOf(good, n));
  },
  'says how many after the name': async (typist, meant, good, n) => {
    await typeHowMany(typist, meant, good, n);
    await typist.press('Enter');
  },
  'says how many before the name': async (typist, meant, good, n) => {
    await typist.goToSearch();
    // Amount and name go in as one text, such as "3*" and the name, or "0.3*" for a good that is
    // weighed.
    await typist.enter(`${amountOf(good, n)}*${good.name}`);
    await add(typist, meant, good, amountOf(good, n));
  },
  'types the end of a code': async (typist, meant, good) => {
    if (good.code.length < 13) return;
    await typist.goToSearch();
    await typist.enter(good.code.slice(-4));
    await add(typist, meant, good, 1);
  },
  'types a code that may be a quantity': async (typist, meant) => {
    // Only in this setting does a bare figure name an item, so elsewhere the code could be taken
    // for an amount.
    if (meant.figures !== 'item') return;
    await typist.goToSearch();
    await typist.enter(SAMOSA.code);
    meant.take(SAMOSA, 1);
  },
  'says how many after the name, without Enter': async (typist, meant, good, n) => {
    const other = GOODS[n % GOODS.length];
    // Checked before anything is typed, because leaving later would abandon a figure that meant
    // already counts.
    if (!other || other.isWeighed) return;
    await typeHowMany(typist, meant, good, n);
    // The scan comes while the figure is still open. The till has to accept the figure and add the
    // second item, not join the two.
    await typist.scan(other.code);
    await add(typist, meant, other, 1);
  },
  names: async (typist, meant, good, n) => {
    await typist.goToSearch();
    await typist.type(good.name);
    await typist.press(n % 3 === 0 ? 'Tab' : 'Enter');
    await add(typist, meant, good, 1);
  },
  'picks from the list': async (typist, meant, good) => {
    await typist.goToSearch();
    await typist.type(good.name.slice(0, 3));
    await typist.pick(good.name);
    await add(typist, meant, good, 1);
  },
  'names in a row': async (typist, meant, good, n) => {
    await typist.goToEmptyRow();
    // An empty row is entered at its quantity, and the name is one field before that.
    await typist.press('Shift+Tab');
    await typist.enter(n % 2 === 0 ? good.name : good.code);
    await add(typist, meant, good, 1);
  },
  corrects: async (typist, meant, good, n) => {
    if (!meant.has(good)) return;
    const { qty, price } = await typist.goToRow(isOf(good));
    const amount = amountOf(good, n);
    await typist.type(String(amount));
    await typist.press('Enter');
    meant.take(good, amount - Number(qty), meant.typedPrice(good, price));
  },
  'changes the price': async (typist, meant, good, n) => {
    if (!meant.has(good)) return;
    const { qty, price } = await typist.goToRow(isOf(good));
    await typist.press('Tab');
    await typist.type(String(n + 0.5));
    await typist.press('Enter');
    // Moves the whole quantity from the old price to the new one. For 3 pieces and n = 7 that is
    // −3 at the old price and +3 at 7.5.
    meant.take(good, -Number(qty), meant.typedPrice(good, price));
    meant.take(good, Number(qty), n + 0.5);
  },
  removes: async (typist, meant, good) => {
    if (!meant.has(good)) return;
    const { qty, price } = await typist.goToRow(isOf(good));
    await typist.press('Control+Delete');
    meant.take(good, -Number(qty), meant.typedPrice(good, price));
  },
  'types another name over it': async (typist, meant, good, n) => {
    const other = GOODS[n % GOODS.length];
    // Naming the same good again would change nothing, so only a different one is worth typing.
    if (!meant.has(good) || !other || other === good) return;
    const { qty, price } = await typist.goToRow(isOf(good));
    await typist.press('Shift+Tab');
    await typist.enter(other.name);
    meant.take(good, -Number(qty), meant.typedPrice(good, price));
    // The row keeps its quantity when its item changes, so the other good gets as many as the
    // first one loses.
    await add(typist, meant, other, Number(qty));
  },
  'takes the last one away': async (typist, meant) => {
    // Looks before the row is deleted, because its name, quantity and price can't be read
    // afterwards. Without a current row no key is pressed.
    const { row } = await typist.look();
    const good = GOODS.find((one) => one.name === row?.item);
    if (!row || !good) return;
    await typist.press('Control+Delete');
    meant.take(good, -Number(row.qty), meant.typedPrice(good, row.price));
  },
  'gives a discount': async (typist, meant, _good, n) => {
    await typist.press('Control+d');
    await typist.type(String(n));
    // With an odd n the figure stays in the field without Enter, and it must count all the same.
    if (n % 2 === 0) await typist.press('Enter');
    meant.discount = n;
  },
  'means rupees by a discount': async (typist, meant, _good, n) => {
    if (meant.goods().length === 0) return;
    await typist.press('Control+d');
    // Neither is accepted as a percentage. The cashier then types n over it, which is what the
    // bill has to use, even if F2 was pressed in between.
    await typist.type(n % 2 === 0 ? '150' : '12,5');
    await typist.press(n % 3 === 0 ? 'F2' : 'Enter');
    await typist.type(String(n));
    meant.discount = n;
  },
  // A choice that is left open at F2 changes the total, so the till asks for a second look at that.
  'charges tax': async (typist, meant, _good, n) => {
    await typist.press('Control+d', 'Tab');
    await typist.type('17');
    if (n % 3 === 0) await typist.press('Backspace', 'Backspace', '5');
    await typist.press(n % 2 === 0 ? 'Enter' : 'Tab');
    meant.tax = n % 3 === 0 ? 5 : 17;
  },
  'sells dozens': async (typist, meant, _good, n) => {
    // The unit applies to the whole row, so pieces that were there before would turn into dozens
    // too.
    if (meant.has(EGGS)) return;
    await typist.scan(EGGS.code);
    await goToQty(typist);
    await typist.type(String(n));
    // Chooses the dozen by arrow key or by its first letter. With n = 3 the bill then has 12 × 3 =
    // 36 eggs.
    await typist.press('Tab', ...(n % 2 === 0 ? ['ArrowDown', 'Enter'] : ['d', 'Tab']));
    meant.take(EGGS, 12 * n);
  },
  // Whoever names a customer may stay a part owing.
  'takes the money first': async (typist, meant, good, n) => {
    if (meant.goods().length === 0) return;
    // The amount may fall short of the total, and the rest can only be owed by somebody who is
    // named.
    if (meant.party === null) await nameCustomer(typist, meant, good, n);
    meant.received = 100 * n;
    await typist.press('F4');
    await typist.type(String(meant.received));
  },
  'names the customer': nameCustomer,
  'names half a customer': async (typist, meant, _good, n) => {
    await typist.press('Alt+c');
    await typist.type('Bil');
    // Enter alone takes none of several.
    await typist.press('Enter', 'ArrowDown', ...(n % 2 === 0 ? [] : ['ArrowDown']), 'Enter');
    // One step down the list is Bilal, two steps are Bilal School. The first Enter must not have
    // chosen either.
    meant.party = n % 2 === 0 ? 'Bilal' : 'Bilal School';
  },
  'names a new customer, and gives it up': async (typist, meant) => {
    await typist.press('Alt+c');
    await typist.enter('Zubair');
    await typist.seeSaved(() => false);
    await typist.press('Escape');
    await typist.wait(300);
    // Escape closes the form, but the unknown name is still selected in the field and has to be
    // deleted.
    await typist.press('Backspace');
    meant.party = null;
  },
  'takes half a customer back': async (typist, meant, _good, n) => {
    if (meant.goods().length === 0) return;
    await typist.press('Alt+c');
    await typist.type('Bil');
    // F2 must not save here, as half a name is no customer. Escape then restores whoever was named
    // before, which is why meant isn't changed.
    if (n % 2 === 0) await typist.press('F2');
    await typist.press('Escape');
  },
  'forgets the customer': async (typist, meant) => {
    await typist.press('Alt+c', 'Control+a', 'Backspace');
    meant.party = null;
  },
  'begins anew': async (typist, meant) => {
    if (meant.goods().length === 0) return;
    await typist.press('F3');
    meant.forget();
  },
  'presses F3 by mistake': async (typist, meant) => {
    if (meant.goods().length === 0) return;
    await typist.press('F3');
    await typist.wait(1000);
    // Meant forgets nothing, so the second F3 has to bring the whole bill back.
    await typist.press('F3');
  },
  'loses the page': async (typist, meant, _good, n) => {
    // Takes as long as many other deeds.
    if (n % 4 === 0 && meant.goods().length > 0) await typist.loadAnew();
  },
  'presses Enter once too often': async (typist, meant, good) => {
    await typist.goToSearch();
    await typist.enter(good.name);
    // The search box is empty by now, so this Enter must not add the item again. Just one is
    // noted.
    await typist.press('Enter');
    await add(typist, meant, good, 1);
  },
  'changes their mind': async (typist, _meant, good, n) => {
    await typist.goToSearch();
    await typist.type(good.name.slice(0, 3));
    if (n % 2 === 0) await typist.wait(300);
    // One for each letter, which leaves the box empty and the bill as it was.
    await typist.press('Backspace', 'Backspace', 'Backspace');
  },
} satisfies Record<string, Hand>;

/** How the money is taken and the sale saved. */
const ENDS = {
  saves: async (typist) => typist.press('F2'),
  'presses twice': async (typist) => typist.press('F2', 'F2'),
  'takes a note': async (typist, meant, _good, n) => {
    // The next multiple of 500 that covers the bill: 1230 becomes 1500, and 1500 stays as it is.
    meant.received = Math.ceil(meant.bill().total / 500) * 500;
    await typist.press('F4');
    await typist.type(String(meant.received));
    await typist.press(...(n % 3 === 0 ? ['F2'] : n % 3 === 1 ? ['Enter'] : ['Enter', 'Enter']));
  },
  'is handed one more at the payment': async (typist, meant, good, n) => {
    await typist.goToSearch();
    await typist.type(good.name);
    // Leaves the name in the search box without Enter, so it isn't on the bill yet when the eggs
    // are scanned at the payment.
    await typist.press('F4');
    await typist.scan(EGGS.code);
    await add(typist, meant, EGGS, 1);
    // Only Enter adds what was typed, and the till says so.
    await typist.press('F2');
    await typist.seeSaved(() => false);
    await typist.press('Enter');
    await add(typist, meant, good, 1);
    // Can only be worked out now, since the eggs and the named good both raise the total.
    meant.received = Math.ceil(meant.bill().total / 500) * 500;
    await typist.press('F4');
    await typist.type(String(meant.received));
    await typist.press(n % 2 === 0 ? 'F2' : 'Enter');
  },
  'takes a part': async (typist, meant, good, n) => {
    if (meant.party === null) await nameCustomer(typist, meant, good, n);
    meant.received = n;
    await typist.press('F4');
    if (n % 2 === 0) await typist.click('Received');
    await typist.type(String(n));
    await typist.press('F2');
  },
  'sells on credit': async (typist, meant, good, n) => {
    if (meant.party === null) await nameCustomer(typist, meant, good, n);
    meant.received = 0;
    // Chooses credit with the arrow keys, by its first letters, or with the arrow keys but without
    // Enter. In the last case the list is still open when the sale is saved.
    const choice = [
      ['ArrowDown', 'Home', 'Enter'],
      ['c', 'r'],
      ['ArrowDown', 'Home'],
    ][n % 3];
    await typist.press('Alt+c', 'Tab', 'Tab', ...(choice ?? []));
    if (n % 2 === 0) await typist.press('F2');
    else await typist.click('Save', 'button');
  },
  'is paid a little of a credit sale': async (typist, meant, good, n) => {
    if (meant.party === null) await nameCustomer(typist, meant, good, n);
    // Received is what is paid at once. The rest of the bill stays owed by the customer named
    // above.
    meant.received = n;
    await typist.press('Alt+c', 'Tab', 'Tab', 'c', 'r', 'Enter', 'F4');
    await typist.seeSaved(() => false);
    await typist.type(String(n));
    await typist.press(n % 2 === 0 ? 'F2' : 'Enter');
  },
  'forgets Enter after the quantity': async (typist, meant, good, n) => {
    await typeHowMany(typist, meant, good, n);
    await typist.press('F2');
    // Whether a figure without Enter holds up the sale depends on the till's settings. Enter and a
    // second F2 are only pressed if it complains.
    if ((await typist.look()).fault) await typist.press('Enter', 'F2');
  },
  'forgets to press Enter': async (typist, meant, good) => {
    await typist.goToSearch();
    await typist.type(good.name);
    await typist.press('F2');
    await typist.seeSaved();
    // Enter is pressed only when the till says that this very item is missing from the bill.
    if ((await typist.look()).fault.startsWith(`"${good.name}" isn't on the bill yet`)) await typist.press('Enter');
    await add(typist, meant, good, 1);
    await typist.press('F2');
  },
} satisfies Record<string, Hand>;

/**
 * Goods go by name and are looked up when the sale is played, so a failing example prints as a
 * short readable list.
 */
type Step = [deed: keyof typeof DEEDS, good: string, n: number];
export type Sale = { steps: Step[]; end: [keyof typeof ENDS, string, number] };

/**
 * Draws a deed, a good and an n from 1 to 14, so that no amount is ever zero. On a failure
 * fast-check shrinks towards the first names in the lists and towards n = 1.
 */
const stepOf = <Deed extends string>(deeds: Record<Deed, Hand>) =>
  fc.tuple(
    fc.constantFrom(...(Object.keys(deeds) as Deed[])),
    fc.constantFrom(...GOODS.map(({ name }) => name)),
    fc.integer({ min: 1, max: 14 }),
  );
const ANY_SALE = fc.record({ steps: fc.array(stepOf(DEEDS), { minLength: 1, maxLength: 9 }), end: stepOf(ENDS) });
/**
 * A single scanning deed with n = 1, which comes to two pieces, saved with F2 alone.
 */
const QUICK_SALE = fc.record({
  steps: fc.constantFrom('Cola', 'Tea', 'Soap').map((good): Step[] => [['scans', good, 1]]),
  end: fc.constant<Sale['end']>(['saves', 'Cola', 1]),
});
/**
 * On average four of five sales are drawn from all the deeds and one is quick, so slow and quick
 * sales follow each other in one run.
 */
export const SALES = fc.array(fc.oneof({ weight: 4, arbitrary: ANY_SALE }, QUICK_SALE), { minLength: 1, maxLength: 4 });

/** Whether a sale is so simple that nobody waits for the end of the last one before it. */
export const isQuick = ({ steps, end }: Sale): boolean =>
  end[0] === 'saves' && steps.every(([deed, good]) => deed === 'scans' && !goodNamed(good).isWeighed);

/**
 * Fails at once on an unknown name, rather than let a deed run without a good.
 */
const goodNamed = (name: string): Good => {
  const good = GOODS.find((one) => one.name === name);
  if (!good) throw new Error(`Nobody sells ${name}`);
  return good;
};

/**
 * Plays the steps and the end in order and returns what the bill should come to. Each sale gets a
 * Meant of its own, and what was told is handed in from outside.
 */
export async function sell(typist: Typist, told: Told, { steps, end }: Sale): Promise<ReturnType<Meant['bill']>> {
  const meant = new Meant(told);
  for (const [deed, good, n] of steps) {
    await DEEDS[deed](typist, meant, goodNamed(good), n);
  }
  // The steps may have added nothing or removed it all, and an empty bill can't be sold. Two Colas
  // are scanned then, as 1 + 1 % 4 is 2.
  if (meant.goods().length === 0) await DEEDS.scans(typist, meant, goodNamed('Cola'), 1);
  // A later step may have dropped the customer after money was typed, and a part payment needs
  // somebody who owes the rest.
  if (meant.received !== undefined && meant.party === null) await nameCustomer(typist, meant, goodNamed('Cola'), 1);
  await ENDS[end[0]](typist, meant, goodNamed(end[1]), end[2]);
  // Money that was enough when it was typed no longer is, and the till asks whether the rest is owed.
  if (meant.received !== undefined && meant.received < meant.bill().total) {
    await typist.seeSaved();
    // A credit sale gets here too, with less received than the total. So the keys are pressed only
    // if the question is really open.
    if ((await typist.look()).dialog.startsWith('Is that right?')) await typist.press('Tab', 'Enter');
  }
  return meant.bill();
}
