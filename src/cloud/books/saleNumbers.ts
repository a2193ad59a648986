import type { LastSaleNumbers } from '#shared/erp/read/saleNumbers';
import type { Books } from './books';

/** The sales whose number another one can follow: those that got a suffix are left out. The index has the same words. */
const NUMBERED = "kind = 'sales' AND name GLOB '*[0-9]' AND name NOT GLOB '*-R[0-9]*'";

export const SALE_NUMBERS_INDEX = `
  CREATE INDEX IF NOT EXISTS records_sale_number ON records (shop, length(name), name) WHERE ${NUMBERED};
`;

interface Numbered {
  name: string;
  width: number;
}

/**
 * The largest number that a shop's sales have after each prefix. It takes a few steps in an index: from the last number
 * of a length and prefix to the last one of the next.
 */
export function lastSaleNumbers(books: Books): LastSaleNumbers {
  const lastWhere = (condition: string, ...values: (string | number)[]): Numbered | undefined =>
    books.query<Numbered>(
      `SELECT name, length(name) AS width FROM records INDEXED BY records_sale_number
        WHERE shop = ? AND ${NUMBERED} AND ${condition} ORDER BY length(name) DESC, name DESC LIMIT 1`,
      ...[books.shop, ...values],
    )[0];

  const last: LastSaleNumbers = {};
  let found = lastWhere('length(name) > ?', 0);
  while (found) {
    const { name, width } = found;
    const head = name.replace(/\d+$/, '');
    const number = Number(name.slice(head.length));
    const key = head.toLowerCase();
    if (number < Number.MAX_SAFE_INTEGER) last[key] = Math.max(number, last[key] ?? 0);
    found = lastWhere('length(name) = ? AND name < ?', width, head) ?? lastWhere('length(name) < ?', width);
  }
  return last;
}
