// What a list of old sales or purchases can mean in two ways.
import { BANK_ACCOUNTS, ITEMS, formatRs, normLower } from '#data/books';
import { goesThroughBank, isOnCredit } from '#shared/rules/paymentMethods';
import { NAMES_AS_STORED, WHOLE_NAMES, otherNames } from './aboutNames';
import { TOTALS, UNITS_OF_FIGURES } from './aboutRows';
import { dateIn, figureIn, isDayNumber, isFilled } from './cells';
import {
  METHODS,
  WITH_ROW_ABOVE,
  billOf,
  billsIn,
  costIn,
  inWords,
  isKnownMethod,
  knownBills,
  storedBills,
} from './documents';
import { OF_GROUP, type Cells, type ListRow } from './domain';
import { ITEM_FINDER } from './products';
import { NOTHING, clear, textIn, wordsIn, type Answer, type Doubt, type Question } from './question';
import type { Mapping } from './table';

export const ABOUT_BILLS: readonly Question[] = [
  TOTALS,
  {
    // Reports of other programs have returns and estimates between the sales.
    id: 'kind',
    doubts(rows, _mapping, list) {
      const kinds = wordsIn(rows, (row) => textIn([row], 'kind'));
      // Many lists name the returns alone.
      if (kinds.length === 1 && rows.filter(namesBill).every((row) => textIn([row], 'kind'))) return [];
      return kinds.map(([about, ofKind]) => ({
        about,
        rows: ofKind,
        text: `Rows called “${about}” are`,
        answers: [
          { id: 'bills', label: list },
          // A return may have the number of a sale.
          { id: 'others', label: 'something else', leftOut: `it is called “${about}”`, cells: () => ({ ref: '' }) },
        ],
        usual: list.startsWith(about.toLowerCase()) ? 'bills' : undefined,
      }));
    },
  },
  ...WHOLE_NAMES,
  NAMES_AS_STORED,
  otherNames(ITEM_FINDER, () => ITEMS, 'item'),
  {
    // Sorting by item tears bills apart whose first row alone names them. Then the rows of each item stand together, and one
    // that names no bill stands first of all, or below its like. As they were written, bills hardly have an item twice.
    id: 'sorted',
    doubts(rows) {
      const items = rows.map((row) => normLower(textIn([row], 'item')));
      const isFirstOfItem = (item = '', at: number): boolean => item !== items[at - 1];
      const astray = rows.filter((row, at) => !namesBill(row) && (at === 0 || !isFirstOfItem(items[at], at)));
      const kinds = new Set(items).size;
      const isSorted = astray.length > 0 && kinds > 1 && items.filter(isFirstOfItem).length === kinds;
      const leftOut =
        "the list was sorted by item, so nobody can tell this row's bill. Import it as it was before, or with the bill's number in each row";
      const answers = [
        { id: 'above', label: 'of the bill above them' },
        { id: 'sorted', label: 'of other bills', leftOut },
      ];
      const text = `The list is sorted by item. Rows that name no bill, such as “${textIn(astray, 'item')}” in row ${astray[0]?.number}, are`;
      return [{ rows: isSorted ? rows : [], text, answers }];
    },
  },
  ...UNITS_OF_FIGURES,
  {
    // Often a remark alone tells of a return. What most bills have in its column tells of none.
    id: 'remarks',
    doubts(rows) {
      const has = ({ others = {} }: ListRow, column: string): boolean =>
        isFilled(others[column]) && figureIn(others[column]) !== 0;
      const bills = billsIn(rows);
      const rare = Object.keys(rows[0]?.others ?? {}).filter(
        (column) =>
          column !== OF_GROUP &&
          bills.filter((bill) => bill.some((row) => has(row, column))).length <= bills.length / 2,
      );
      const remarksIn = (row: ListRow): string[] =>
        rare.flatMap((column) => (has(row, column) ? `“${row.others?.[column]?.trim()}” for “${column}”` : []));
      return [
        clear(
          rows.filter((row) => remarksIn(row).length > 0),
          (row) => ({ remark: remarksIn(row).join(', ') }),
        ),
      ];
    },
  },
  {
    // What comes free is in stock as well, and makes each one cheaper.
    id: 'free',
    doubts(rows) {
      const withFree = rows.filter(({ cells }) => isFilled(cells.free) && figureIn(cells.free) !== 0);
      const together = (row: ListRow): Cells => {
        const { qty, free, price } = row.cells;
        const all = (figureIn(qty) ?? NaN) + (figureIn(free) ?? NaN);
        if (isNaN(all)) return { qty: `${qty} + ${free}` };
        return { qty: `${all}`, ...(figureIn(price) && { price: `${costIn(row) / all}` }) };
      };
      return [clear(withFree, together)];
    },
  },
  {
    id: 'no date',
    doubts(rows) {
      // A day book has each date once.
      const days = new Map<number, string>();
      let day = '';
      for (const row of rows) days.set(row.number, (day = textIn([row], 'date') || day));
      const undated = billsIn(rows).flatMap((bill) => {
        const { date, item } = billOf(bill);
        // Without an item, it is the sum below a list.
        return date || !item ? [] : bill.slice(0, 1);
      });
      return [clear(undated, ({ number }) => ({ date: days.get(number) }))];
    },
  },
  {
    id: 'dates',
    doubts: (rows, mapping) => [false, true].map((areDays) => datesIn(rows, areDays, mapping)),
  },
  {
    // Two bills can't have one number, which the second gets with a 2 behind it.
    id: 'taken',
    doubts(rows, _mapping, list) {
      const given = new Set<string>();
      const tried = new Map<string, number>();
      const numbers = new Map<number, string>();
      const taken = billsIn(rows).filter((bill) => {
        const { ref = '', date = '' } = billOf(bill);
        const isFree = (number: string): boolean =>
          !given.has(number) && storedBills(list, number).every((stored) => stored.date === dateIn(date));
        let number = ref;
        // A column that is no number of bills has the same text thousands of times.
        let next = tried.get(ref) ?? 2;
        for (; number && !isFree(number); next++) number = `${ref}-${next}`;
        tried.set(ref, next);
        given.add(number);
        for (const one of bill) numbers.set(one.number, number);
        return number !== ref;
      });
      return [clear(taken.flat(), ({ number }) => ({ ref: numbers.get(number) }))];
    },
  },
  {
    id: 'one bill',
    doubts(rows) {
      const days = new Map<number, string>();
      let bill: ListRow[] = [];
      const unclear = rows.filter((row) => {
        const isUnclear = mayGoOn(bill, row);
        if (isUnclear || !namesBill(row)) bill.push(row);
        else bill = [row];
        days.set(row.number, textIn(bill, 'date'));
        return isUnclear;
      });
      const text = `Rows that could go on with the bill above them, such as “${textIn(unclear, 'item')}” in row ${unclear[0]?.number}, are`;
      const answers = [
        { id: 'one', label: 'of that bill', cells: () => ({ [WITH_ROW_ABOVE]: 'yes' }) },
        { id: 'each', label: 'bills of their own', cells: ({ number }: ListRow) => ({ date: days.get(number) }) },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  ...(['discount', 'tax'] as const).map((key): Question => ({
    id: key,
    doubts(rows, { [key]: heading = '' }) {
      // An export writes "Rs 50", and many a list "10%".
      const plain = rows.filter(({ cells: { [key]: text = '' } }) => figureIn(text) && !/\p{Letter}/u.test(text));
      const inPercent = ({ cells }: ListRow): Cells => ({ [key]: `${cells[key]}%` });
      if (/%|percent/i.test(heading)) return [clear(plain, inPercent)];
      const said = textIn(plain, key);
      const answers = [
        { id: 'rupees', label: `Rs ${said}` },
        { id: 'percent', label: `${said} %`, cells: inPercent },
      ];
      const isPercentage = plain.every(({ cells }) => (figureIn(cells[key]) ?? 0) <= 100);
      const text = `${said} for “${heading}” in row ${plain[0]?.number} means`;
      return isPercentage ? [{ rows: plain, text, answers }] : [];
    },
  })),
  ...(['discount', 'tax', 'paid', 'unpaid', 'total'] as const).map((key): Question => ({
    id: `${key} of`,
    doubts(rows, { [key]: heading = '' }) {
      const repeated = billsIn(rows).filter((bill) => {
        const figures = new Set(bill.map(({ cells }) => figureIn(cells[key]) ?? 0));
        // Two items may cost the same.
        const isOfRows = key === 'total' && bill.every((row) => figures.has(costIn(row)));
        return bill.length > 1 && figures.size === 1 && !figures.has(0) && !isOfRows;
      });
      const [first = []] = repeated;
      const firstRows = new Set(repeated.map(([row]) => row?.number));
      const text = `${textIn(first, key)} for “${heading}” in row ${first[0]?.number}, and in all others of its bill, is for`;
      const answers = [
        { id: 'rows', label: 'each row' },
        {
          id: 'bill',
          label: 'the whole bill',
          cells: ({ number }: ListRow) => (firstRows.has(number) ? {} : { [key]: '' }),
        },
      ];
      return [{ rows: repeated.flat(), text, answers }];
    },
  })),
  ...(['discount', 'tax'] as const).map((key): Question => ({
    id: `% ${key} of`,
    doubts(rows, { [key]: heading = '' }) {
      const once = billsIn(rows).flatMap((bill) => {
        const [row, ...others] = bill.filter(({ cells }) => isFilled(cells[key]));
        return bill.length > 1 && others.length === 0 && row?.cells[key]?.includes('%') ? [{ bill, row }] : [];
      });
      const written = new Map(once.flatMap(({ bill, row }) => bill.map(({ number }) => [number, row.cells[key]])));
      const { number, cells = {} } = once[0]?.row ?? {};
      const text = `${cells[key]} for “${heading}” in row ${number}, and in no other of its bill, is for`;
      const answers = [
        { id: 'item', label: `“${cells.item}”` },
        { id: 'bill', label: 'the whole bill', cells: (row: ListRow) => ({ [key]: written.get(row.number) }) },
      ];
      return [{ rows: once.flatMap(({ bill }) => bill), text, answers }];
    },
  })),
  {
    id: 'amounts',
    doubts(rows) {
      const unclear = rows.filter((row) => !textIn([row], 'price') && textIn([row], 'discount') && amountOf(row));
      const text = `${amountOf(unclear[0])} for “${textIn(unclear, 'item')}” is its amount`;
      const answers = [
        { id: 'before', label: `before the discount of ${textIn(unclear, 'discount')}` },
        { id: 'after', label: 'after it', cells: () => ({ discount: '' }) },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  {
    id: 'again',
    doubts(rows, _mapping, list) {
      const { stored, corrected } = knownBills(list, rows);
      const leftOut = 'it is in the books already. If it is another one, give it a number';
      const [text = ''] = corrected.map(
        ({ txn, bill: [row] }) =>
          `The books have ${txn.ref} of ${inWords(txn.date)} over ${formatRs(txn.total)}, and the list doesn't. Row ${row?.number} is`,
      );
      const answers = [
        { id: 'corrected', label: 'the same bill, corrected', leftOut: 'the books have it. Correct it there' },
        { id: 'another', label: 'another bill' },
      ];
      return [
        { rows: stored, text: '', answers: [{ id: 'leave', label: '', leftOut }] },
        { about: 'corrected', rows: corrected.flatMap(({ bill }) => bill), text, answers },
      ];
    },
  },
  ...(['shelf', 'money'] as const).map((id): Question => ({
    id,
    doubts: (rows, _mapping, list) => [
      {
        rows: rows.filter(isNewIn(list)),
        text: id === 'shelf' ? "Today's stock" : "Today's cash and balances",
        answers: [
          { id: 'change', label: 'change with these bills' },
          { id: 'stay', label: 'have them already, and stay', cells: () => ({ [id]: 'stay' }) },
        ],
      },
    ],
  })),
  {
    id: 'payment',
    doubts: (rows, _mapping, list) =>
      wordsIn(
        // One row of a bill says it for all.
        billsIn(rows.filter(isNewIn(list))).flatMap((bill) => (bill[0] ? { ...bill[0], cells: billOf(bill) } : [])),
        ({ cells: { paymentMethod = '', status = '', party = '', paid = '', unpaid = '' } }) =>
          [...new Set([paymentMethod.trim(), status.trim()])].join(' ').trim() ||
          (!isFilled(party) || isFilled(paid + unpaid) ? '' : NOTHING),
      ).map(([about, unclear]) => ({
        about,
        rows: unclear,
        text: about === NOTHING ? 'Without a word on its payment, a bill was' : `“${about}” means that a bill was`,
        answers: waysToPay(about, unclear),
      })),
  },
];

const amountOf = (row?: ListRow): string => (row ? textIn([row], 'amount') || textIn([row], 'total') : '');

const namesBill = (row: ListRow): boolean => ['date', 'party', 'ref'].some((key) => textIn([row], key));

/** What a word can mean that bills have for their payment. What came by bank is in one of the shop's accounts. */
const waysToPay = (about: string, [bill]: readonly ListRow[]): Answer[] => {
  const ways = METHODS.filter(({ method }) => !isKnownMethod(about) || method === about.toLowerCase()).flatMap(
    ({ method, label }) => {
      const accounts = goesThroughBank(method) && bill?.cells.money !== 'stay' ? BANK_ACCOUNTS : [];
      const into = accounts.map(({ id, name }) => ({ id: `account ${id}`, name, account: `${id}` }));
      return (into.length > 0 ? into : [{ id: method, name: label, account: '' }]).map(({ id, name, account }) => ({
        id,
        label: isOnCredit(method) ? 'not paid yet' : `paid: ${name}`,
        cells: () => ({ paymentMethod: method, account }),
      }));
    },
  );
  const none = { id: 'none', label: 'cancelled or returned', leftOut: `it is called “${about}”` };
  return about === NOTHING || isKnownMethod(about) ? ways : [...ways, none];
};

/** Whether a row without a number may be of the bill above, or of another one of that day. No bill has an item twice. */
function mayGoOn(bill: readonly ListRow[], row: ListRow): boolean {
  const isSame = (key: string, one = bill[0]): boolean =>
    !!one && normLower(textIn([row], key)) === normLower(textIn([one], key));
  const [ref, date, party, method] = ['ref', 'date', 'party', 'paymentMethod'].map((key) => textIn([row], key));
  if (!ref && !date && !party) return !!method && !!textIn(bill, 'paymentMethod') && !isSame('paymentMethod');
  if (ref || bill.some((one) => isSame('item', one))) return false;
  return isSame('date') && !!textIn(bill, 'party') && (!party || isSame('party'));
}

const isNewIn =
  (list: string) =>
  ({ cells }: ListRow): boolean =>
    storedBills(list, cells.ref).length === 0;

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
function datesIn(rows: readonly ListRow[], areDays: boolean, { moved }: Mapping): Doubt {
  const isDay = (row: ListRow): boolean => isDayNumber(textIn([row], 'date'));
  const inFigures = rows.filter((row) => daysOf(row).some(Boolean));
  const dated = inFigures.filter((row) => isDay(row) === areDays);
  const first = dated.find((row) => daysOf(row).every(Boolean));
  const answers = [0, 1].map((place) => ({
    id: place === 0 ? 'written' : 'other',
    label: inWords((first && daysOf(first)[place]) ?? ''),
    cells: (row: ListRow) => ({ date: daysOf(row)[place] ?? daysOf(row)[1 - place] ?? '' }),
  }));
  // A date such as 15/10/2026 shows how the others are written.
  const [isFirst, isOther] = [0, 1].map((place) => dated.some((row) => !daysOf(row)[1 - place]));
  // An export of the program, which alone has this column, writes the day first.
  const known = moved && !areDays ? 0 : !first || isFirst !== isOther ? Number(!isFirst && isOther) : undefined;
  return {
    about: areDays ? 'days' : 'texts',
    rows: dated,
    text: areDays ? `The date in row ${first?.number} is` : `“${first?.cells.date}” is`,
    answers: known === undefined ? answers : answers.slice(known, known + 1),
  };
}
