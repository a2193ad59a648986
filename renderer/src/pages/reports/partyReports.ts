/*
 * Defines the reports about parties: the statement of the busiest one, what each owes or is owed,
 * and what each bought of which item. Balances are signed throughout, above zero for what is
 * receivable and below for what is payable, and small helpers split them into two columns without
 * a sign. The two reports on bought items come from one builder over the same sums and differ in
 * their first columns and their order.
 */
import {
  PARTIES,
  getItemById,
  listedNameOf,
  nameOfParty,
  partyHistory,
  partyLedgerDelta,
  rowIdOf,
  toBaseQty,
  txnCountForParty,
  txnsBetween,
  type DaySpan,
  type LedgerTxnRow,
  type PartyRow,
} from '#data/books';
import { countColumn, moneyColumn, textColumn } from '#forms/lists/columns';
import { TONES, type ListColumn } from '#kit';
import { costOf } from '#shared/rules/amounts';
import {
  amountColumn,
  balanceColumn,
  countSum,
  countTile,
  dayColumn,
  moneySum,
  moneyTile,
  report,
  wideColumn,
} from './reportDef';

interface StatementLine {
  /** None in the line of the opening balance. */
  txn?: LedgerTxnRow;
  /** The amount that it adds to the party's balance. */
  effect: number;
  /**
   * The running balance once this line is counted, so that the last line holds the closing one.
   */
  balance: number;
}

/**
 * One of the two columns is zero in each line: an effect of -250 is a debit of 0 and a credit of
 * 250.
 */
const debit = ({ effect }: StatementLine): number => Math.max(0, effect);
const credit = ({ effect }: StatementLine): number => Math.max(0, -effect);

export const PARTY_STATEMENT = report<StatementLine>({
  columns: [
    dayColumn(({ txn }) => txn?.date),
    textColumn('type', 'Type', 130, ({ txn }) => txn?.type ?? 'Opening'),
    moneyColumn('debit', 'Debit', 120, debit),
    moneyColumn('credit', 'Credit', 120, credit),
    balanceColumn(({ balance }) => balance),
  ],
  // The opening line has no document to take an id from, and there is just one, so a fixed id will
  // do.
  id: ({ txn }) => (txn ? rowIdOf(txn) : 'opening'),
  rows() {
    const party = busiestParty();
    if (!party) return [];
    const { id, openingBalance } = party;
    const lines = partyHistory(id).map(({ txn, balance }) => ({ txn, effect: partyLedgerDelta(txn), balance }));
    // The opening line is there even when it is zero, so the balances below it have a visible
    // start. It carries no document, which is what the other columns recognise it by.
    return [{ effect: openingBalance, balance: openingBalance }, ...lines];
  },
  tiles: (lines) => [
    moneySum('Total Debit', lines, debit),
    moneySum('Total Credit', lines, credit),
    moneyTile('Closing Balance', lines.at(-1)?.balance ?? 0),
  ],
  documentOf: ({ txn }) => txn,
  // Found again here instead of being passed on from the rows. Both searches read the same lists,
  // so the title names the party whose lines are shown.
  subject: () => busiestParty()?.name ?? '',
  isAllTime: true,
});

/** The party with the most documents; of several, the first in the list. */
function busiestParty(): PartyRow | undefined {
  // Starting from the first party with a count of zero means that it is chosen when nobody has a
  // document. Without parties the result is undefined, and the statement stays empty.
  let [busiest, most] = [PARTIES[0], 0];
  for (const party of PARTIES) {
    const count = txnCountForParty(party.id);
    if (count > most) [busiest, most] = [party, count];
  }
  return busiest;
}

const receivable = ({ balance }: PartyRow): number => Math.max(0, balance);
const payable = ({ balance }: PartyRow): number => Math.max(0, -balance);

export const PARTY_OUTSTANDING = report<PartyRow>({
  columns: [
    wideColumn('party', 'Party', ({ name }) => name),
    textColumn('phone', 'Phone', 130, ({ phone }) => phone),
    {
      ...moneyColumn('receivable', 'Receivable', 130, receivable),
      color: (party) => (receivable(party) > 0 ? TONES.green : undefined),
    },
    {
      ...moneyColumn('payable', 'Payable', 130, payable),
      color: (party) => (payable(party) > 0 ? TONES.red : undefined),
    },
  ],
  id: ({ id }) => id,
  // Parties that are settled are left out, so the number in the tile counts open balances only.
  rows: () => PARTIES.filter(({ balance }) => balance !== 0),
  tiles: (parties) => [
    moneySum('Total Receivable', parties, receivable),
    moneySum('Total Payable', parties, payable),
    countTile('Parties', parties.length),
  ],
  isAllTime: true,
});

/** One party's purchases of one item, before discounts and tax. */
interface Bought {
  partyId: number;
  itemId: number;
  /** In the item's base unit. */
  qty: number;
  amount: number;
}

const PARTY = wideColumn('party', 'Party', ({ partyId }: Bought) => nameOfParty(partyId));
const ITEM = wideColumn('item', 'Item', ({ itemId }: Bought) => listedNameOf(itemId));

/**
 * Both reports share their sums and totals. The caller gives the order of the name columns and the
 * matching order of the rows.
 */
const boughtReport = (names: ListColumn<Bought>[], order: (a: Bought, b: Bought) => number) =>
  report<Bought>({
    columns: [...names, countColumn('qty', 'Qty', 90, ({ qty }) => qty), amountColumn(130, ({ amount }) => amount)],
    // The sums hold one row for each pair of party and item, so the pair is enough to tell the
    // rows apart.
    id: ({ partyId, itemId }) => `${partyId}-${itemId}`,
    itemOf: ({ itemId }) => itemId,
    // Sorting in place is harmless here, as each call builds a new array.
    rows: ({ span }) => saleLineAggregates(span).sort(order),
    tiles: (rows) => [
      countSum('Total Qty', rows, ({ qty }) => qty),
      moneySum('Total Amount', rows, ({ amount }) => amount),
    ],
  });

export const PARTY_BY_ITEM = boughtReport([PARTY, ITEM], (a, b) => a.partyId - b.partyId || a.itemId - b.itemId);
export const ITEM_BY_PARTY = boughtReport([ITEM, PARTY], (a, b) => a.itemId - b.itemId || a.partyId - b.partyId);

function saleLineAggregates(span: DaySpan): Bought[] {
  const all: Bought[] = [];
  // Finds the sum of a pair by party and then by item. The list above holds the same objects, so
  // amounts added later show up in it without another pass.
  const byParty = new Map<number, Map<number, Bought>>();
  // Only invoices are read, so returned goods do not lower these sums.
  for (const { partyId, items } of txnsBetween(['sale-invoices'], span)) {
    let byItem = byParty.get(partyId);
    if (!byItem) byParty.set(partyId, (byItem = new Map()));
    for (const line of items) {
      const { itemId, qty, price } = line;
      let bought = byItem.get(itemId);
      if (!bought) {
        byItem.set(itemId, (bought = { partyId, itemId, qty: 0, amount: 0 }));
        all.push(bought);
      }
      // Quantities are brought to the base unit so that different units can be added. The amount
      // keeps the line's own quantity, as the price belongs to the unit sold: two boxes of 12 at
      // 120 add 24 pieces and 240.
      bought.qty += toBaseQty(getItemById(itemId), line);
      bought.amount += costOf(qty, price);
    }
  }
  return all;
}
