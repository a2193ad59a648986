// The shop as a bookkeeper would keep it on paper who hears of every deed at once. It knows nothing of tills, ids or the
// cloud, and shares no rule with the program.
//
// Every record is told by a serial number: the end of its amount, or the number in its name. "Item 7 v12" is the
// record "Item 7" as the twelfth deed left it.
import { round, sorted, type Shown } from './testShown';

export const CASH = 'cash';
export const SERIALS = 1000;

export const keyOf = (name: string): string => name.replace(/ v\d+$/, '');
export const serialOf = (amount: number): number => amount % SERIALS;

/** A party, item, account or entry of a list, by its key. */
export interface Master {
  name: string;
  /** Of a party's balance, an item's stock or an account's money. */
  opening?: number;
  price?: number;
  /** How many pieces are in an item's box, which costs as much as they do. */
  pack?: number;
  /** One that was typed. An item without one has that of a bill. */
  hasPurchasePrice?: boolean;
  category?: string;
  brand?: string;
}

export interface Cheque {
  amount: number;
  status: string;
  /** The amount that it brings into an account when it clears. */
  brings: number;
}

/** A document or an entry, by its serial number. */
export interface Deal {
  document?: { kind: string; total: number; party?: string; lines: [item: string, qty: number, price: number][] };
  expense?: { total: number; category: string; account?: string };
  cheque?: Cheque;
  /** The amounts paid with the document itself, each with the account that it moved, the latest last. */
  payments?: [account: string | undefined, amount: number][];
  /** The amounts that it adds to an item's stock, an account's money, a party's debt or a loan, by their keys. */
  moves: [key: string | undefined, amount: number][];
}

export class Model {
  readonly masters = new Map<string, Master>();
  readonly deals = new Map<number, Deal>();
  /** The keys of items that both tills have made, where the count of the till that sends its own first holds. */
  readonly madeTwice = new Set<string>();
  /**
   * The keys of deleted records. One comes back if another till had used it before it heard of the deletion, which the
   * model doesn't follow.
   */
  readonly deleted = new Set<string>();
  /**
   * Deleted categories of expenses, by their keys. One stays, or comes back, if another till has booked expenses under
   * it. If those are moved or deleted later, it may be there or not.
   */
  readonly deletedCosts = new Set<string>();
  /** The serial number that an edited document had before. Two tills may each have edited the same one. */
  readonly editedFrom = new Map<number, number>();
  /** The most that anybody has paid with a document, by its first serial number. */
  readonly mostPaid = new Map<number, number>();

  /** The serial number of a document before its first edit. */
  firstSerialOf(serial: number): number {
    const before = this.editedFrom.get(serial);
    return before === undefined ? serial : this.firstSerialOf(before);
  }

  notePaid(serial: number, paid: number): void {
    const first = this.firstSerialOf(serial);
    this.mostPaid.set(first, Math.max(paid, this.mostPaid.get(first) ?? 0));
  }

  /** An item's stock, an account's money, a party's debt or what is owed of a loan. */
  sumOf(key: string): number {
    const moves = [...this.deals.values()].flatMap((deal) => deal.moves);
    return round(
      moves.reduce((all, [moved, by]) => all + (moved === key ? by : 0), this.masters.get(key)?.opening ?? 0),
    );
  }

  figures(): ReturnType<typeof figuresOf> {
    const deals = [...this.deals.values()];
    const name = (key: string | undefined) =>
      this.masters.get(key ?? '')?.name ?? (key !== undefined && this.deletedCosts.has(key) ? key : null);
    const spentOn = new Set(deals.map(({ expense }) => expense?.category));
    const bought = new Set(
      deals.flatMap(({ document }) =>
        document?.kind === 'purchase-bills' ? document.lines.map(([item]) => item) : [],
      ),
    );
    const each = <Row>(kind: string, row: (master: Master, sum: number, key: string) => Row) =>
      sorted(
        [...this.masters].flatMap(([key, master]) =>
          key.startsWith(`${kind} `) ? [row(master, this.sumOf(key), key)] : [],
        ),
      );
    const balances = (kind: string) => each(kind, ({ name }, balance) => ({ name, balance }));
    return {
      parties: balances('Party'),
      banks: balances('Bank'),
      loans: each('Loan', ({ name }, balance) => ({ name, balance: Math.max(0, balance) })),
      cash: this.sumOf(CASH),
      lists: sorted([
        ...['Category', 'Brand', 'Cost', 'Unit'].flatMap((kind) => each(kind, ({ name }) => name)),
        ...[...this.deletedCosts].filter((key) => spentOn.has(key)),
      ]),
      items: each('Item', (item, stock, key) => ({
        name: item.name,
        price: item.price ?? 0,
        boxPrice: (item.price ?? 0) * (item.pack ?? 0),
        hasPurchasePrice: item.hasPurchasePrice === true || bought.has(key),
        stock,
        category: name(item.category),
        brand: name(item.brand),
      })),
      documents: sorted(
        deals
          .flatMap(({ document }) => document ?? [])
          .map(({ kind, total, party, lines }) => ({
            kind,
            total,
            party: name(party),
            lines: lines.map(([item, qty, price]) => [name(item), qty, price]),
          })),
      ),
      expenses: sorted(
        deals.flatMap(({ expense }) => (expense ? [{ total: expense.total, category: name(expense.category) }] : [])),
      ),
      cheques: sorted(
        deals.flatMap(({ cheque }) => (cheque ? [{ amount: cheque.amount, status: cheque.status }] : [])),
      ),
    };
  }
}

/** As much of what a till shows as the model knows. */
export function figuresOf(shown: Shown, { deleted, deletedCosts }: Model) {
  const isThere = ({ name }: { name: string }) => !deleted.has(keyOf(name));
  const orNone = (name: string | null) => (name !== null && isThere({ name }) ? name : null);
  // A till may know a deleted category by an earlier name.
  const cost = (name: string | null) => (deletedCosts.has(keyOf(name ?? '')) ? keyOf(name ?? '') : name);
  const spentOn = new Set(shown.expenses.map(({ category }) => cost(category)));
  const costs = shown.expenseCategories.map((name) => cost(name) ?? '');
  const balances = (rows: { name: string; balance: number }[]) =>
    rows.filter(isThere).map(({ name, balance }) => ({ name, balance }));
  return {
    parties: balances(shown.parties),
    banks: balances(shown.banks),
    loans: balances(shown.loans),
    cash: shown.cash,
    lists: sorted([
      ...[...shown.categories, ...shown.brands].filter((name) => isThere({ name })),
      ...costs.filter((name) => !deletedCosts.has(name) || spentOn.has(name)),
      ...shown.units.map((u) => u.full),
    ]),
    items: shown.items
      .filter(isThere)
      .map(({ name, salePrice, purchasePrice, stock, categoryId, brandId, ...item }) => ({
        name,
        price: salePrice,
        boxPrice: item.boxPrice ?? salePrice * (item.packQty ?? 0),
        hasPurchasePrice: purchasePrice > 0,
        stock,
        category: orNone(categoryId),
        brand: orNone(brandId),
      })),
    documents: sorted(
      [...shown.ledger, ...shown.offers].map(({ docKey, total, partyId, items }) => ({
        kind: String(docKey),
        total,
        party: orNone(partyId),
        lines: items.map(({ item, qty, price }) => [orNone(item), qty, price]),
      })),
    ),
    expenses: sorted(shown.expenses.map(({ total, category }) => ({ total, category: cost(category) }))),
    cheques: sorted(shown.cheques.map(({ amount, status }) => ({ amount, status: String(status) }))),
  };
}
