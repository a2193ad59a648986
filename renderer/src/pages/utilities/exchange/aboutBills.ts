// What a list of old sales or purchases can mean in two ways.
import { BANK_ACCOUNTS, ITEMS, PARTIES, normLower } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { counted } from '#shared/rules/counted';
import { piecesIn } from '#shared/rules/unitNames';
import { goesThroughBank, isOnCredit, methodsFor } from '#shared/rules/paymentMethods';
import { NAMES_AS_STORED, WHOLE_NAMES, otherNames } from './aboutNames';
import { TOTALS, UNITS_OF_FIGURES } from './aboutRows';
import { dateIn, figureIn, isDayNumber, isFilled } from './cells';
import {
  NOTHING_SAID,
  WITH_ROW_ABOVE,
  billOf,
  billsIn,
  costIn,
  inBooks,
  inWords,
  isKnownMethod,
  newBills,
  restIn,
  saidIn,
  storedBills,
  sumOf,
  worthOf,
} from './documents';
import { OF_GROUP, type Cells, type ListRow } from './domain';
import { PARTY_FINDER } from './parties';
import { ITEM_FINDER, itemOf } from './products';
import { NOTHING, clear, textIn, wordsIn, type Answer, type Doubt, type Question } from './question';
import { isOfPieces, isSameStock, unitNamedBy, type Mapping } from './table';
import { sizeIn } from './units';

/** Whom or what an amount of a bill is for that stands in one of its rows, or in each. */
const amountOf = (key: 'discount' | 'tax' | 'total' | 'paid' | 'unpaid'): Question => ({
  id: `${key} of`,
  doubts(rows, { [key]: heading = '' }) {
    const ofBills = new Map<number, string>();
    const isSaid = ({ cells }: ListRow): boolean => isFilled(cells[key]) && figureIn(cells[key]) !== 0;
    const bills = billsIn(rows);
    // Many a ledger has beside each bill what its customer owes by then.
    const owing = bills.find(
      (bill) =>
        key === 'unpaid' &&
        bill.some(({ cells }) => isFilled(cells.unpaid) && (figureIn(cells.unpaid) ?? Infinity) > worthOf(bill)),
    );
    const unclear = bills.filter((bill) => {
      const [row, another] = bill.filter(isSaid);
      const said = row?.cells[key] ?? '';
      const isPercentage = said.includes('%');
      // A percentage of the whole bill is one of each row.
      for (const one of bill) ofBills.set(one.number, isPercentage || one === row ? said : '');
      const isRepeated = bill.every(({ cells }) => figureIn(cells[key]) === figureIn(said));
      // Two items may cost the same.
      const isOwn = key === 'total' && bill.every((one) => textIn([one], 'price') && costIn(one) === figureIn(said));
      return owing ?? (row && bill.length > 1 && (isPercentage ? !another : isRepeated && !isOwn));
    });
    const first = (owing ?? unclear[0] ?? []).filter(isSaid);
    const answers = [
      { id: 'rows', label: 'its row alone' },
      { id: 'bill', label: 'the whole bill', cells: ({ number }: ListRow) => ({ [key]: ofBills.get(number) }) },
      { id: 'party', label: `all bills of “${textIn(first, 'party')}” until then`, cells: () => ({ [key]: '' }) },
    ].slice(0, owing ? 3 : 2);
    const text = `${textIn(first, key)} for “${heading}” in row ${first[0]?.number} is for`;
    return [{ rows: unclear.flat(), text, answers }];
  },
});

export const ABOUT_BILLS: readonly Question[] = [
  TOTALS,
  ...WHOLE_NAMES,
  NAMES_AS_STORED,
  otherNames(ITEM_FINDER, () => ITEMS, 'item'),
  otherNames(PARTY_FINDER, () => PARTIES, 'party'),
  ...UNITS_OF_FIGURES,
  {
    // Beside 480 glasses, "48" says how many of them a carton holds. Medicines are bought by their 10's.
    id: 'packs',
    doubts(rows, { qty, unit, namesake }) {
      const isPacked = (row: ListRow): boolean => (piecesIn(textIn([row], 'unit')) ?? 1) > 1 && sizeOf(row) !== 1;
      const packed = namesake ? [] : rows.filter(isPacked);
      const [count, pack] = [textIn(packed, 'qty'), textIn(packed, 'unit')];
      const answers = [
        { id: 'packs', label: `${count} packs of ${pack}` },
        { id: 'single', label: `${count} single ones`, cells: () => ({ unit: '' }) },
      ];
      const text = `${count} for “${qty}” and ${pack} for “${unit}” of “${textIn(packed, 'item')}” are`;
      return [{ rows: packed, text, answers }];
    },
  },
  {
    // Wholesalers have cartons in one column, and what is beside them, or in them, in another.
    id: 'packs beside',
    after: 'packs',
    doubts(rows, { qty = '' }) {
      // "Ctn" beside "Qty" may count what is in the quantity already.
      const isOther = (column: string): boolean =>
        isSameStock(qty, column) || isSameStock(column, qty) || isSameStock('Pcs', column);
      const other = Object.keys(rows[0]?.others ?? {}).find(isOther) ?? '';
      const countIn = ({ others }: ListRow): string => others?.[other] ?? '';
      const both = rows.filter((row) => figureIn(countIn(row)));
      const together = (row: ListRow): Cells => {
        const counts = [
          { qty: countIn(row), unit: unitNamedBy(other) ?? '' },
          { qty: textIn([row], 'qty'), unit: textIn([row], 'unit') },
        ].filter((one) => figureIn(one.qty));
        const sizes = counts.map((one) => sizeOf(row, one.unit) ?? 0);
        const all = counts.reduce((sum, one, at) => sum + (figureIn(one.qty) ?? NaN) * (sizes[at] ?? 0), 0);
        // Without a size, the row is refused.
        return counts[sizes.indexOf(0)] ?? { unit: '', qty: `${withoutDust(all)}` };
      };
      const price = textIn(both, 'priceUnit') ? '' : textIn(both, 'price');
      const units = price ? [unitNamedBy(other) ?? '', textIn(both, 'unit')] : [undefined];
      const answers = [
        ...units.map((priceUnit) => ({
          id: `both ${priceUnit ?? ''}`.trim(),
          label: `both together${priceUnit === undefined ? '' : `, at ${price} for ${oneOf(priceUnit)}`}`,
          cells: (row: ListRow) => ({ ...together(row), priceUnit: priceUnit ?? row.cells.priceUnit }),
        })),
        { id: 'one', label: `only what “${qty}” says` },
      ];
      const text = `Row ${both[0]?.number} has ${both[0] && countIn(both[0])} for “${other}” and ${textIn(both, 'qty') || 0} for “${qty}”. The quantity is`;
      // Where one bill has both, the price of all others is for the same unit.
      const filled = rows.filter((row) => figureIn(countIn(row)) || figureIn(row.cells.qty));
      return [{ rows: both.length > 0 ? filled : [], text, answers }];
    },
  },
  {
    // What is sold by the carton may have the price of a piece, and the other way round.
    id: 'price of',
    after: 'packs',
    doubts(rows, { price: heading = '', namesake }) {
      const priced = rows.filter((row) => figureIn(row.cells.price));
      const forOne = (row: ListRow, unit = ''): Cells => {
        const [price = NaN, own, other] = [figureIn(row.cells.price), sizeOf(row), sizeOf(row, unit)];
        // Without a size, the row is refused.
        return other && own ? { price: `${(price * own) / other}` } : { unit: other ? row.cells.unit : unit };
      };
      const isSaid = ({ cells }: ListRow): boolean => !!cells.priceUnit;
      const isClear = (row: ListRow): boolean =>
        isSaid(row) || (sizeOf(row) ?? 1) <= 1 || costIn(row) === figureIn(row.cells.total);
      const unclear = namesake ? [] : priced.filter((row) => !isClear(row));
      return [
        clear(priced.filter(isSaid), (row) => forOne(row, row.cells.priceUnit)),
        ...wordsIn(unclear, (row) => textIn([row], 'unit'), Infinity).map(([unit, ofUnit]) => ({
          about: unit,
          rows: ofUnit,
          text: `${textIn(ofUnit, 'price')} for “${heading}” of “${textIn(ofUnit, 'item')}” buys`,
          answers: [
            { id: 'pack', label: oneOf(unit) },
            { id: 'single', label: oneOf(''), cells: (row: ListRow) => forOne(row) },
          ],
          usual: isOfPieces(heading) ? 'single' : 'pack',
        })),
      ];
    },
  },
  {
    // One row is one bill, and so are the rows with one number.
    id: 'one bill',
    doubts(rows) {
      let above: ListRow[] = [];
      const unclear = rows.filter((row) => {
        const isUnclear = mayGoOn(above, row);
        if (isUnclear) above.push(row);
        else above = textIn([row], 'item') ? [row] : [];
        return isUnclear;
      });
      // Below a customer's bill, a row with a date and no name may be what somebody else bought for cash.
      return [false, true].map((isNameless) => {
        const alike = unclear.filter((row) => isNameless === (!!textIn([row], 'date') && !textIn([row], 'party')));
        const numbers = new Set(alike.map(({ number }) => number));
        const cells = (row: ListRow): Cells => (numbers.has(row.number) ? { [WITH_ROW_ABOVE]: 'yes' } : {});
        const which = isNameless ? 'Rows with a date and no name' : 'Rows';
        const text = `${which} that could go on with the bill above them, such as “${textIn(alike, 'item')}” in row ${alike[0]?.number}, are`;
        const answers = [
          { id: 'one', label: 'of that bill', cells },
          { id: 'each', label: 'bills of their own' },
          { id: 'sorted', label: 'of others: the list was sorted', leftOut: TORN },
        ];
        return { about: isNameless ? 'no name' : undefined, rows: alike.length > 0 ? rows : [], text, answers };
      });
    },
  },
  {
    // A day book has each date once.
    id: 'no date',
    doubts(rows) {
      const days = saidAbove(rows, (row) => textIn([row], 'date'));
      const undated = billsIn(rows).flatMap((bill) => (billOf(bill).date ? [] : bill.slice(0, 1)));
      return [clear(undated, ({ number }) => ({ date: days.get(number) }))];
    },
  },
  {
    // Many a list names each customer once, in the first bill or above it.
    id: 'party above',
    doubts(rows, _mapping, list) {
      const headingIn = ({ others: { [OF_GROUP]: heading = '' } = {} }: ListRow): string =>
        dateIn(heading) ? '' : heading;
      const names = saidAbove(rows, (row) => textIn([row], 'party') || (textIn([row], 'qty') ? '' : headingIn(row)));
      const unnamed = billsIn(rows).filter((bill) => {
        const [said, name = ''] = [saidIn(bill, list), names.get(bill[0]?.number ?? 0)];
        const isClear = bill.some((row) => textIn([row], 'party')) || (isKnownMethod(said) && said !== 'credit');
        return !isClear && billOf(bill).item && billOf([{ number: 0, cells: { party: name } }]).party;
      });
      const [{ number = 0 } = {}] = unnamed.flat();
      const party = list === 'sales' ? 'customer' : 'supplier';
      const answers = [
        { id: 'above', label: `of the ${party} above`, cells: (row: ListRow) => ({ party: names.get(row.number) }) },
        { id: 'none', label: `of no ${party} in the books` },
      ];
      const text = `Bills without a ${party}, such as in row ${number} below “${names.get(number)}”, are`;
      return [{ rows: unnamed.flat(), text, answers }];
    },
  },
  {
    id: 'dates',
    doubts: (rows, mapping) => [false, true].map((areDays) => datesIn(rows, areDays, mapping)),
  },
  {
    // Two bills can't have one number. So a bill gets its day behind one that another day's has.
    id: 'taken',
    doubts(rows, _mapping, list) {
      const days = new Map<string, string>();
      const numbers = new Map<number, string>();
      for (const bill of billsIn(rows)) {
        const { ref = '', date = '' } = billOf(bill);
        const day = dateIn(date) ?? '';
        const first = storedBills(list, ref)[0]?.date ?? days.get(ref) ?? day;
        days.set(ref, first);
        if (ref && day !== first) for (const { number } of bill) numbers.set(number, `${ref} (${day})`);
      }
      const taken = rows.filter(({ number }) => numbers.has(number));
      return [clear(taken, ({ number }) => ({ ref: numbers.get(number) }))];
    },
  },
  ...(['discount', 'tax'] as const).map((key): Question => ({
    id: key,
    doubts(rows, { [key]: heading = '' }) {
      // An export writes "Rs 50", and many a list "10%".
      const plain = rows.filter(({ cells: { [key]: text = '' } }) => figureIn(text) && !/\p{Letter}/u.test(text));
      const inPercent = ({ cells }: ListRow): Cells => ({ [key]: `${cells[key]}%` });
      const forEach = ({ cells }: ListRow): Cells => ({
        [key]: `${(figureIn(cells[key]) ?? NaN) * (figureIn(cells.qty) ?? NaN)}`,
      });
      // Below “GST 18%”, many a list has amounts.
      if (/^\D*(%|percent)/i.test(heading)) return [clear(plain, inPercent)];
      const said = textIn(plain, key);
      const answers = [
        { id: 'rupees', label: `Rs ${said}` },
        { id: 'percent', label: `${said} %`, cells: inPercent },
        { id: 'each', label: `Rs ${said} for each one`, cells: forEach },
      ];
      const isPercentage = plain.every(({ cells }) => (figureIn(cells[key]) ?? 0) <= 100);
      const text = `${said} for “${heading}” in row ${plain[0]?.number} means`;
      return isPercentage ? [{ rows: plain, text, answers }] : [];
    },
  })),
  ...(['discount', 'tax', 'total'] as const).map(amountOf),
  {
    // Freight has a column of its own in many a list, and is part of the total.
    id: 'charge',
    doubts(rows) {
      const amountIn = (column: string, row?: ListRow): number => figureIn(row?.others?.[column]) ?? 0;
      const columns = new Map<string, ListRow[]>();
      for (const bill of billsIn(rows)) {
        const rest = restIn(bill);
        for (const column of rest > 0 ? Object.keys(bill[0]?.others ?? {}) : []) {
          const filled = bill.filter((row) => amountIn(column, row));
          // Each row may have its own, or that of the whole bill.
          const parts = [filled, filled.slice(0, 1)].find(
            (some) => sumOf(some, (row) => amountIn(column, row)) === rest,
          );
          if (parts) columns.set(column, [...(columns.get(column) ?? []), ...parts]);
        }
      }
      return [...columns].map(([column, charged]) => {
        const moved = (row: ListRow, key: string, sign: 1 | -1): Cells => ({
          [key]: `${withoutDust((figureIn(row.cells[key]) ?? 0) + sign * amountIn(column, row))}`,
        });
        const label = `a charge: the service “${column}” among your items`;
        const answers: Answer[] = [
          { id: 'charge', label, cells: (row) => ({ charge: column, charged: `${amountIn(column, row)}` }) },
          { id: 'tax', label: 'tax', cells: (row) => moved(row, 'tax', 1) },
          { id: 'other', label: 'of older bills: leave it out', cells: (row) => moved(row, 'total', -1) },
        ];
        const text = `The total in row ${charged[0]?.number} has the ${amountIn(column, charged[0])} of “${column}” in it, which is`;
        return { about: column, rows: charged, text, answers };
      });
    },
  },
  // What is owed can only be compared with a total that has no older bills in it.
  ...(['paid', 'unpaid'] as const).map(amountOf),
  {
    id: 'again',
    doubts(rows, _mapping, list) {
      const { same, others, lacking } = inBooks(list, rows);
      const leftOut = 'it is in the books already. If it is another one, give it a number';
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
    },
  },
  ...(['shelf', 'money'] as const).map((id): Question => ({
    id,
    doubts: (rows, { namesake }, list) => [
      {
        rows: newBills(list, rows),
        text: id === 'shelf' ? "Today's stock" : "Today's cash and balances",
        answers: [
          { id: 'change', label: 'change with these bills' },
          { id: 'stay', label: 'have them already, and stay', cells: () => ({ [id]: 'stay' }) },
        ],
        // The other lists of an export have them.
        usual: namesake ? 'stay' : undefined,
      },
    ],
  })),
  {
    // What the bills say of their kind and payment, together.
    id: 'payment',
    doubts(rows, _mapping, list) {
      const said = new Map<number, string>();
      for (const bill of billsIn(newBills(list, rows))) {
        const { item, party, paid = '', unpaid = '' } = billOf(bill);
        const text = saidIn(bill, list) || (party && !isFilled(paid + unpaid) ? NOTHING : '');
        // The heading of a group has no item, and is left out anyhow.
        for (const { number } of bill) said.set(number, item ? text : '');
      }
      const texts = wordsIn(rows, ({ number }) => said.get(number) ?? '', Infinity);
      // A column with more than a dozen says something else, and its bills are refused.
      const asked = texts.filter(([about]) => texts.length <= 12 || about === NOTHING || isKnownMethod(about));
      return asked.map(([about, unclear]) => ({
        about,
        rows: unclear,
        text: `Bills with ${about === NOTHING ? 'no word on their payment' : `“${about}”`} are`,
        answers: waysToPay(about, list, unclear),
      }));
    },
  },
];

const oneOf = (unit: string): string => (unit ? `one ${unit}` : 'a single one');

/** How many of the unit that its item is counted in one of a row's unit holds, or one of another. */
const sizeOf = (row: ListRow, unit = textIn([row], 'unit')): number | undefined =>
  sizeIn(unit, itemOf({ ...row, cells: { name: row.cells.item, itemCode: row.cells.itemCode } }), '');

/** What each row says of something, or else the last one above it that does. */
function saidAbove(rows: readonly ListRow[], textOf: (row: ListRow) => string): Map<number, string> {
  let said = '';
  return new Map(rows.map((row) => [row.number, (said = textOf(row) || said)]));
}

const TORN = "the list was sorted, so nobody can tell this row's bill. Write the bill's number in each row";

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
  const said = (one: ListRow, key: string): string => normLower(textIn([one], key));
  const [first] = above;
  if (!first || said(row, 'ref') || !said(row, 'item')) return false;
  const names = ['date', 'party'].filter((key) => said(row, key));
  if (names.length === 0) return true;
  const isSame = !!billOf([first]).party && names.every((key) => said(row, key) === said(first, key));
  return isSame && !above.some((one) => said(one, 'item') === said(row, 'item'));
}

/** The days that a date in figures can mean: in 12/05/2026, either figure may be the day. */
function daysOf(row: ListRow): readonly (string | undefined)[] {
  const typed = textIn([row], 'date');
  const written = isDayNumber(typed) ? (dateIn(typed) ?? '') : typed;
  const swapped = written.replace(/^(\d{1,2})([-/.])(\d{1,2})(?=\2)/, '$3$2$1');
  return swapped === written ? [] : [written, swapped].map(dateIn);
}

/**
 * A spreadsheet program that reads dates the other way makes another day of them when it opens a list, and leaves
 * 15/10/2026 a text. So cells with days are looked at apart from texts.
 */
function datesIn(rows: readonly ListRow[], areDays: boolean, { namesake }: Mapping): Doubt {
  const dated = rows.filter((row) => isDayNumber(textIn([row], 'date')) === areDays && daysOf(row).some(Boolean));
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
