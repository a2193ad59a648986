/*
 * Checks buildAccountingFile and documentsWithin against books that are opened anew for each test.
 * The tests post parties and sales through write, then compare the resulting text or the refs. The
 * expected values also rest on the parties that the test books bring along.
 */
import { execFileSync } from 'node:child_process';
import { beforeEach, describe, expect, it } from 'vitest';
import { PARTIES, write } from '#data/books';
import { openTestBooks } from '#data/books/testBooks';
import { findProgram } from '#platform/programs';
import { PIECE, SOAP } from '#shared/erp/write/testShop';
import { buildAccountingFile, documentsWithin } from './accounting';

beforeEach(async () => {
  await openTestBooks();
});

describe('the file for an accountant', () => {
  // With a party the sale is on credit and wholly open; with null it is paid in cash, has a
  // balance of 0 and an empty party name in the file.
  const sale = (date: string, ref: string, partyId: number | null) =>
    write({
      kind: 'postLedgerTxn',
      draft: {
        docKey: 'sale-invoices',
        type: 'Sale Invoice',
        ref,
        date,
        partyId,
        items: [{ itemId: SOAP, qty: 1, unitId: PIECE, price: 1250.5 }],
        total: 1250.5,
        balance: partyId ? 1250.5 : 0,
        paymentMethod: partyId ? 'credit' : 'cash',
      },
    });

  it('holds all parties and the documents of the period, and XML and tabs stay whole', async () => {
    await write({ kind: 'createParty', form: { name: "Salt & Pepper\t<'چائے'>\u0001", phone: '12\n3' } });
    const party = PARTIES.at(-1)?.id ?? 0;
    await sale('31/03/2026', 'OLD', null);
    await sale('01/04/2026', 'A&1', party);
    // Posted after A&1 but dated before the period, so it counts only towards the opening balance.
    // That must be 1250.5; a running balance in the order of posting would give 2501.
    await sale('31/03/2026', 'OLDER', party);
    await sale('05/07/2026', 'A-2', null);
    await sale('06/07/2026', 'NEW', null);

    const file = buildAccountingFile('Tally', '1/4/2026', '5/7/2026');
    // Drops the lines of the parties that come with the test books, so that the rest can be
    // compared whole.
    expect(file.replace(/ {2}<LEDGER NAME="(Asif|Bilal|Chand)".*\n/g, '')).toBe(`<?xml version="1.0" encoding="UTF-8"?>
<ENVELOPE software="Tally" from="1/4/2026" to="5/7/2026">
  <MASTERS>
  <LEDGER NAME="Salt &amp; Pepper &lt;&#39;چائے&#39;&gt; "><PHONE>12 3</PHONE><OPENINGBALANCE>1250.5</OPENINGBALANCE></LEDGER>
  </MASTERS>
  <VOUCHERS>
  <VOUCHER date="01/04/2026" type="Sale Invoice" ref="A&amp;1"><PARTY>Salt &amp; Pepper &lt;&#39;چائے&#39;&gt; </PARTY><AMOUNT>1250.5</AMOUNT><BALANCE>1250.5</BALANCE></VOUCHER>
  <VOUCHER date="05/07/2026" type="Sale Invoice" ref="A-2"><PARTY></PARTY><AMOUNT>1250.5</AMOUNT><BALANCE>0</BALANCE></VOUCHER>
  </VOUCHERS>
</ENVELOPE>
`);
    // Runs only where the program is installed. Malformed XML makes it exit with an error, on
    // which execFileSync throws.
    if (findProgram('xmllint')) execFileSync('xmllint', ['--noout', '-'], { input: file });

    const iif = buildAccountingFile('QuickBooks', '1/4/2026', '5/7/2026').split('\n');
    // Skips the heading and the three parties of the test books. The last empty text comes from
    // the newline that ends the file.
    expect(iif.slice(4)).toEqual([
      "CUST\tSalt & Pepper <'چائے'> \t\t12 3",
      '',
      '!TRNS\tTRNSTYPE\tDATE\tNAME\tAMOUNT\tDOCNUM',
      "TRNS\tSale Invoice\t01/04/2026\tSalt & Pepper <'چائے'> \t1250.5\tA&1",
      'TRNS\tSale Invoice\t05/07/2026\t\t1250.5\tA-2',
      '; Period 1/4/2026 to 5/7/2026',
      '',
    ]);
  });

  it.each([
    ['2026-04-01', '05/07/2026', ['OLD', 'MID']],
    ['01/04/2026', '', ['MID', 'NEW']],
    ['31/02/2026', '0/4/2026', ['OLD']],
  ])('from "%s" to "%s" has the documents %j', async (from, to, refs) => {
    // One sale before, one at the start and one after the periods above. In the third case OLD
    // stays and MID goes, so 0/4/2026 must act as an end before 01/04/2026.
    await sale('31/03/2026', 'OLD', null);
    await sale('01/04/2026', 'MID', null);
    await sale('06/07/2026', 'NEW', null);
    expect(documentsWithin(from, to).map(({ ref }) => ref)).toEqual(refs);
  });

  it('has an empty line where there are no parties or documents', async () => {
    await openTestBooks(({ db }) => db.exec('DELETE FROM companies'));
    expect(buildAccountingFile('Busy', '', '')).toContain('<MASTERS>\n\n  </MASTERS>\n  <VOUCHERS>\n\n  </VOUCHERS>\n');
    expect(buildAccountingFile('QuickBooks', '', '')).toMatch(/PHONE1\n\n\n!TRNS.*\n\n; Period {2}to \n$/);
  });
});
