import type { Database, Statement } from 'better-sqlite3';
import { createExecutor } from '#main/db/executor';
import type { ErpExecutor, SqlParams } from '#shared/db/executor';
import { DEFAULT_BILLER_ID, DEFAULT_WAREHOUSE_ID, MONEY_LEG_TYPE, SALE_STATUS } from '#shared/erp/codes';
import { encodeMoneyNotes } from '#shared/erp/notes';
import { applyWrite } from '#shared/erp/write/applyWrite';
import type { LedgerDraft } from '#shared/records/documents';
import { displayDateToDb } from '#shared/rules/dates';
import type { Deed } from './trade';

type Run = (sql: string, params?: SqlParams) => number;

/** Stores a trade in an empty database, with the rows that its writes would leave, in a fraction of their time. */
export async function fillShop(db: Database, trade: Iterable<Deed>): Promise<void> {
  const run = runnerOf(db);
  const exec: ErpExecutor = {
    ...createExecutor(() => db),
    writeTx: async (statements) => statements.forEach(({ sql, params }) => run(sql, params)),
  };
  const lastEntry = db.prepare<[], number>('SELECT coalesce(max(id), 0) FROM bank_go').pluck();
  const hasCash = db.prepare("SELECT 1 FROM accounts WHERE a_type = 'cash'");
  // An index is built far quicker in one go than row by row.
  const indexes = db
    .prepare<[], { name: string; sql: string }>(
      `SELECT name, sql FROM sqlite_master
        WHERE sql LIKE 'CREATE INDEX%' AND tbl_name IN ('sales', 'sale_items', 'payments', 'bank_go')`,
    )
    .all();

  db.exec('BEGIN');
  for (const { name } of indexes) db.exec(`DROP INDEX "${name}"`);
  for (const { at, op } of trade) {
    // Nine writes in ten are sales. The first one in cash opens the cash account, which is left to the real write.
    if (op.kind === 'postLedgerTxn' && op.draft.docKey === 'sale-invoices' && hasCash.get()) {
      storeSale(run, op.draft, at);
    } else {
      const before = lastEntry.get();
      await applyWrite(exec, op);
      run('UPDATE bank_go SET timestamp = ? WHERE id > ?', [at.toISOString(), before]);
    }
  }
  for (const { sql } of indexes) db.exec(sql);
  db.exec('COMMIT');
}

/** Stores a sale in base units, without tax or discount, as `applyWrite` does. A test compares the two. */
function storeSale(run: Run, draft: LedgerDraft, at: Date): void {
  const { ref, items, total, paymentMethod, bankAccountId } = draft;
  const date = displayDateToDb(draft.date);
  const party = draft.partyId ?? 0;
  const paid = total - (draft.balance ?? 0);

  const sale = run(SALE, [date, ref, party, party, total, total, paid, items.length, paymentMethod]);
  for (const { itemId, qty, unitId, price } of items) {
    run(LINE, [sale, price, price, qty, qty, qty, qty * price, unitId, itemId]);
    run(TAKE_STOCK, [qty, itemId]);
  }
  if (paid === 0) return;
  const payment = run(PAYMENT, [date, sale, ref, paymentMethod, paid, party]);
  run(LEG, [bankAccountId, paid, at.toISOString(), encodeMoneyNotes({ t: draft.type, r: ref }), payment]);
  run(PAY_IN, [paid, bankAccountId]);
}

const SALE = `INSERT INTO sales (date, reference_no, customer_id, customer, total, grand_total, paid, total_items,
    paymentmethod, payment_status, sale_status, biller_id, biller, warehouse_id, note, order_tax_id, created_by)
  SELECT *, iif(paid < total, 'due', 'paid'), '${SALE_STATUS.sale}', ${DEFAULT_BILLER_ID}, '', ${DEFAULT_WAREHOUSE_ID}, '', '0', 1
  FROM (SELECT ?, ?, ?, coalesce((SELECT name FROM companies WHERE id = ?), ''), ?, ? AS total, ? AS paid, ?, ?)`;
const LINE = `INSERT INTO sale_items (sale_id, net_unit_price, unit_price, quantity, unit_quantity, base_quantity, subtotal, product_unit_id,
    product_id, product_code, product_name, morning, evening, afternoon, item_tax, discount_percentage, item_discount)
  SELECT ?, ?, ?, ?, ?, ?, ?, ?, id, code, name, 0, 0, 0, NULL, NULL, NULL FROM products WHERE id = ?`;
const TAKE_STOCK = 'UPDATE warehouses_products SET quantity = max(0, quantity - ?) WHERE product_id = ?';
const PAYMENT = `INSERT INTO payments (date, sale_id, reference_no, paid_by, amount, customer_id, type, created_by)
  VALUES (?, ?, ?, ?, ?, ?, 'in', 1)`;
const BANK_OR_CASH = "coalesce(?, (SELECT a_id FROM accounts WHERE a_type = 'cash'))";
const LEG = `INSERT INTO bank_go (a_id, price, timestamp, notes, item_id, type, created_by)
  VALUES (${BANK_OR_CASH}, ?, ?, ?, ?, ${MONEY_LEG_TYPE}, 1)`;
const PAY_IN = `UPDATE accounts SET a_balance = a_balance + ? WHERE a_id = ${BANK_OR_CASH}`;

/** Runs statements, each prepared once, and answers the id of the row that was inserted last. */
function runnerOf(db: Database): Run {
  const prepared = new Map<string, Statement>();
  return (sql, params = []) => {
    let statement = prepared.get(sql);
    if (!statement) prepared.set(sql, (statement = db.prepare(sql)));
    return Number(statement.run(params.map((value) => value ?? null)).lastInsertRowid);
  };
}
