import { openTestDatabase } from '#main/db/testDatabase';
import type { SqlStatement, SqlValue } from '../../db/executor';
import type { LedgerDocKey, LedgerDraft, LedgerSource } from '../../records/documents';
import { DOC_KINDS } from '../../rules/documentKinds';
import type { ErpWriteOp } from '../writeOp';
import { applyWrite } from './applyWrite';

// High numbers, clear of the rows that a new database comes with.
export const PIECE = 501;
export const BOX = 502;
export const DOZEN = 503;
/** Counted in pieces; a box holds 12. */
export const SOAP = 601;
/** Counted in boxes. */
export const TEA = 602;
/** Counted in pieces, with dozens as its own second unit at half a dozen to the piece. */
export const EGGS = 603;
export const CUSTOMER = 701;
export const SUPPLIER = 702;
export const OTHER_SUPPLIER = 703;
export const BANK = 801;
export const RENT = 61;
export const USER = 7;

type Values = Record<string, SqlValue>;

/** A shop with 100 of each item in stock, 5000 in the bank, and no documents yet. */
export function openTestShop() {
  const { db, exec } = openTestDatabase();
  db.exec(`
    INSERT INTO units (id, code, name) VALUES (${PIECE}, 'qpc', 'Piece'), (${BOX}, 'qbx', 'Box'), (${DOZEN}, 'qdz', 'Dozen');
    INSERT INTO unit_conversions (big_unit_id, small_unit_id, factor) VALUES (${BOX}, ${PIECE}, 12);
    INSERT INTO products (id, code, name, price, unit, secondary_unit_id, conversion_rate) VALUES
      (${SOAP}, 'soap', 'Soap', 10, ${PIECE}, NULL, NULL), (${TEA}, 'tea', 'Tea', 20, ${BOX}, NULL, NULL), (${EGGS}, 'eggs', 'Eggs', 5, ${PIECE}, ${DOZEN}, 0.5);
    INSERT INTO warehouses_products (product_id, warehouse_id, quantity) SELECT id, 1, 100 FROM products WHERE id IN (${SOAP}, ${TEA}, ${EGGS});
    INSERT INTO companies (id, group_name, name, company, phone, city) VALUES
      (${CUSTOMER}, 'c', 'Asif', 'Asif', '', ''), (${SUPPLIER}, 'c', 'Bilal', 'Bilal', '', ''), (${OTHER_SUPPLIER}, 'c', 'Chand', 'Chand', '', '');
    INSERT INTO accounts (a_id, a_title, a_balance, a_type) VALUES (${BANK}, 'Habib', 5000, 'bank');
    INSERT INTO expense_categories (id, code, name) VALUES (${RENT}, 'Premises', 'Premises');
  `);
  const rows = (sql: string, ...params: SqlValue[]) => db.prepare<SqlValue[], Values>(sql).all(...params);
  const number = (sql: string, ...params: SqlValue[]) =>
    Number(
      db
        .prepare(sql)
        .pluck()
        .get(...params) ?? 0,
    );
  return {
    db,
    exec,
    rows,
    number,
    write: (op: ErpWriteOp) => applyWrite(exec, op, USER),
    cash: () => number("SELECT a_balance FROM accounts WHERE a_type = 'cash'"),
    bank: () => number('SELECT a_balance FROM accounts WHERE a_id = ?', BANK),
    stock: (itemId: number) => number('SELECT quantity FROM warehouses_products WHERE product_id = ?', itemId),
    /** Posts a document and answers its handle. */
    async post(draft: LedgerDraft, source?: LedgerSource): Promise<LedgerSource> {
      await applyWrite(exec, { kind: 'postLedgerTxn', draft, source }, USER);
      const { table } = DOC_KINDS[draft.docKey];
      return { table, pk: number(`SELECT max(id) FROM ${table}`) };
    },
    /** Every row of every table, for comparing what was with what is. */
    everything: () =>
      Object.fromEntries(
        rows("SELECT name FROM sqlite_master WHERE type = 'table'").map(({ name }) => [
          name,
          rows(`SELECT * FROM "${name}"`),
        ]),
      ),
  };
}

export type TestShop = ReturnType<typeof openTestShop>;

let lastRef = 0;

/** A document paid in full in cash, unless told otherwise. */
export const draftOf = (docKey: LedgerDocKey, fields: Partial<LedgerDraft> = {}): LedgerDraft => ({
  docKey,
  type: docKey,
  ref: `REF-${++lastRef}`,
  date: '10/03/2025',
  partyId: docKey.startsWith('sale') || docKey === 'payment-in' ? CUSTOMER : SUPPLIER,
  items: docKey.startsWith('payment') ? [] : [{ itemId: SOAP, qty: 5, unitId: PIECE, price: 200 }],
  total: 1000,
  paymentMethod: 'cash',
  ...fields,
});

export const FAILING: SqlStatement = { sql: 'INSERT INTO sales (id) VALUES (NULL)' };
