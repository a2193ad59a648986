/*
 * Builds a shop for benchmarks by writing rows straight into the tables. Items and parties come
 * first, because each sale then draws its customer and lines from them by number, and its payment
 * and money movement follow from the sale. The random choices come from one generator with a fixed
 * seed, so the order of the draws is part of the result. The database must be empty, as the sales
 * take for granted that ids count from 1.
 */
import type { Database } from 'better-sqlite3';
import { A_TYPE_BANK, A_TYPE_CASH, MONEY_LEG_TYPE, SALE_STATUS } from '#shared/erp/codes';

export interface ShopSize {
  sales: number;
  items: number;
  parties: number;
}

export const SMALL: ShopSize = { sales: 500, items: 100, parties: 20 };
export const LARGE: ShopSize = { sales: 50_000, items: 10_000, parties: 2_000 };

const LINES_PER_SALE = 3;

/** The code of the item that is called "Item 1", "Item 2" and so on. */
export const barcodeOf = (item: number): string => `80${String(item).padStart(9, '0')}`;

/** Fills an empty database with a shop that has traded for a while. Equal sizes give equal shops. */
export function fillShop(db: Database, size: ShopSize): void {
  const random = seededRandom(size.sales);
  const pick = (count: number) => 1 + Math.floor(random() * count);
  // Makes one placeholder for each comma-separated column, so three columns give three question
  // marks. Values must be passed in the order of the columns.
  const insert = (table: string, columns: string) =>
    db.prepare(
      `INSERT INTO ${table} (${columns}) VALUES (${columns
        .split(',')
        .map(() => '?')
        .join(', ')})`,
    );

  const account = insert('accounts', 'a_title, a_balance, a_type');
  const unit = insert('units', 'code, name');
  const category = insert('categories', 'code, name');
  const item = insert('products', 'code, name, unit, cost, price, category_id, quantity');
  const stock = insert('warehouses_products', 'product_id, warehouse_id, quantity');
  const party = insert('companies', 'group_name, name, company, phone, city, opening_balance');
  const sale = insert(
    'sales',
    `date, reference_no, customer_id, customer, biller_id, biller, warehouse_id, note, total, grand_total, paid,
     sale_status, payment_status, total_items, paymentmethod, order_tax_id, created_by`,
  );
  const line = insert(
    'sale_items',
    `sale_id, product_id, product_code, product_name, net_unit_price, unit_price, quantity, morning, evening, afternoon, subtotal,
     unit_quantity, product_unit_id, tax, item_tax`,
  );
  const payment = insert('payments', 'date, sale_id, reference_no, paid_by, amount, created_by, type, customer_id');
  const leg = insert('bank_go', 'a_id, price, notes, type, item_id, created_by');
  // SQLite's total gives 0 for an account without movements, where sum would give null.
  const setBalance = db.prepare(
    'UPDATE accounts SET a_balance = (SELECT total(price) FROM bank_go WHERE bank_go.a_id = accounts.a_id)',
  );

  // One transaction for the whole shop spares a commit for each row, and leaves nothing behind if
  // a row fails.
  db.transaction(() => {
    const cash = account.run('Cash in Hand', 0, A_TYPE_CASH).lastInsertRowid;
    const bank = account.run('Habib Bank', 0, A_TYPE_BANK).lastInsertRowid;
    const piece = unit.run('bpc', 'Bench piece').lastInsertRowid;
    for (let n = 1; n <= 20; n++) category.run(`C${n}`, `Category ${n}`);
    const prices: number[] = [];
    for (let n = 1; n <= size.items; n++) {
      const price = pick(200_000) / 100;
      prices.push(price);
      const id = item.run(barcodeOf(n), `Item ${n}`, piece, price * 0.8, price, pick(20), 0).lastInsertRowid;
      stock.run(id, 1, 1000 + pick(500));
    }
    for (let n = 1; n <= size.parties; n++)
      party.run('customer', `Party ${n}`, '', `+92300${String(n).padStart(7, '0')}`, 'Lahore', 0);

    for (let n = 1; n <= size.sales; n++) {
      const ref = `INV-${n}`;
      // Spreads the sales evenly over 900 days, in order. Among 500 sales, the first falls on day
      // 1 (1.8 rounded down) and the last on day 900. UTC keeps the machine's time zone out.
      const date = new Date(Date.UTC(2023, 0, 1) + Math.floor((n / size.sales) * 900) * 86_400_000)
        .toISOString()
        .slice(0, 10);
      // About 70% cash, 15% bank and 15% credit, as the second draw splits what the first leaves
      // over.
      const method = random() < 0.7 ? 'cash' : random() < 0.5 ? 'bank' : 'credit';
      // A credit sale needs a customer who owes it. Of the others about 30% get one, and 0 stands
      // for none.
      const customer = method === 'credit' || random() < 0.3 ? pick(size.parties) : 0;
      const lines = Array.from({ length: LINES_PER_SALE }, () => {
        const id = pick(size.items);
        return { id, qty: pick(5), price: prices[id - 1] ?? 0 };
      });
      const total = Math.round(lines.reduce((sum, { qty, price }) => sum + qty * price, 0) * 100) / 100;
      const paid = method === 'credit' ? 0 : total;
      const id = sale.run(
        date,
        ref,
        customer,
        customer ? `Party ${customer}` : '',
        1,
        '',
        1,
        '',
        total,
        total,
        paid,
        SALE_STATUS.sale,
        paid < total ? 'due' : 'paid',
        lines.length,
        method,
        '0',
        1,
      ).lastInsertRowid;
      for (const { id: itemId, qty, price } of lines) {
        line.run(
          id,
          itemId,
          barcodeOf(itemId),
          `Item ${itemId}`,
          price,
          price,
          qty,
          0,
          0,
          0,
          qty * price,
          qty,
          piece,
          '0',
          0,
        );
      }
      // A credit sale has paid nothing, so it gets neither a payment nor a movement on an account.
      if (paid > 0) {
        const paymentId = payment.run(date, id, ref, method, paid, 1, 'in', customer).lastInsertRowid;
        leg.run(
          method === 'cash' ? cash : bank,
          paid,
          JSON.stringify({ t: 'Sale Invoice', r: ref }),
          MONEY_LEG_TYPE,
          paymentId,
          1,
        );
      }
    }
    // Only now are all movements there; the accounts were stored with a balance of 0.
    setBalance.run();
  })();
}

/** Numbers from 0 up to 1 that look random and are the same in every run. */
function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The shift by 0 wraps the sum to an unsigned 32-bit number. Without it the state could be
    // negative, and pick would give numbers below 1.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
