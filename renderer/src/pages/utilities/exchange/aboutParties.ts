// What a list of parties can mean in two ways.
import { sum } from '#basics/sum';
import { PARTIES, formatNum, formatRs, normLower } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { WHOLE_NAMES, otherNames } from './aboutNames';
import { BARE_NAMES, TOTALS } from './aboutRows';
import { codeIn, figureIn, isFilled } from './cells';
import { A_TOTAL, OF_GROUP, type Cells, type ListRow } from './domain';
import {
  NAMESAKE,
  PARTY_FINDER,
  PARTY_MARKS,
  balanceIn,
  balanceOf,
  balancesIn,
  isOtherParty,
  isSameParty,
  marksIn,
  partyOf,
} from './parties';
import {
  apart,
  byName,
  clear,
  groupingsOf,
  inShort,
  question,
  saidAbove,
  textBeside,
  textIn,
  wordsIn,
  type Answer,
  type Question,
} from './question';
import { gatherBy } from './records';

/**
 * Rows are gathered by the word that may tell which way their amounts run, and one answer then
 * settles a whole group. Rows whose balance can be read as it stands get no word.
 */
const SIDES = question({ id: 'side' }, (rows, { name: heading = '' }) => {
  const amountIn = (row?: ListRow): number => figureIn(row?.cells.openingBalance) ?? 0;
  const sideOf = (row: ListRow): string => {
    if (!amountIn(row) || balanceIn(row.cells) !== undefined) return '';
    // A heading such as “Vendor Name” makes “supplier” the word for the whole list. Without such a
    // hint it is “party”, which below stands for knowing nothing.
    const [ofAll = 'party'] = /supplier|customer/i.exec(heading.replace(/vendor/i, 'supplier')) ?? [];
    // An export calls everybody a customer, also whom the shop owes.
    const isOwed = amountIn(row) > 0 && (partyOf(row)?.balance ?? 0) < 0;
    // What stands in the row's own side cell wins. What the books hold against it comes before the
    // type, so that a “customer” whom the shop owes isn't settled together with the others.
    return textIn(row, 'side') || (isOwed && 'is owed until now') || textIn(row, 'type') || ofAll.toLowerCase();
  };
  return wordsIn(rows, sideOf).map(([about, unclear]) => {
    const [amount, name] = [amountIn(unclear[0]), `“${textIn(unclear[0], 'name')}”`];
    // Below zero, a list has the opposite of what its other figures mean.
    const answer = (id: string, sign: 1 | -1): Answer => ({
      id,
      label: sign * amount > 0 ? `${name} owes the shop` : `the shop owes ${name}`,
      // The sign applies to the figure in the row at hand. With “owes”, 500 becomes 500 and -500
      // stays -500, so one answer can put rows of the same group on opposite sides.
      cells: (row) => balanceOf(sign * amountIn(row)),
    });
    // What holds for a customer doesn't for the suppliers of the same list. Each word is asked about then.
    const columns = about === 'party' ? groupingsOf(unclear).filter(([, words]) => words.length > 1) : [];
    const byColumn = columns.map(([column, words]): Answer => ({
      id: `by ${column}`,
      label: `that depends on ${column === OF_GROUP ? 'the heading above' : `“${column}”`}: ${inShort(words)}`,
      // The word goes into the type, where sideOf finds it when SIDES runs a second time. A row
      // without one gets “others”, since an empty type would lead back to “party” and the same
      // question.
      cells: (row) => ({ type: textBeside(row, column) || 'others' }),
    }));
    const text = `${formatNum(amount)} for ${name} (${about}) means that`;
    const answers = [answer('owes', 1), answer('owed', -1), ...byColumn];
    // The word can come from the list in any spelling of capitals, hence the lower case.
    const usual = about.toLowerCase() === 'customer' ? 'owes' : undefined;
    // Lists of customers and of suppliers may have the same headings. So the answer for one says nothing of the other.
    return { about: about === 'party' ? textIn(unclear[0], 'name') : about, rows: unclear, text, answers, usual };
  });
});

/**
 * “together” has to stay in front: where a party has no more than one balance, “same name” cuts
 * this list down to its first entry.
 */
const WAYS_TO_SUM = ['together', 'last', 'first'] as const;

/** What several rows of one party say of its balance. Some ledgers begin with the last entry. */
function balanceWith(way: (typeof WAYS_TO_SUM)[number], party: readonly ListRow[]): Cells {
  const balances = balancesIn(party);
  const together = withoutDust(sum(balances));
  // Balances of 500, 300 and 200 give 1000 together, 200 as the last and 500 as the first.
  const said = { together, last: balances.at(-1), first: balances[0] };
  // Without a readable balance no cells are given, rather than a zero that nobody wrote.
  return balances.length > 0 ? balanceOf(said[way] ?? 0) : {};
}

/**
 * The order goes from what rows are and how they are called, over what their amounts mean, to how
 * they compare with the books. The later questions read the openingBalance and side that answers
 * to earlier ones write.
 */
export const ABOUT_PARTIES: readonly Question[] = [
  TOTALS,
  // A typed ledger names a customer once, above all entries. A sum has no name either, and stands below them at the latest.
  question({ id: 'no name' }, (rows) => {
    const partyAbove = saidAbove(rows, (row) => (textIn(row, 'name') ? row.cells : undefined));
    const unnamed = rows.filter((row) => {
      const hasAmount = ['openingBalance', 'debit', 'credit'].some((key) => isFilled(row.cells[key]));
      // An amount with no named row above it can't be an entry of anybody, so it isn't asked about
      // here.
      return hasAmount && partyAbove(row) && !textIn(row, 'name');
    });
    // The marks are copied along with the name. With the name alone, the entry would look like a
    // bare row in “same name” and raise the question of whose it is again.
    const cells = (row: ListRow): Cells =>
      Object.fromEntries(['name', ...PARTY_MARKS, NAMESAKE.key].map((key) => [key, partyAbove(row)?.[key]]));
    // The last row is asked about apart from the others, so that calling it a total doesn't leave
    // out entries further up.
    return [false, true].map((isLast) => {
      const alike = unnamed.filter((row) => (row === rows.at(-1)) === isLast);
      const name = partyAbove(alike[0])?.name;
      const answers = [
        { id: 'entry', label: `an entry of “${name}”`, cells },
        { id: 'total', label: 'a total', leftOut: A_TOTAL },
      ];
      const text = `Row ${alike[0]?.number}, below “${name}”, has an amount and no name. It is`;
      return { about: isLast ? 'last' : undefined, rows: alike, text, answers };
    });
  }),
  BARE_NAMES,
  ...WHOLE_NAMES,
  otherNames(PARTY_FINDER, () => PARTIES),
  question({ id: 'two columns' }, (rows, { debit = '', credit = '', openingBalance: balance }) => {
    const filled = rows.filter(
      ({ cells }) => !isFilled(cells.openingBalance) && (isFilled(cells.debit) || isFilled(cells.credit)),
    );
    // A single column may be called "Credit" for what customers owe.
    const side = (debit || credit).replace(/balance|opening|closing|\P{Letter}/giu, ' ').trim();
    // An empty cell counts as 0 and an unreadable one as NaN. So text that is no figure can't pass
    // for an empty cell.
    const figuresIn = ({ cells }: ListRow): readonly number[] =>
      [cells.debit, cells.credit].map((text) => (isFilled(text) ? (figureIn(text) ?? NaN) : 0));
    const cells = (row: ListRow): Cells => {
      const said = row.cells.debit ?? row.cells.credit;
      // With a single column there is nothing to subtract. Its heading becomes the side, “Credit
      // Balance” giving “Credit”, unless the cell itself tells a balance other than zero.
      if (!debit || !credit) return { openingBalance: said, side: balanceIn({ openingBalance: said }) ? '' : side };
      // Debit less credit: 700 and 200 leave 500, and a credit of 200 alone leaves -200.
      const left = figuresIn(row).reduce((owes, isOwed) => owes - isOwed);
      const typed = [row.cells.debit, row.cells.credit].filter(isFilled).join(' and ');
      // If one of the two can't be read, both stay as typed, such as “500 and abc”, instead of
      // turning into a wrong amount.
      return isNaN(left) ? { openingBalance: typed } : balanceOf(left);
    };
    // Zero and NaN both count as not filled here, so a row with 500 and 0 needs no question.
    const hasBoth = (row: ListRow): boolean => figuresIn(row).every(Boolean);
    const both = filled.filter(hasBoth);
    const text = `${textIn(both[0], 'debit')} for “${debit}” and ${textIn(both[0], 'credit')} for “${credit}” of “${textIn(both[0], 'name')}” are`;
    const answers = [
      { id: 'one', label: `what was bought and paid: ${both[0] && cells(both[0]).openingBalance} is left`, cells },
      { id: 'two', label: 'about two parties', leftOut: 'write each party in a row of its own' },
    ];
    // These have one figure at most, or one that can't be read, and are settled by the same cells
    // without asking.
    const others = filled.filter((row) => !hasBoth(row));
    // Beside a balance, they are what a month has changed, or an advance that isn't in it.
    const beside = rows.filter((row) => isFilled(row.cells.openingBalance) && figuresIn(row).some(Boolean));
    // A balance of 1000 with a debit of 300 and a credit of 100 becomes 1200. A filled side cell
    // means that the figure alone doesn't tell the sign, so balanceIn reads the row then.
    const together = (row: ListRow): Cells => {
      const figure = isFilled(row.cells.side) ? undefined : figureIn(row.cells.openingBalance);
      const [owes = 0, isOwed = 0] = figuresIn(row);
      const all = withoutDust((figure ?? balanceIn(row.cells) ?? NaN) + owes - isOwed);
      // A plain figure stays plain, because which side it means is asked later, in SIDES.
      // balanceOf would decide that too early.
      return isNaN(all) ? {} : figure === undefined ? balanceOf(all) : { openingBalance: `${all}` };
    };
    const inOther = textIn(beside[0], 'debit') || textIn(beside[0], 'credit');
    const stillOpen = `“${textIn(beside[0], 'name')}” has ${textIn(beside[0], 'openingBalance')} for “${balance}” and ${inOther} for “${textIn(beside[0], 'debit') ? debit : credit}”. Still open is`;
    // “alone” has no cells and leaves the row as it is. The slice keeps together from being called
    // without a row when there is nothing to ask.
    const open = [
      { id: 'alone', label: textIn(beside[0], 'openingBalance') },
      { id: 'together', label: beside.slice(0, 1).map(together)[0]?.openingBalance ?? '', cells: together },
    ];
    return [
      clear(others, cells),
      { about: 'both', rows: both, text, answers },
      { about: 'beside', rows: beside, text: stillOpen, answers: open },
    ];
  }),
  question({ id: 'phones' }, (rows) => {
    // A spreadsheet program drops the 0 in front.
    const phoneIn = (row: ListRow): string => codeIn(textIn(row, 'phone'));
    // Nine or ten digits that don't begin with 0 have lost it. A number that stands in the books
    // in just this form is left alone, so that it still matches.
    const without = rows.filter((row) => /^[1-9]\d{8,9}$/.test(phoneIn(row)) && partyOf(row)?.phone !== phoneIn(row));
    return [clear(without, (row) => ({ phone: `0${phoneIn(row)}` }))];
  }),
  SIDES,
  { ...SIDES, after: 'side' },
  // What else is asked of a party depends on which one it is.
  question({ id: 'same name', after: 'side', find: (rows) => gatherBy(rows, PARTY_FINDER).flat() }, (rows) => {
    const isBare = ({ cells }: ListRow): boolean => marksIn(cells).length === 0;
    // Rows that each have marks of their own, with one balance at most among them, leave nothing
    // to decide. Those with the most balances come first, as the first party serves as the example
    // in the text.
    const several = gatherBy(rows, PARTY_FINDER)
      .filter((party) => party.length > 1 && (balancesIn(party).length > 1 || party.some(isBare)))
      .toSorted((one, other) => balancesIn(other).length - balancesIn(one).length);
    const parties = new Map(several.flatMap((party) => party.map(({ number }) => [number, party])));
    const partyWith = ({ number }: ListRow): readonly ListRow[] => parties.get(number) ?? [];
    // Whose rows name several towns is hardly one of those who only have several bills.
    const inTowns = new Set(
      several.filter((party) => wordsIn(party, (row) => textIn(row, 'address'), Infinity).length > 1).flat(),
    );
    return apart(several.flat(), (row) => inTowns.has(row)).map(([about, ofName]) => {
      const first = ofName.slice(0, 1).flatMap(partyWith);
      const hasSeveral = balancesIn(first).length > 1;
      const answers = WAYS_TO_SUM.slice(0, hasSeveral ? undefined : 1).map((id): Answer => {
        const how = id === 'together' ? 'all together' : `the ${id} of them`;
        const label = hasSeveral ? `one party, with ${balanceWith(id, first).openingBalance}, ${how}` : 'one party';
        // The party's first row takes the balance and the others are emptied. For 500, 300 and 200
        // “together”, 1000 stands once, and the later rows add nothing to it.
        const isFirst = (row: ListRow): boolean => partyWith(row)[0]?.number === row.number;
        return { id, label, cells: (row) => (isFirst(row) ? balanceWith(id, partyWith(row)) : { openingBalance: '' }) };
      });
      const own = (row: ListRow): string => textIn(row, 'address') || `row ${row.number}`;
      // Rows without marks would be gathered as one party again. The town, or else “row 4” and
      // “row 7”, tells them apart, while rows with marks need no such help.
      const cells = (row: ListRow): Cells => (isBare(row) ? { [NAMESAKE.key]: own(row) } : {});
      const text = `“${textIn(first[0], 'name')}” stands in ${first.length} rows, which are`;
      return { about, rows: ofName, text, answers: [...answers, { id: 'each', label: 'different parties', cells }] };
    });
  }),
  question({ id: 'other phone' }, (rows) => {
    // An about of 0 is also what the answer “another” below gives. Once a row is said to be a
    // namesake, the other rows of that name are in doubt, too.
    const shared = new Set(rows.flatMap(({ about, cells }) => (about === 0 ? normLower(cells.name ?? '') : [])));
    const others = rows.filter((row) => {
      const party = partyOf(row);
      if (!party) return false;
      // Of several in the list, any can be the one in the books.
      const isOneOfSeveral = shared.has(normLower(textIn(row, 'name'))) && !isSameParty(party, marksIn(row.cells));
      // A phone missing in the list or in the books contradicts nothing. Both must be there before
      // a difference counts.
      return isOneOfSeveral || (party.phone && textIn(row, 'phone') && isOtherParty(party, row.cells));
    });
    const phoneOf = (phone = ''): string => (phone ? `the phone ${phone}` : 'no phone');
    const answers: Answer[] = [
      { id: 'same', label: 'the same party' },
      { id: 'another', label: 'another one of that name', about: 0 },
    ];
    // Being the same party is answered name by name, as it says nothing of parties with other
    // names.
    return byName(others).map(([name, ofName]) => {
      const [row] = ofName;
      const text = `“${textIn(row, 'name')}” has ${phoneOf(row && partyOf(row)?.phone)} in the books, and ${phoneOf(textIn(row, 'phone'))} in row ${row?.number}. It is`;
      return { about: name, rows: ofName, text, answers };
    });
  }),
  question({ id: 'balance', after: 'same name' }, (rows) => {
    // This comes after “same name”, which empties the balances of the rows it has merged. Those
    // are no longer filled and drop out here.
    const listed = rows.filter(
      (row) => partyOf(row) && isFilled(row.cells.openingBalance) && balanceIn(row.cells) !== undefined,
    );
    // The amounts are compared as they are shown, so a difference that nobody could see raises no
    // question.
    const isToday = (row: ListRow): boolean => formatRs(balanceIn(row.cells)) === formatRs(partyOf(row)?.balance);
    const today = (row: ListRow) => {
      const { balance = 0, openingBalance = 0 } = partyOf(row) ?? {};
      // The opening balance moves by what today's is off. With 900 in the list, and 700 in the
      // books after an opening of 200, it becomes 400, and the same bills then lead to 900.
      return balanceOf(withoutDust((balanceIn(row.cells) ?? 0) - balance + openingBalance));
    };
    const answers = [
      { id: 'leave', label: 'Leave the balances as they are', cells: () => ({ openingBalance: '' }) },
      { id: 'today', label: "Today's balance is the list's", cells: today },
      { id: 'opening', label: "The list's is from before the bills in the books" },
    ];
    const others = listed.filter((row) => !isToday(row));
    const [inList, inBooks] = others.slice(0, 1).flatMap((row) => [balanceIn(row.cells), partyOf(row)?.balance]);
    const text = `The list has another balance than the books: ${formatRs(inList)} instead of ${formatRs(inBooks)} for “${textIn(others[0], 'name')}”`;
    // A balance that already agrees is emptied without asking. Stored as the opening one, 700
    // would have the bills that led to it counted again.
    return [clear(listed.filter(isToday), () => ({ openingBalance: '' })), { rows: others, text, answers }];
  }),
];
