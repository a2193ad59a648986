/*
 * Shows the cash total above the entries behind it, and opens the dialogs that adjust the cash or
 * deposit it in a bank. Total and entries are read from the books through useFromBooks, so the
 * page doesn't pass results from a dialog back to the list. Both dialogs go through the same show
 * function and appear where {dialog} is rendered.
 */
import { Button } from '@fluentui/react-components';
import { ArrowSwapRegular } from '@fluentui/react-icons';
import { CASH_TXNS, formatRs, getCashInHand, removeMoneyTxnAction, useFromBooks, type CashTxnRow } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { DATE_COLUMN, textColumn } from '#forms/lists/columns';
import {
  FAB_CLEARANCE,
  SummaryCard,
  SummaryListPage,
  usePhoneMenu,
  notifyWhenDone,
  useDialog,
  type ListColumn,
} from '#kit';
import { goesOut, signedColumn, type StatementKind } from '../common/columns';
import { formDialog } from '../common/dialogs';
import { Statement } from '../common/RecordList';
import { AdjustCashDialog, depositToBank } from './cashForms';

const CASH_COLUMNS: ListColumn<CashTxnRow>[] = [
  DATE_COLUMN,
  textColumn('type', 'Type', 130, ({ type }) => type),
  textColumn('desc', 'Description', 220, ({ desc }) => desc),
  signedColumn<CashTxnRow>(goesOut),
];

const CASH_STATEMENT: StatementKind<CashTxnRow> = {
  columns: CASH_COLUMNS,
  // Used twice by statementTable: in the search text after the type, and in the "View" message
  // before the amount.
  secondText: ({ desc }) => desc,
  remove: (id) => notifyWhenDone(removeMoneyTxnAction(id), 'Adjustment deleted'),
};

/** The cash that the shop holds, and every entry that it is made of. */
export function CashInHandPage() {
  // This keeps the formatted text and not the number, so 'roundOff' is named beside the entries.
  // The rows below are kept as plain data and name only 'cashTxns'.
  const cash = useFromBooks(() => formatRs(getCashInHand()), [], 'cashTxns', 'roundOff');
  const entries = useFromBooks(() => [...CASH_TXNS], [], 'cashTxns');
  // One right covers both the adjustment and the deposit, in the page's buttons, in the phone menu
  // and in the offer for a first entry.
  const mayAdd = usePermissions().can('cashbank', 'add');
  const { show, dialog } = useDialog();
  // This dialog is a component with state of its own, so it takes the frame directly. The deposit
  // is only a form description and needs formDialog around it.
  const adjust = { label: 'Adjust Cash', onAdd: () => show((frame) => <AdjustCashDialog {...frame} />) };
  const deposit = {
    key: 'cash-to-bank',
    label: 'Cash to Bank',
    icon: <ArrowSwapRegular />,
    onClick: () => show(formDialog(depositToBank())),
  };
  // A hook must run on every render, so the right is checked inside the argument: without it the
  // menu gets an empty list.
  usePhoneMenu(mayAdd ? [deposit] : []);

  return (
    <>
      <SummaryListPage
        title="Cash In Hand"
        extraActions={
          mayAdd && (
            <Button appearance="subtle" icon={deposit.icon} onClick={deposit.onClick}>
              {deposit.label}
            </Button>
          )
        }
        addLabel={adjust.label}
        onAdd={mayAdd ? adjust.onAdd : undefined}
        summary={<SummaryCard label="Cash In Hand" value={cash} />}
      >
        <Statement
          kind={CASH_STATEMENT}
          entries={entries}
          title="Cash Adjustments"
          listTitle="Cash Adjustments"
          emptyText="No cash adjustments yet"
          first={mayAdd ? adjust : undefined}
          listBottomSpace={FAB_CLEARANCE}
        />
      </SummaryListPage>
      {dialog}
    </>
  );
}
