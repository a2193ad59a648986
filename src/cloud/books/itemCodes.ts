// The codes by which a scan finds an item besides its own code: that of its box, and the extra ones. Two tills may each
// give one code to another item. It then stands for the item that had it first, until that gives it up.
import { codeKey, codesOfItem } from '#shared/rules/itemCodes';
import { codesInRecord } from '#shared/sync/itemCodes';
import type { CloudStore } from '../store';
import { Books, type Fields, type Row } from './books';

/** A lower `id` tells who had the code first. */
export const ITEM_CODES_SCHEMA = `
  CREATE TABLE IF NOT EXISTS item_codes (
    id INTEGER PRIMARY KEY,
    shop INTEGER NOT NULL,
    code TEXT NOT NULL,
    item INTEGER NOT NULL,
    UNIQUE (shop, code, item)
  );
  CREATE INDEX IF NOT EXISTS item_codes_item ON item_codes (item);
`;

interface ItemCode {
  code: string;
  item: number;
}

/** The other items that have this code for their box or as an extra one, or wait for it. */
export const othersWithCode = (books: Books, code: string, ownId = 0): number[] =>
  books
    .query<ItemCode>('SELECT * FROM item_codes WHERE shop = ? AND code = ?', books.shop, codeKey(code))
    .map(({ item }) => item)
    .filter((item) => item !== ownId);

/** Notes the codes that an item has now, and answers those that it had before. */
export function noteCodes(books: Books, { id, gone, fields }: Row): string[] {
  const { boxBarcode, altBarcodes } = codesInRecord(fields);
  const codes = new Set(gone ? [] : codesOfItem({ boxBarcode, altBarcodes }).map(codeKey));
  const known = books.query<ItemCode>('SELECT * FROM item_codes WHERE item = ?', id).map(({ code }) => code);
  const freed = known.filter((code) => !codes.has(code));
  for (const code of freed) books.run('DELETE FROM item_codes WHERE item = ? AND code = ?', id, code);
  for (const code of codes)
    books.run('INSERT OR IGNORE INTO item_codes (shop, code, item) VALUES (?, ?, ?)', books.shop, code, id);
  return freed;
}

interface TakenCode {
  code: string;
  /** The name of the item that has it. */
  by: string;
}

const TAKEN_CODES = `SELECT own.code, holder.fields ->> '$.name' AS by
  FROM item_codes AS own CROSS JOIN records AS holder ON holder.id = coalesce(
    (SELECT id FROM records WHERE shop = own.shop AND kind = 'products' AND name = own.code COLLATE NOCASE AND id <> own.item),
    (SELECT item FROM item_codes AS first WHERE first.shop = own.shop AND first.code = own.code AND first.id < own.id
      ORDER BY first.id LIMIT 1))
  WHERE own.item = ?`;

/** An item's codes without those that another item has, which stand in a list of their own. */
export function freeCodes(books: Books, { id, fields }: Row): Fields {
  const taken = books.query<TakenCode>(TAKEN_CODES, id);
  if (taken.length === 0) return {};
  const { boxBarcode = '', altBarcodes = [] } = codesInRecord(fields);
  const isFree = (code: string): boolean => taken.every((one) => one.code !== codeKey(code));
  return {
    taken_codes: taken,
    barcodes: altBarcodes.filter(isFree).join('\n'),
    ...(isFree(boxBarcode) ? {} : { box_barcode: null }),
  };
}

/** Notes the codes in the file of an earlier version, and has the tills fetch the items that share one. */
export function noteStoredCodes(store: CloudStore, now: number): void {
  if (Number(store.pragma('user_version', { simple: true })) >= 2) return;
  const note = store.transaction(() => {
    for (const { shop } of store.prepare<[], { shop: number }>('SELECT account_id AS shop FROM shops').all()) {
      const books = new Books(store, shop, now);
      const items = books.where("list = 'products' ORDER BY id");
      for (const item of items) noteCodes(books, item);
      for (const item of items) if ('taken_codes' in freeCodes(books, item)) books.restamp(item.id);
    }
    store.pragma('user_version = 2');
  });
  note();
}
