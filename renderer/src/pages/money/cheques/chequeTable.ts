/*
 * Sorts cheques into the open and closed tabs, adds up the open ones, and describes the cheque
 * list with its row menus. The status drives it all: it picks the tab, decides whether an amount
 * counts in the totals, and selects the next steps that a row offers. Withdrawing needs a dialog,
 * so the caller passes it in, while bouncing and reopening are written directly from here.
 */
import { getPartyName, removeChequeAction, settleChequeAction, type ChequeRow, type ChequeStatus } from '#data/books';
import type { Rights } from '#data/rights/rights';
import { DATE_COLUMN, textColumn } from '#forms/lists/columns';
import { TONES, notifyWhenDone, type ListColumn, type ListTable, type RowMenuItem } from '#kit';
import { balanceOrNothing } from '#shared/rules/balances';
import { goesOut, signedColumn } from '../common/columns';

export type ChequeTab = 'open' | 'closed';

/**
 * Cleared and bounced cheques both count as closed, so a bounced one is reopened from the closed
 * tab.
 */
export const tabOf = ({ status }: ChequeRow): ChequeTab => (status === 'open' ? 'open' : 'closed');

/** The amounts that the open cheques will bring in and take out. */
export function openTotals(cheques: readonly ChequeRow[]): { received: number; issued: number; net: number } {
  // Amounts are summed by direction. With 5,000 and 1,000 received, 2,000 issued and a bounced
  // 3,000, in is 6,000 and out is 2,000, so 4,000 goes to balanceOrNothing; the bounced cheque is
  // skipped.
  const sums = { in: 0, out: 0 };
  for (const { status, direction, amount } of cheques) if (status === 'open') sums[direction] += amount;
  return { received: sums.in, issued: sums.out, net: balanceOrNothing(sums.in - sums.out) };
}

const STATUS_LABELS: Record<ChequeStatus, string> = { open: 'Open', cleared: 'Cleared', bounced: 'Bounced' };

const CHEQUE_COLUMNS: ListColumn<ChequeRow>[] = [
  DATE_COLUMN,
  textColumn('party', 'Party', 170, ({ partyId }) => getPartyName(partyId)),
  textColumn('ref', 'Cheque No', 130, ({ ref }) => ref),
  textColumn('type', 'Type', 110, (cheque) => (goesOut(cheque) ? 'Issued' : 'Received')),
  textColumn('status', 'Status', 100, ({ status }) => STATUS_LABELS[status]),
  signedColumn<ChequeRow>(goesOut),
];

const markBounced = (id: number) =>
  notifyWhenDone(settleChequeAction(id, 'bounced'), { title: 'Cheque marked as bounced', intent: 'warning' });
const reopenCheque = (id: number) => notifyWhenDone(settleChequeAction(id, 'open'), 'Cheque reopened');

export function chequeTable(can: Rights['can'], withdraw: (id: number) => void): ListTable<ChequeRow> {
  // Keyed by every ChequeStatus, so a status added to the type won't compile until its steps are
  // given here. A cleared cheque has none and can't be reopened from this menu.
  const nextSteps = (id: number): Record<ChequeStatus, RowMenuItem[]> => ({
    open: [
      { label: 'Withdraw', onClick: () => withdraw(id) },
      { label: 'Mark Bounced', onClick: () => void markBounced(id) },
    ],
    bounced: [{ label: 'Reopen', onClick: () => void reopenCheque(id) }],
    cleared: [],
  });
  return {
    columns: CHEQUE_COLUMNS,
    id: ({ id }) => id,
    // A cheque holds only the party's id, so the name is looked up to make it searchable.
    searchText: ({ partyId, ref }) => `${getPartyName(partyId)} ${ref}`,
    // Editing and deleting are separate rights, so a row may offer either part alone. With neither
    // the menu is empty.
    menu: ({ id, status }) => [
      ...(can('cashbank', 'edit') ? nextSteps(id)[status] : []),
      ...(can('cashbank', 'delete')
        ? [{ label: 'Delete', color: TONES.red, onClick: () => void removeChequeAction(id) }]
        : []),
    ],
  };
}
