// What a list of old sales or purchases can mean in two ways.
import { BANK_ACCOUNTS, ITEMS, PARTIES, getItemsByName, getPartiesByName, normLower, type ItemRow } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { counted } from '#shared/rules/counted';
import { goesThroughBank, isOnCredit, methodsFor } from '#shared/rules/paymentMethods';
import { NAMES_AS_STORED, WHOLE_NAMES, otherNames } from './aboutNames';
import { TOTALS, UNITS_OF_FIGURES } from './aboutRows';
import { dateIn, figureIn, isStoredDay, isFilled } from './cells';
import { AMOUNTS, PARTS, hasAmounts, isOfBill, meansKey, openMeanings, readBill, sumsIn } from './billSums';
import {
  NOTHING_SAID,
  WITH_ROW_ABOVE,
  billOf,
  billsIn,
  inBooks,
  inWords,
  isKnownMethod,
  newBills,
  saidIn,
  sizeThatFits,
  storedBills,
  unknownSize,
} from './documents';
import { A_TOTAL, OF_GROUP, type Cells, type ListRow } from './domain';
import { PARTY_FINDER } from './parties';
import { BILL_ITEM_FINDER } from './products';
import {
  NOTHING,
  clear,
  question,
  saidAbove,
  textIn,
  wordsIn,
  type Answer,
  type Doubt,
  type Question,
} from './question';
import { clearRecordOf } from './records';
import { isOfPieces, isSameStock, unitNamedBy, type Mapping } from './table';
import { ownUnitOf, sizeIn, unitCalled } from './units';

export const ABOUT_BILLS: readonly Question[] = [
  // Many a program writes who bought above what was bought, in one column.
  question({ id: 'buyers' }, (rows) => [
    clear(rows.filter(isBuyer), ({ cells: { item } }) => ({ item: '', party: item })),
  ]),
  // Below the items of a bill may stand what it comes to, and below that what all bills do.
  question({ id: 'sums' }, (rows, ...list) => {
    const called = new Set(TOTALS.doubts(rows, ...list)[0]?.rows);
    const withoutName = (row: ListRow): Cells => {
      const key = ['item', 'party', 'date'].find((one) => textIn(row, one)) ?? '';
      return called.has(row) ? { ...row.cells, [key]: '' } : row.cells;
    };
    const isSum = rows.map((row, place) => {
      const [above, unnamed] = [rows[place - 1], { ...row, cells: withoutName(row) }];
      const saysNoOther = (key: string): boolean => ['', textIn(above, key)].includes(textIn(unnamed, key));
      return hasAmounts(unnamed) && !textIn(unnamed, 'ref') && ['date', 'party'].every(saysNoOther);
    });
    const ofBills = rows.filter((_, place) => isSum[place] && !isSum[place - 1]);
    const ofAll = rows.filter((_, place) => isSum[place] && isSum[place - 1]);
    const [first] = ofBills;
    const amount = AMOUNTS.map((key) => first?.cells[key]).find(isFilled);
    const text = `Amounts without an item, such as ${amount} in row ${first?.number}, are`;
    const cells = (row: ListRow): Cells => ({ ...withoutName(row), [WITH_ROW_ABOVE]: 'yes' });
    const answers = [
      { id: 'totals', label: 'totals of other rows', leftOut: A_TOTAL },
      { id: 'bill', label: 'those of the bill above them', cells },
    ];
    return [
      { rows: ofBills, text, answers },
      { about: 'all', rows: ofAll, text, answers: answers.slice(0, 1) },
    ];
  }),
  { ...TOTALS, after: 'sums' },
  ...WHOLE_NAMES,
  NAMES_AS_STORED,
  otherNames(BILL_ITEM_FINDER, () => ITEMS, 'item'),
  otherNames(PARTY_FINDER, () => PARTIES, 'party'),
  ...UNITS_OF_FIGURES,
  // One row is one bill, and so are the rows with one number.
  question({ id: 'one bill' }, (rows) => {
    let above: ListRow[] = [];
    const unclear = rows.filter((row) => {
      const isUnclear = mayGoOn(above, row);
      if (isUnclear) above.push(row);
      else above = textIn(row, 'item') || isHead(row) ? [row] : [];
      return isUnclear;
    });
    const torn = "the list was sorted, so nobody can tell this row's bill. Write the bill's number in each row";
    // Below a customer's bill, a row with a date and no name may be what somebody else bought for cash.
    return [false, true].map((isNameless) => {
      const alike = unclear.filter((row) => isNameless === (!!textIn(row, 'date') && !textIn(row, 'party')));
      const numbers = new Set(alike.map(({ number }) => number));
      const cells = (row: ListRow): Cells => (numbers.has(row.number) ? { [WITH_ROW_ABOVE]: 'yes' } : {});
      const which = isNameless ? 'Rows with a date and no name' : 'Rows';
      const text = `${which} that could go on with the bill above them, such as “${textIn(alike[0], 'item')}” in row ${alike[0]?.number}, are`;
      const answers = [
        { id: 'one', label: 'of that bill', cells },
        { id: 'each', label: 'bills of their own' },
        { id: 'sorted', label: 'of others: the list was sorted', leftOut: torn },
      ];
      return { about: isNameless ? 'no name' : undefined, rows: alike.length > 0 ? rows : [], text, answers };
    });
  }),
  // A day book has each date once.
  question({ id: 'no date' }, (rows) => {
    const dayOf = saidAbove(rows, (row) => textIn(row, 'date'));
    const undated = billsIn(rows).flatMap((bill) => (billOf(bill).date ? [] : bill.slice(0, 1)));
    return [clear(undated, (row) => ({ date: dayOf(row) }))];
  }),
  // Many a list names each customer once, in the first bill or above it.
  question({ id: 'party above' }, (rows, _mapping, list) => {
    const headingIn = ({ others: { [OF_GROUP]: heading = '' } = {} }: ListRow): string =>
      dateIn(heading) ? '' : heading;
    const nameOf = saidAbove(rows, (row) => textIn(row, 'party') || (textIn(row, 'qty') ? '' : headingIn(row)));
    const unnamed = billsIn(rows).filter((bill) => {
      const said = saidIn(bill, list);
      const isClear = bill.some((row) => textIn(row, 'party')) || (isKnownMethod(said) && said !== 'credit');
      return !isClear && billOf(bill).item && billOf([{ number: 0, cells: { party: nameOf(bill[0]) } }]).party;
    });
    const [first] = unnamed.flat();
    const party = list === 'sales' ? 'customer' : 'supplier';
    const answers = [
      { id: 'above', label: `of the ${party} above`, cells: (row: ListRow) => ({ party: nameOf(row) }) },
      { id: 'none', label: `of no ${party} in the books` },
    ];
    const text = `Bills without a ${party}, such as in row ${first?.number} below “${nameOf(first)}”, are`;
    return [{ rows: unnamed.flat(), text, answers }];
  }),
  // The name may stand above the list alone, or in the name of its file.
  question({ id: 'whose' }, (rows, { party: column }, list) => {
    if (column !== undefined || rows.some((row) => textIn(row, 'party'))) return [];
    const answers = PARTIES.map(({ id, name, phone }) => ({
      id: `${id}`,
      label: [name, phone].filter(Boolean).join(', '),
      cells: () => ({ party: name, phone }),
    }));
    const text = `No row names a ${list === 'sales' ? 'customer' : 'supplier'}. All bills are those of`;
    return [{ rows, text, answers: [{ id: 'none', label: 'nobody in the books' }, ...answers], usual: 'none' }];
  }),
  question({ id: 'dates' }, (rows, mapping) => [false, true].map((areDays) => datesIn(rows, areDays, mapping))),
  // Two bills can't have one number. So a bill gets its day behind one that another day's has.
  question({ id: 'taken' }, (rows, _mapping, list) => {
    const days = new Map<string, string>();
    return billsIn(rows).map((bill) => {
      const { ref = '', date = '' } = billOf(bill);
      const day = dateIn(date) ?? '';
      const first = storedBills(list, ref)[0]?.date ?? days.get(ref) ?? day;
      days.set(ref, first);
      return clear(ref && day !== first ? bill : [], () => ({ ref: `${ref} (${day})` }));
    });
  }),
  // What a column counts in another unit than its row names stays out.
  question({ id: 'units' }, (rows, { qty = '' }) => {
    const isCount = (column: string): boolean =>
      isSameStock(qty, column) || isSameStock(column, qty) || isSameStock('Pcs', column);
    const beside = Object.keys(rows[0]?.others ?? {}).find(isCount) ?? '';
    const unitFor = (heading: string): string | undefined =>
      unitNamedBy(heading) ?? (isOfPieces(heading) ? '' : undefined);
    const withLoose =
      (isInUnit: boolean) =>
      (row: ListRow): ListRow => {
        if (isOfBill(row)) return row;
        const [own = NaN, other = NaN] = [sizeOf(row), sizeOf(row, unitFor(beside))];
        const pieces = (figureIn(row.cells.qty) ?? 0) * own + (figureIn(row.others?.[beside]) ?? 0) * other;
        const counted = isInUnit ? { qty: `${pieces / own}` } : { qty: `${pieces}`, unit: '' };
        return { ...row, cells: { ...row.cells, ...counted } };
      };
    // "1" for "Ctn" beside "12" for "Pcs" are counted in them already, or come on top. The price and the total say which.
    const isProven = (bill: readonly ListRow[]): boolean =>
      readBill(bill).is === 'right' && bill.every((row) => isOfBill(row) || isFilled(row.cells.price));
    const proven = (beside ? billsIn(rows) : []).flatMap(
      (bill) => [bill, ...[true, false].map((isInUnit) => bill.map(withLoose(isInUnit)))].find(isProven) ?? [],
    );
    const counted = new Map(proven.map(({ number, cells }) => [number, cells]));
    const whyNot = (row: ListRow, column: string): string | undefined => {
      const unit = unitFor(column);
      if (unit !== undefined && sizeOf(row, unit) !== sizeOf(row))
        return `“${column}” is for another unit than its row. Write it for that`;
      const count = column === qty && figureIn(row.others?.[beside]);
      return count ? `it has ${count} for “${beside}”, too. Write all of it for “${qty}”` : undefined;
    };
    const items = rows.filter((row) => !isOfBill(row));
    const read = (row: ListRow): Cells => {
      const all = counted.get(row.number);
      if (all) return all;
      // "2" for "Ctn" beside "0" for "Pcs" is all of it.
      const count = figureIn(row.cells.qty) ? undefined : row.others?.[beside];
      const cells = figureIn(count) ? { ...row.cells, qty: count, unit: unitFor(beside) } : row.cells;
      return { ...cells, refused: whyNot({ ...row, cells }, cells === row.cells ? qty : beside) };
    };
    return [clear(items, read)];
  }),
  // "520/Dzn" and "Rate per Kg" say what a price is for, whatever the row counts.
  question({ id: 'price said for' }, (rows, { price: heading = '' }) => {
    const priceFor = (row: ListRow): Cells => {
      const { priceUnit = isOfPieces(heading) && sizeOf(row, 'Pcs') ? 'Pcs' : '' } = row.cells;
      return priceUnit && figureIn(row.cells.price) ? { priceUnit, ...priceOfOne(row, priceUnit) } : {};
    };
    return [clear(rows, priceFor)];
  }),
  // The rate of what is sold in grams is mostly for a kilo. Where a bill has a total, that says it.
  question({ id: 'price for' }, (rows, { price: heading = '' }) => {
    const isUnclear = ({ cells: { price, priceUnit } }: ListRow): boolean => !priceUnit && !!figureIn(price);
    const asInBooks = (row: ListRow): Cells => (isUnclear(row) ? priceOfOne(row, '') : {});
    const withBooks = (row: ListRow): ListRow => ({ ...row, cells: { ...row.cells, ...asInBooks(row) } });
    const read = billsIn(rows).map((bill) => ({ bill, ...readBill(bill) }));
    const wrong = read.flatMap(({ bill, is }) => (is === 'wrong' ? [bill] : []));
    const proven = wrong.filter((bill) => readBill(bill.map(withBooks)).is === 'right');
    const open = read.flatMap(({ bill, is }) => (is === 'open' ? bill : []));
    const several = open.filter((row) => {
      const count = figureIn(row.cells.qty) ?? 0;
      return isUnclear(row) && !row.cells.refused && count > 0 && (count !== 1 || unitsOf(row).length > 0);
    });
    // Who writes 1800 beside one bag of cumin and 1.8 beside another means two things.
    const asked = wordsIn(several, (row) => unitsOf(row).join(' ') || NOTHING, Infinity).map(
      ([about, alike]): Doubt => {
        const [row = { number: 0, cells: {} }] = alike;
        const [unit = '', own, usual] = unitsOf(row);
        const costOfOne = ({ cells }: ListRow): Cells => ({
          price: `${(figureIn(cells.price) ?? NaN) / (figureIn(cells.qty) ?? NaN)}`,
        });
        const answers = [
          { id: 'one', label: `one ${unit}`.trim() },
          ...(own ? [{ id: 'own', label: `one ${own}`, cells: asInBooks }] : []),
          { id: 'all', label: `all ${row.cells.qty} ${unit}`.trim(), cells: costOfOne },
        ];
        const text = `${row.cells.price} for “${heading}” in row ${row.number} is for`;
        return { about: own && about, rows: alike, text, answers, usual: own ? usual : 'one' };
      },
    );
    return [clear(proven.flat(), asInBooks), ...asked];
  }),
  // Where a bill has a total, that says what its discount and tax are.
  ...PARTS.map((part) =>
    question({ id: part }, (rows, { [part]: heading = '' }) => {
      const hasPart = ({ cells }: ListRow): boolean => isFilled(cells[part]);
      const open = billsIn(rows).filter(
        (bill) => bill.some(hasPart) && readBill(bill).is === 'open' && openMeanings([bill], part).length > 1,
      );
      const [row] = open.flat().filter(({ cells }) => figureIn(cells[part]?.replace('%', '')));
      const said = row?.cells[part] ?? '';
      // Below “GST 18%”, many a list has amounts.
      const isPercent = /^\D*(%|percent)/i.test(heading);
      const meanings = openMeanings(open, part).filter(({ unit }) => !isPercent || unit === '%');
      const answers = meanings.map(({ id, unit, of }) => {
        const figure = /[%\p{Letter}]/u.test(said) ? said : unit === '%' ? `${said} %` : `Rs ${said}`;
        return { id, label: `${figure} ${of}`, cells: () => ({ [meansKey(part)]: id }) };
      });
      return [{ rows: open.flat(), text: `${said} for “${heading}” in row ${row?.number} means`, answers }];
    }),
  ),
  // What a party owes in all may be less than a later bill, and would be taken for what is left of that.
  question({ id: 'running balance' }, (rows, { unpaid: heading = '' }) => {
    const isAbove = (bill: readonly ListRow[]): boolean => {
      const [due] = sumsIn(bill, 'unpaid');
      if (!due || bill.every(isOfBill)) return false;
      const { total, is } = readBill(bill);
      return is !== 'wrong' && due.sum >= Math.max(total, 0) + 1;
    };
    const [above] = billsIn(rows).find(isAbove) ?? [];
    const refused = `“${heading}” has more in row ${above?.number} than that bill comes to. If it is all that somebody owed by then, choose no column for it`;
    return [clear(above ? rows.filter(({ cells }) => isFilled(cells.unpaid)) : [], () => ({ refused }))];
  }),
  question({ id: 'again' }, (rows, _mapping, list) => {
    const { same, others, lacking } = inBooks(list, rows);
    const leftOut =
      'it is in the books already. If it is another one, give it a number. If more of it is paid by now, enter that as a payment';
    const correct = 'the books have it. Correct it there. If it is new, import it in a list of its own';
    const answers = [
      { id: 'new', label: `new ${list}` },
      { id: 'corrected', label: `${list} of the books, corrected`, leftOut: correct },
    ];
    const text = `The books have ${counted(lacking, list.slice(0, -1))} of these days that the list lacks. Rows that the books lack, such as row ${others[0]?.number}, are`;
    return [
      { rows: same, text: '', answers: [{ id: 'leave', label: '', leftOut }] },
      { about: 'corrected', rows: lacking > 0 ? others : [], text, answers },
    ];
  }),
  ...['shelf', 'money'].map((id) =>
    question({ id }, (rows, { namesake }, list) => {
      const text = id === 'shelf' ? "Today's stock" : "Today's cash and balances";
      const answers = [
        { id: 'change', label: 'change with these bills' },
        { id: 'stay', label: 'have them already, and stay', cells: () => ({ [id]: 'stay' }) },
      ];
      // The other lists of an export have them.
      const usual = namesake ? 'stay' : undefined;
      return [{ rows: newBills(list, rows).flat(), text, answers, usual }];
    }),
  ),
  // A bill is paid in one way.
  question({ id: 'by bank' }, (rows) => {
    const refused = 'it was paid in two ways, and a bill has one. Enter one of them under Payment-In or Payment-Out';
    const cells = ({ cells: { paid, byBank, money } }: ListRow): Cells => {
      const [inCash, inBank] = [figureIn(paid) ?? 0, figureIn(byBank) ?? 0];
      const isMixed = inCash > 0 && money !== 'stay';
      return { paid: `${inCash + inBank}`, paymentMethod: 'bank', ...(isMixed && { refused }) };
    };
    const byBank = rows.filter((row) => figureIn(row.cells.byBank));
    return [clear(byBank, cells)];
  }),
  // What the bills say of their kind and payment, together.
  question({ id: 'payment' }, (rows, _mapping, list) => {
    const textOf = (bill: readonly ListRow[]): string => {
      const { item, party, paid = '', unpaid = '' } = billOf(bill);
      // The heading of a group has no item, and is left out anyhow.
      return item ? saidIn(bill, list) || (party && !isFilled(paid + unpaid) ? NOTHING : '') : '';
    };
    const texts = wordsIn(newBills(list, rows), textOf, Infinity);
    // A column with more than a dozen says something else, and its bills are refused.
    const asked = texts.filter(([about]) => texts.length <= 12 || about === NOTHING || isKnownMethod(about));
    return asked.map(([about, bills]) => ({
      about,
      rows: bills.flat(),
      text: `Bills with ${about === NOTHING ? 'no word on their payment' : `“${about}”`} are`,
      answers: waysToPay(about, list, bills.flat()),
    }));
  }),
];

const itemIn = (row: ListRow): ItemRow | undefined =>
  clearRecordOf({ ...row, cells: { ...row.cells, name: row.cells.item } }, BILL_ITEM_FINDER);

/** How many of the unit that its item is counted in one of a row's unit holds, or one of another. */
const sizeOf = (row: ListRow, unit = textIn(row, 'unit')): number | undefined => sizeIn(unit, itemIn(row), '');

/**
 * The unit of a row and that of its item in the books, where these are two, and whether the price is rather for one of the row's
 * or of the item's own, if the books tell.
 */
function unitsOf(row: ListRow): string[] {
  const [item, unit] = [itemIn(row), textIn(row, 'unit')];
  const [own, size = 1] = [ownUnitOf(item), sizeIn(unit, item, '')];
  if (!item || !own || size === 1) return [];
  const fitting = sizeThatFits(item, figureIn(row.cells.price) ?? 0, [size, 1]);
  const answer = fitting === undefined ? [] : [fitting === 1 ? 'own' : 'one'];
  return [unitCalled(unit)?.short ?? unit, own.short, ...answer];
}

/** What one of a row's unit costs, where its price is for one of another, or of the item's own. */
function priceOfOne(row: ListRow, unit: string): Cells {
  const [size, ofPrice] = [sizeOf(row), sizeOf(row, unit)];
  if (size === ofPrice || !size) return {};
  if (!ofPrice) return { refused: unknownSize(unit, textIn(row, 'item')) };
  return { price: `${withoutDust(((figureIn(row.cells.price) ?? NaN) * size) / ofPrice)}` };
}

/** What bills can be that say so. What came by bank is in one of the shop's accounts. */
const waysToPay = (about: string, list: string, [bill]: readonly ListRow[]): Answer[] => {
  const accounts = bill?.cells.money === 'stay' ? [] : BANK_ACCOUNTS;
  const ways = methodsFor('doc')
    .filter(({ method }) => !isKnownMethod(about) || method === about.toLowerCase())
    .flatMap(({ method, label }) => {
      const wayInto = (id: string, name: string, account = ''): Answer => ({
        id,
        label: isOnCredit(method) ? 'not paid yet' : `paid: ${name}`,
        cells: () => ({ ...NOTHING_SAID, paymentMethod: method, account }),
      });
      return goesThroughBank(method) && accounts.length > 0
        ? accounts.map(({ id, name }) => wayInto(`account ${id}`, name, `${id}`))
        : wayInto(method, label);
    });
  const leftOut = `it has “${about}”. If goods came back, enter them under ${list === 'sales' ? 'Sale' : 'Purchase'} Return`;
  // A return may have the number of its sale.
  const none = { id: 'none', label: `no ${list}: leave them out`, leftOut, cells: () => ({ ref: '' }) };
  return about === NOTHING || isKnownMethod(about) ? ways : [...ways, none];
};

/**
 * Whether a row without a number may be of the bill above: it names no other day or party. Cash sales of one day have nothing
 * in common, and who buys an item once more has another bill.
 */
function mayGoOn(above: readonly ListRow[], row: ListRow): boolean {
  const said = (one: ListRow, key: string): string => normLower(textIn(one, key));
  const [first] = above;
  if (!first || said(row, 'ref') || !said(row, 'item')) return false;
  const names = ['date', 'party'].filter((key) => said(row, key));
  if (names.length === 0) return true;
  const isSame = !!billOf([first]).party && names.every((key) => said(row, key) === said(first, key));
  return isSame && !above.some((one) => said(one, 'item') === said(row, 'item'));
}

/** Whether a row has somebody's name where others have an item. */
const isBuyer = ({ cells: { item = '', qty, price } }: ListRow): boolean =>
  ![qty, price].some(isFilled) && getItemsByName(item).length === 0 && getPartiesByName(item).length > 0;

/** Whether a row says whose bill the items below it are. */
const isHead = (row: ListRow): boolean =>
  isOfBill(row) && !row.cells[WITH_ROW_ABOVE] && (hasAmounts(row) || !!textIn(row, 'ref'));

/** The days that a date in figures can mean: in 12/05/2026, either figure may be the day. */
function daysOf(row: ListRow): readonly (string | undefined)[] {
  const typed = textIn(row, 'date');
  const written = isStoredDay(typed) ? (dateIn(typed) ?? '') : typed;
  const swapped = written.replace(/^(\d{1,2})([-/.])(\d{1,2})(?=\2)/, '$3$2$1');
  return swapped === written ? [] : [written, swapped].map(dateIn);
}

/**
 * A spreadsheet program that reads dates the other way makes another day of them when it opens a list, and leaves
 * 15/10/2026 a text. So cells with days are looked at apart from texts.
 */
function datesIn(rows: readonly ListRow[], areDays: boolean, { namesake }: Mapping): Doubt {
  const dated = rows.filter((row) => isStoredDay(textIn(row, 'date')) === areDays && daysOf(row).some(Boolean));
  const first = dated.find((row) => daysOf(row).every(Boolean));
  const answers = [0, 1].map((place) => ({
    id: place === 0 ? 'written' : 'other',
    label: inWords((first && daysOf(first)[place]) ?? ''),
    cells: (row: ListRow) => ({ date: daysOf(row)[place] ?? daysOf(row)[1 - place] ?? '' }),
  }));
  // A date such as 15/10/2026 shows how the others are written.
  const [isFirst, isOther] = [0, 1].map((place) => dated.some((row) => !daysOf(row)[1 - place]));
  // An export of the program, which alone has this column, writes the day first.
  const known = namesake && !areDays ? 0 : !first || isFirst !== isOther ? Number(!isFirst && isOther) : undefined;
  return {
    about: areDays ? 'days' : 'texts',
    rows: dated,
    text: areDays ? `The date in row ${first?.number} is` : `“${first?.cells.date}” is`,
    answers: known === undefined ? answers : answers.slice(known, known + 1),
  };
}
