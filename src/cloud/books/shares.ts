// How much payments to a supplier have paid of each bill. Two tills can each pay the same bill in full. So the amount
// that a payment set against a bill is stored as it was sent, and counts only as far as the bill isn't paid yet.
import { decodePurchaseAllocations, encodePurchaseAllocations } from '#shared/erp/notes';
import { ALLOCATION_TOLERANCE } from '#shared/erp/write/payments';
import { num } from '#shared/records/values';
import type { CloudStore } from '../store';
import { Books, latestOf, type Row } from './books';

interface Share {
  payment: number;
  bill: number;
  party: number;
  asked: number;
  granted: number;
}

/** Stores the amounts that a payment's note sets against bills, or removes them. */
export function bookShares(books: Books, { id, fields }: Row, sign: 1 | -1): void {
  const asked = decodePurchaseAllocations(fields.note).filter((share) => share.id !== 0 && share.amt > 0);
  if (sign === -1) books.run('DELETE FROM shares WHERE payment = ?', id);
  for (const share of asked) {
    const named = books.issued('purchases', share.id);
    // The till may not have heard yet that another one has edited the bill.
    const bill = latestOf(books, named) ?? named;
    if (sign === 1)
      books.run(
        `INSERT INTO shares (payment, bill, party, asked) VALUES (?, ?, ?, ?)
          ON CONFLICT DO UPDATE SET asked = asked + excluded.asked`,
        ...[id, bill.id, num(fields.company_id), share.amt],
      );
    grantShares(books, bill.id);
  }
}

/** An edited bill is another record, and stays paid. */
export function passSharesOn(books: Books, before: Row, bill: Row): void {
  books.run('UPDATE shares SET bill = ? WHERE bill = ?', bill.id, before.id);
  grantShares(books, bill.id);
}

/**
 * Divides what a bill's own payments leave unpaid among the payments to the supplier, oldest first, and stamps every
 * record that changed.
 */
export function grantShares(books: Books, billId: number): void {
  const bill = books.live('purchases', billId);
  const supplier = liveParty(books, bill?.fields.supplier_id);
  let room = bill ? Math.abs(num(bill.fields.grand_total)) - bill.tally : 0;
  for (const share of books.query<Share>('SELECT * FROM shares WHERE bill = ? ORDER BY payment', billId)) {
    const hasRoom = room > ALLOCATION_TOLERANCE && liveParty(books, share.party) === supplier;
    const granted = hasRoom ? Math.min(share.asked, room) : 0;
    room -= granted;
    if (granted === share.granted) continue;
    books.run('UPDATE shares SET granted = ? WHERE payment = ? AND bill = ?', granted, share.payment, billId);
    books.restamp(share.payment);
  }
  books.restamp(billId);
}

/**
 * A deleted party counts as none. Tills that know of its deletion send 0 in its place, and records that came before it
 * still name it.
 */
const liveParty = (books: Books, id: unknown): number => (books.has('companies', id) ? num(id) : 0);

/**
 * Stamps the bills of a deleted supplier and the payments that have shares in them. A till matches the two by their
 * supplier. One that had fetched only one of them before the deletion would get the other under no supplier.
 */
export function restampSharesOf(books: Books, party: Row): void {
  for (const { bill, payment } of books.query<Share>('SELECT * FROM shares WHERE party = ?', party.id)) {
    books.restamp(bill);
    books.restamp(payment);
  }
}

const BILLS_OF_GONE_SUPPLIERS = `SELECT DISTINCT shop, bill FROM shares JOIN records ON records.id = bill
  WHERE NOT EXISTS (SELECT 1 FROM records AS supplier WHERE supplier.id = party AND NOT supplier.gone)`;

/**
 * Earlier versions lost what payments had paid of a bill when its supplier was deleted. In a file of theirs, this divides
 * those payments anew, once, and has every till fetch them with their bills.
 */
export function mendShares(store: CloudStore, now: number): void {
  if (store.pragma('user_version', { simple: true }) !== 0) return;
  const mend = store.transaction(() => {
    for (const { shop, bill } of store.prepare<[], { shop: number; bill: number }>(BILLS_OF_GONE_SUPPLIERS).all()) {
      const books = new Books(store, shop, now);
      grantShares(books, bill);
      for (const { payment } of books.query<Share>('SELECT * FROM shares WHERE bill = ?', bill)) books.restamp(payment);
    }
    store.pragma('user_version = 1');
  });
  mend();
}

export const grantedOf = (books: Books, bill: Row): number =>
  books.query<{ sum: number }>('SELECT total(granted) AS sum FROM shares WHERE bill = ?', bill.id)[0]?.sum ?? 0;

/** A payment's note with the shares that it was granted. A note of any other sort stays as it is. */
export function noteOf(books: Books, { id, fields }: Row): unknown {
  if (decodePurchaseAllocations(fields.note).length === 0) return fields.note ?? null;
  const shares = books.query<Share>('SELECT * FROM shares WHERE payment = ? AND granted > 0 ORDER BY rowid', id);
  return encodePurchaseAllocations(shares.map(({ bill, granted }) => ({ id: bill, amt: granted })));
}
