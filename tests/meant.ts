// What customers are to pay for, whatever keys that took. It knows nothing of the program.

export interface Good {
  name: string;
  code: string;
  price: number;
  /** Sold by weight: whoever scans it goes on to the scales. */
  isWeighed?: boolean;
  /** From so many on, each costs this. */
  wholesale?: { from: number; price: number };
  stock?: number;
}

export const GOODS: readonly Good[] = [
  { name: 'Cola', code: '8964000000017', price: 50 },
  { name: 'Tea', code: '1002', price: 120 },
  { name: 'Green Tea', code: 'GT-77', price: 180.5 },
  { name: 'Soap', code: '8964000000048', price: 10, wholesale: { from: 12, price: 9 } },
  { name: 'Sugar', code: '1005', price: 149.5, isWeighed: true, wholesale: { from: 2, price: 140 } },
  { name: 'Brown Sugar', code: '1006', price: 320, isWeighed: true },
  // The last one of it, so the till tells that it runs out.
  { name: 'Saffron', code: '1007', price: 900, stock: 1 },
];
/** Sold by the dozen only, though it is counted and priced by the piece. */
export const EGGS: Good = { name: 'Eggs', code: '1008', price: 30 };
export const PARTIES = ['Bilal', 'Nadia Khan', 'Bilal School'];

/** Its code may as well say how many of something else, unless the till was told that figures are codes. */
export const SAMOSA: Good = { name: 'Samosa', code: '5', price: 15 };

/** What a till was told of figures that are entered alone. */
export interface Told {
  /** They count the next item, or else the one before. */
  quantityFirst: boolean;
  /** They are codes of items, and never count any. */
  shortCodes: boolean;
}

/** What a customer is to pay for. */
export class Meant {
  constructor(private readonly told: Told) {}

  /** What a figure means that is entered alone. */
  get figures(): 'item' | 'next' | 'last' {
    if (this.told.shortCodes) return 'item';
    return this.told.quantityFirst ? 'next' : 'last';
  }

  private takes: { good: Good; qty: number; price: number | undefined }[] = [];
  discount = 0;
  /** In percent, like the discount. */
  tax = 0;
  party: string | null = null;
  received: number | undefined;

  /** A price is one that was typed. Taking less than nothing is giving back. */
  take(good: Good, qty: number, price?: number): void {
    this.takes.push({ good, qty, price });
  }

  forget(): void {
    this.takes = [];
    this.discount = 0;
    this.tax = 0;
    this.party = null;
    this.received = undefined;
  }

  /** The price that somebody typed for an item, if it was this one. */
  typedPrice = (good: Good, price = ''): number | undefined =>
    this.takes.find((take) => take.good === good && take.price === Number(price))?.price;

  has = (good: Good): boolean => this.goods().some(([name]) => name === good.name);

  /** Each good with its quantity and what it costs. */
  goods(): [string, number, number][] {
    return [...GOODS, EGGS, SAMOSA].flatMap((good): [string, number, number][] => {
      const takes = this.takes.filter((take) => take.good === good);
      const qty = takes.reduce((sum, take) => sum + take.qty, 0);
      const listed = good.wholesale && qty >= good.wholesale.from ? good.wholesale.price : good.price;
      const cost = takes.reduce((sum, take) => sum + take.qty * (take.price ?? listed), 0);
      return Math.abs(qty) < 0.0001 ? [] : [[good.name, round(qty), round(cost)]];
    });
  }

  bill() {
    const goods = this.goods();
    const sum = goods.reduce((all, [, , cost]) => all + cost, 0);
    const discount = Math.round(round(sum * this.discount)) / 100;
    const tax = Math.round(round((sum - discount) * this.tax)) / 100;
    const total = round(sum - discount + tax);
    return { party: this.party, goods, total, paid: round(Math.min(total, this.received ?? total)) };
  }
}

export const round = (amount: number): number => Math.round(amount * 1e6) / 1e6;
