import { formatRs, partyHistory, partyLedgerDelta, rowIdOf } from '#data/books';
import { billKindOf } from '#forms/bill/billKinds';
import { balanceColor, moneyColumn, textColumn } from '#forms/lists/columns';
import type { DocumentActions } from '#forms/storedDocuments';
import type { GridRow, ListColumn, ListTable } from '#kit';
import { normalizeLocalPhoneForOutput } from '#shared/phoneNumbers/phoneNumbers';
import type { GenericDoc } from '#shared/printing/toPrintDoc';
import type { LedgerTxnRow } from '#shared/records/documents';
import type { PartyRow } from '#shared/records/parties';
import { withoutDust } from '#shared/rules/amounts';
import { isPayment } from '#shared/rules/documentKinds';

/** A party's document, with the party's balance after it in the order of their dates. */
export interface StatementEntry {
  txn: LedgerTxnRow;
  balance: number;
}

/** What a document changes of the balance by its total, and by the money that came with it. */
function effectsOf(txn: LedgerTxnRow): { amount: number; paid: number; paidWord: string } {
  const amount = partyLedgerDelta({ ...txn, paid: isPayment(txn.docKey) ? txn.paid : 0 });
  const paidWord = billKindOf(txn.docKey).isReturn ? 'Refunded' : 'Paid';
  return { amount, paid: withoutDust(partyLedgerDelta(txn) - amount), paidWord };
}

/** The statement to hand to the party. Its lines add up to what is owed. Money that came with a bill has its own. */
export function printedStatementOf(party: PartyRow): GenericDoc {
  const documents = partyHistory(party.id).flatMap(({ txn }) => {
    const { date, type, ref } = txn;
    const { amount, paid, paidWord } = effectsOf(txn);
    const document = { date, name: `${type} ${ref}`.trim(), amount };
    return paid === 0 ? document : [document, { date, name: `${paidWord} with ${ref}`, amount: paid }];
  });
  return {
    docLabel: 'Party Statement',
    party: party.name,
    phone: normalizeLocalPhoneForOutput(party.phone),
    entries: [{ name: 'Opening Balance', amount: party.openingBalance }, ...documents],
    total: party.balance,
    currentBal: party.balance,
    partyGstin: party.gstin,
  };
}

export const TXN_COLUMNS: readonly ListColumn<StatementEntry>[] = [
  { key: 'date', label: 'Date', sortType: 'date', width: 110, value: ({ txn }) => txn.date },
  { key: 'type', label: 'Type', width: 120, value: ({ txn }) => txn.type },
  textColumn('ref', 'Ref No', 120, ({ txn }) => txn.ref),
  { ...moneyColumn('total', 'Total', 120, ({ txn }: StatementEntry) => txn.total), bold: true },
  {
    ...moneyColumn('balance', 'Balance', 120, ({ balance }: StatementEntry) => balance),
    color: ({ balance }) => balanceColor(balance),
  },
];

/** The line from which the balances of a printed or exported list go on. */
export function openingRow({ openingBalance }: PartyRow): GridRow {
  const amount = formatRs(openingBalance);
  return {
    id: 'opening',
    cells: { date: '', type: 'Opening Balance', ref: '', total: amount, balance: amount },
    sortVals: { total: openingBalance, balance: openingBalance },
  };
}

/** A row as the list is printed and exported, where its balances add up too. */
export function printedRows(row: GridRow, { txn, balance }: StatementEntry): GridRow[] {
  const { paid, paidWord } = effectsOf(txn);
  if (paid === 0) return [row];
  const withBalance = (one: GridRow, after: number): GridRow => ({
    ...one,
    cells: { ...one.cells, balance: formatRs(after) },
    sortVals: { ...one.sortVals, balance: after },
  });
  const total = Math.abs(paid);
  const money = {
    ...row,
    id: `${row.id}-paid`,
    cells: { ...row.cells, type: paidWord, total: formatRs(total) },
    sortVals: { ...row.sortVals, total },
  };
  return [withBalance(row, withoutDust(balance - paid)), withBalance(money, balance)];
}

export const statementTable = (party: PartyRow | undefined, documents: DocumentActions): ListTable<StatementEntry> => ({
  columns: TXN_COLUMNS,
  id: ({ txn }) => rowIdOf(txn),
  // The line break keeps a search from matching text across both fields, as nobody can type one.
  searchText: ({ txn }) => `${txn.type}\n${txn.ref}`,
  menu: ({ txn }) =>
    documents.menuOf(txn, {
      printed: party && (() => printedStatementOf(party)),
      deleteQuestion: {
        title: 'Delete transaction?',
        message: `This will remove ${txn.type} ${txn.ref} and reverse its effect on balances, stock and cash/bank. This cannot be undone.`,
      },
    }),
});
