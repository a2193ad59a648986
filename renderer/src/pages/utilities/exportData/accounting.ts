import { PARTIES, getPartyName, partyHistory, txnsBetween, type LedgerTxnRow, type PartyRow } from '#data/books';
import { escapeHtml } from '#shared/printing/escapeHtml';
import { LEDGER_DOC_KEYS } from '#shared/records/documents';
import { parseDisplayDate, parseDmy } from '#shared/rules/dates';

export const SOFTWARE = ['Tally', 'QuickBooks', 'Busy'] as const;
export type Software = (typeof SOFTWARE)[number];

/** The extension of each program's file. */
export const FILE_META: Record<Software, string> = { Tally: 'xml', QuickBooks: 'iif', Busy: 'xml' };

/** The shop's parties and the documents of a period, as the other program imports them. Dates are texts as typed. */
export function buildAccountingFile(software: Software, from: string, to: string): string {
  const documents = documentsWithin(from, to);
  const lines = software === 'QuickBooks' ? iifLines(documents, from, to) : xmlLines(documents, software, from, to);
  return `${lines.join('\n')}\n`;
}

/** The ledger documents from one day up to another, in the order of the ledger. A date that can't be read leaves its side open. */
export const documentsWithin = (from: string, to: string): LedgerTxnRow[] =>
  txnsBetween(LEDGER_DOC_KEYS, { from: dayOf(from), to: dayOf(to) }).sort((one, other) => one.id - other.id);

const dayOf = (text: string): number | undefined => parseDisplayDate(text)?.getTime();

/** What the party owed when the period began, so that its documents lead from there to what it owes at the end. */
function balanceBefore(from: string, { id, openingBalance }: PartyRow): number {
  const start = dayOf(from) ?? 0;
  return partyHistory(id).findLast(({ txn }) => parseDmy(txn.date) < start)?.balance ?? openingBalance;
}

function xmlLines(documents: readonly LedgerTxnRow[], software: string, from: string, to: string): string[] {
  const ledgers = PARTIES.map((party) => {
    const phone = `<PHONE>${xml(party.phone)}</PHONE>`;
    return `  <LEDGER NAME="${xml(party.name)}">${phone}<OPENINGBALANCE>${balanceBefore(from, party)}</OPENINGBALANCE></LEDGER>`;
  });
  const vouchers = documents.map(
    ({ date, type, ref, partyId, total, open = 0 }) =>
      `  <VOUCHER date="${xml(date)}" type="${xml(type)}" ref="${xml(ref)}"><PARTY>${xml(getPartyName(partyId))}</PARTY>` +
      `<AMOUNT>${total}</AMOUNT><BALANCE>${open}</BALANCE></VOUCHER>`,
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<ENVELOPE software="${xml(software)}" from="${xml(from)}" to="${xml(to)}">`,
    '  <MASTERS>',
    ...orEmptyLine(ledgers),
    '  </MASTERS>',
    '  <VOUCHERS>',
    ...orEmptyLine(vouchers),
    '  </VOUCHERS>',
    '</ENVELOPE>',
  ];
}

function iifLines(documents: readonly LedgerTxnRow[], from: string, to: string): string[] {
  const fields = (...values: (string | number)[]): string => values.map((value) => plain(String(value))).join('\t');
  return [
    fields('!CUST', 'NAME', 'BADDR1', 'PHONE1'),
    ...orEmptyLine(PARTIES.map(({ name, phone }) => fields('CUST', name, '', phone))),
    '',
    fields('!TRNS', 'TRNSTYPE', 'DATE', 'NAME', 'AMOUNT', 'DOCNUM'),
    ...orEmptyLine(
      documents.map(({ type, date, partyId, total, ref }) =>
        fields('TRNS', type, date, getPartyName(partyId), total, ref),
      ),
    ),
    plain(`; Period ${from} to ${to}`),
  ];
}

const orEmptyLine = (lines: string[]): string[] => (lines.length > 0 ? lines : ['']);

/** Tabs and line breaks would end a field or a record, and XML refuses the other characters. */
const plain = (text: string): string => text.replace(/[\p{Control}\p{Surrogate}\u2028\u2029\uFFFE\uFFFF]/gu, ' ');

const xml = (text: string): string => escapeHtml(plain(text));
