/*
 * Configures the shared accounts screen for bank accounts: which records it lists, what it shows
 * of each, and which actions it offers. The actions receive the chosen account and a show
 * function, and open their dialogs through it. Adding, editing and deleting have their own helpers
 * below, while money movements use the form builders from bankForms.
 */
import { AddRegular, ArrowSwapRegular, DeleteRegular, EditRegular, SubtractRegular } from '@fluentui/react-icons';
import {
  BANK_ACCOUNTS,
  BANK_TXNS,
  createBankAccountAction,
  deleteBankAccountAction,
  formatRs,
  updateBankAccountAction,
  type BankAccountRow,
  type BankTxnRow,
} from '#data/books';
import { balanceColor } from '#forms/lists/columns';
import { BankAccountFormDialog, type BankAccountForm } from '#forms/quickAdd/smallForms';
import { ConfirmDialog, TONES, type ShowDialog } from '#kit';
import { changesOf } from '#shared/records/changes';
import { AccountsScreen, type AccountKind } from '../common/AccountsScreen';
import { formDialog } from '../common/dialogs';
import { adjustMoney, transfer } from './bankForms';
import { BANK_ACCOUNT_TABLE, BANK_STATEMENT, printedBankStatement } from './bankTables';

/** The shop's bank accounts, and all that went into and out of each. */
export const BankAccountsPage = () => <AccountsScreen kind={BANKS} />;

/**
 * The page component above refers to this before it is defined. That works because the component's
 * body runs only when it is rendered.
 */
const BANKS: AccountKind<BankAccountRow, BankTxnRow> = {
  title: 'Bank Accounts',
  intent: 'bank-account',
  // A function, so the list is read at each call and not once when the module loads.
  accounts: () => BANK_ACCOUNTS,
  table: BANK_ACCOUNT_TABLE,
  balanceColor,
  nameLabel: 'Account Name',
  searchPlaceholder: 'Search bank account',
  emptyText: 'No bank accounts found',
  hint: 'Select a bank account to view its transactions',
  addLabel: 'Add Bank Account',
  add: addAccount,
  printLabel: 'Print Bank Details',
  printed: printedBankStatement,
  actions: (account, show) => ({
    add: [
      {
        key: 'add',
        label: 'Add Money',
        short: 'Add',
        look: 'quiet',
        icon: <AddRegular />,
        // Adding and reducing share one form builder, and the direction is the only difference
        // between the two calls.
        onClick: () => show(formDialog(adjustMoney(account, 'in'))),
      },
      {
        key: 'reduce',
        label: 'Reduce Money',
        short: 'Reduce',
        look: 'quiet',
        icon: <SubtractRegular />,
        onClick: () => show(formDialog(adjustMoney(account, 'out'))),
      },
      {
        key: 'transfer',
        label: 'Bank to Cash',
        tooltip: 'Bank to Cash Transfer',
        look: 'quiet',
        icon: <ArrowSwapRegular />,
        onClick: () => show(formDialog(transfer(account))),
      },
    ],
    edit: [
      { key: 'edit', label: 'Edit', look: 'icon', icon: <EditRegular />, onClick: () => editAccount(show, account) },
    ],
    delete: [
      {
        key: 'delete',
        label: 'Delete',
        look: 'icon',
        icon: <DeleteRegular />,
        color: TONES.red,
        onClick: () => deleteAccount(show, account),
      },
    ],
  }),
  // The balance takes its colour from the same function as the list, so an account looks alike in
  // both places.
  figures: ({ balance, accountNo, opening }) => [
    { label: 'Balance', value: formatRs(balance), color: balanceColor(balance) },
    { label: 'Account No', value: accountNo, isText: true },
    { label: 'Opening', value: formatRs(opening) },
  ],
  statement: BANK_STATEMENT,
  statementTitle: 'Bank Statement',
  // An account with no transactions has no entry under its id, and gets an empty statement.
  entries: (id) => BANK_TXNS[id] ?? [],
};

/**
 * Tells the screen about the new account only once it has been stored. The result also goes back
 * to the dialog, so a failed save is not taken for a success.
 */
function addAccount(show: ShowDialog, onAdded: () => void): void {
  const save = async ({ name, accountNo, opening }: BankAccountForm): Promise<boolean> => {
    const isDone = await createBankAccountAction(name, accountNo, opening);
    if (isDone) onAdded();
    return isDone;
  };
  // The dialog is passed as a function of its frame, so show can supply the props that open and
  // close it.
  show((frame) => <BankAccountFormDialog {...frame} onSave={save} />);
}

function editAccount(show: ShowDialog, account: BankAccountRow): void {
  // The typed values are set against the account as it was when the dialog opened, and the result
  // of that comparison is what gets written.
  const save = ({ name, accountNo, opening }: BankAccountForm): Promise<boolean> =>
    updateBankAccountAction(account.id, changesOf(account, { name, accountNo, opening }));
  show((frame) => <BankAccountFormDialog {...frame} editing={account} onSave={save} />);
}

/**
 * Warns about money that is still in the account. The test is for exactly 0, so an overdrawn
 * balance is mentioned too. The figure is the one at the time the dialog opens, and an account
 * without a name is called "this account".
 */
function deleteAccount(show: ShowDialog, { id, name, balance }: BankAccountRow): void {
  // The money goes from the balance sheet with its account.
  const money = balance === 0 ? '' : `Its balance is ${formatRs(balance)}. `;
  show((frame) => (
    <ConfirmDialog
      {...frame}
      icon="trash"
      title="Delete bank account?"
      message={`${money}This will remove ${name || 'this account'} and cannot be undone.`}
      onConfirm={() => deleteBankAccountAction(id)}
    />
  ));
}
