// The records that a till shows, in a form in which two tills can be compared: names in place of ids, and every list
// sorted.
import type { BusinessData } from '#shared/erp/snapshot';
import type { LedgerLine } from '#shared/records/documents';
import { str } from '#shared/records/values';
import { loanBalance, netOf, partyBalance } from '#shared/rules/balances';
import { byDateThenNumber, openAmounts } from '#shared/rules/openAmounts';

/**
 * Turns a snapshot of a till's books into plain rows that don't depend on the ids its database
 * gave out. Lookups from id to name are built first, then what each document still has open, and
 * the returned lists draw on both. Balances, money owed and cash are worked out from the documents
 * and entries with the shared rules. `Shown` is taken from the result, so a field added there
 * reaches the code that uses the type.
 */
export type Shown = ReturnType<typeof shownOf>;

export function shownOf(books: BusinessData) {
  // An id without a row gives null, just as a missing id does, so the two look alike in a
  // comparison.
  const named = (rows: { id: number; name: string }[]) => (id: number | null | undefined) =>
    rows.find((row) => row.id === id)?.name ?? null;
  const party = named(books.parties);
  const item = named(books.items);
  const unit = named(books.units.map(({ id, full }) => ({ id, name: full })));
  const bank = named(books.bankAccounts);
  // Lines keep the order they have in the document, so two tills that hold them in different
  // orders differ.
  const lines = (all: LedgerLine[]) =>
    all.map(({ itemId, unitId, ...line }) => ({ ...line, item: item(itemId), unit: unit(unitId) }));
  // An account without entries has no list, hence the default. 'DEP-17' becomes 'DEP-', while
  // other numbers stay whole. Of a transfer's id only its presence is kept.
  const entries = <Entry extends { id: number }>(all: Entry[] = []) =>
    sorted(
      all.map((entry) => ({
        ...without(entry, 'id'),
        // That of a payment is made from its local id.
        ...('ref' in entry && { ref: str(entry.ref).replace(/^(DEP-)\d+$/, '$1') }),
        transferId: 'transferId' in entry,
      })),
    );
  // Keyed by the ledger rows themselves, so a lookup needs the same row objects, not copies. A
  // document without a party isn't in the map and shows 0 as open.
  const open = new Map(
    books.parties.flatMap((one) => {
      // `filter` makes a new array, so sorting in place leaves the order of `books.ledger` alone.
      const docs = books.ledger.filter(({ partyId }) => partyId === one.id).sort(byDateThenNumber);
      return [...openAmounts(partyBalance(one, docs), docs)];
    }),
  );
  const names = (rows: { name: string }[]) => sorted(rows.map(({ name }) => name));

  // Rows are spread, so a new field of a record is compared without further work, but one that
  // holds a local id must be dropped or turned into a name here. Adjustments of items that the
  // books no longer have are left out.
  return {
    parties: sorted(
      books.parties.map((one) => ({
        ...without(one, 'id'),
        balance: round(
          partyBalance(
            one,
            books.ledger.filter(({ partyId }) => partyId === one.id),
          ),
        ),
      })),
    ),
    categories: names(books.categories),
    brands: names(books.brands),
    expenseCategories: names(books.expenseCategories),
    units: sorted(books.units.map((one) => without(one, 'id'))),
    conversions: sorted(books.unitConversions.map((one) => [unit(one.bigUnitId), one.factor, unit(one.smallUnitId)])),
    items: sorted(
      books.items.map((one) => ({
        ...without(one, 'id'),
        stock: one.stock === null ? null : round(one.stock),
        categoryId: named(books.categories)(one.categoryId),
        brandId: named(books.brands)(one.brandId),
        unitId: unit(one.unitId),
        saleUnitId: unit(one.saleUnitId),
        purchaseUnitId: unit(one.purchaseUnitId),
        secondaryUnitId: unit(one.secondaryUnitId),
      })),
    ),
    ledger: sorted(
      books.ledger.map((one) => ({
        ...without(one, 'id', '__src', 'itemId', 'partyName'),
        // A payment is shown under a number made from its local id.
        ref: one.__src.table === 'deposits' ? '' : one.ref,
        partyId: party(one.partyId),
        bankAccountId: bank(one.bankAccountId),
        items: lines(one.items),
        open: round(open.get(one) ?? 0),
      })),
    ),
    offers: sorted(
      Object.values(books.nonLedgerDocs)
        .flat()
        .map((one) => ({
          ...without(one, 'id', '__src', 'itemId', 'partyName'),
          partyId: party(one.partyId),
          items: lines(one.items),
        })),
    ),
    expenses: sorted(
      Object.entries(books.expenseTxns).flatMap(([categoryId, expenses]) =>
        expenses.map((one) => ({
          ...without(one, 'id'),
          category: named(books.expenseCategories)(Number(categoryId)),
          bankAccountId: bank(one.bankAccountId),
        })),
      ),
    ),
    cheques: sorted(books.cheques.map((one) => ({ ...without(one, 'id'), partyId: party(one.partyId) }))),
    banks: sorted(
      books.bankAccounts.map((one) => ({ ...without(one, 'id'), entries: entries(books.bankTxns[one.id]) })),
    ),
    loans: sorted(
      books.loanAccounts.map((one) => ({
        ...without(one, 'id'),
        owed: loanBalance(books.loanTxns[one.id] ?? []),
        entries: entries(books.loanTxns[one.id]),
      })),
    ),
    cash: netOf(books.cashTxns),
    cashEntries: entries(books.cashTxns),
    adjustments: sorted(
      books.adjustments
        .filter(({ itemId }) => item(itemId) !== null)
        .map((one) => ({ ...without(one, 'id', 'adjustmentId'), itemId: item(one.itemId) })),
    ),
  };
}

/**
 * Six decimals hide floating-point noise: 0.1 + 0.2 gives 0.3. Adding 0 turns -0, which a tiny
 * negative value rounds to, into 0.
 */
export const round = (value: number): number => Math.round(value * 1e6) / 1e6 + 0;

/** By name or amount first, so that a difference shows between two rows that are meant to be one. */
export function sorted<Row>(rows: Row[]): Row[] {
  // The whole row comes last to break ties, so the order of the input matters only between rows
  // with equal text. Amounts are compared as text, which puts 1000 before 200. Plain strings and
  // arrays have none of the three fields and are ordered by their content.
  const keyOf = (row: Row) => {
    const { name, total, amount }: Record<string, unknown> = Object(row);
    return JSON.stringify([name, total, amount, row]);
  };
  return rows.toSorted((a, b) => keyOf(a).localeCompare(keyOf(b)));
}

function without<Row extends object, Key extends keyof Row>(row: Row, ...keys: Key[]): Omit<Row, Key> {
  // Copied first, because deleting from the row itself would take the ids out of the books that
  // the lookups still read.
  const rest = { ...row };
  for (const key of keys) delete rest[key];
  return rest;
}
