/*
 * Builds the forms for two ways of changing a bank account's money: a correction by hand, in or
 * out, and a move to cash in hand. Each function takes the account's row, keeps its id and name
 * for later, and returns a form description. Nothing is written until onSubmit runs; it starts the
 * books action and hands the promise to notifyWhenDone along with the toast.
 */
import { AddCircleRegular, ArrowSwapRegular, SubtractCircleRegular } from '@fluentui/react-icons';
import {
  formatRs,
  moneyTransferAction,
  postBankTxnAction,
  todayStr,
  type BankAccountRow,
  type MoneyDirection,
} from '#data/books';
import { notifyWhenDone } from '#kit';
import { MOVED_AMOUNT, type MoneyForm } from '../common/forms';

/**
 * The toast stands apart from look, because look is spread into the form as it is.
 */
const BY_HAND = {
  in: {
    toast: 'Money added',
    look: {
      title: 'Add Money',
      icon: <AddCircleRegular />,
      accent: 'green',
      primaryLabel: 'Add',
      successTitle: 'Money Added',
    },
  },
  out: {
    toast: 'Money reduced',
    look: {
      title: 'Reduce Money',
      icon: <SubtractCircleRegular />,
      accent: 'red',
      primaryLabel: 'Reduce',
      successTitle: 'Money Reduced',
    },
  },
} as const;

/** Money that is put into an account or taken out of it by hand. */
export function adjustMoney({ id, name }: BankAccountRow, direction: MoneyDirection): MoneyForm {
  const { toast, look } = BY_HAND[direction];
  return {
    ...look,
    subtitle: name,
    successMessage: 'The account balance has been updated.',
    fields: [
      { ...MOVED_AMOUNT, span: 2 },
      { key: 'remarks', label: 'Remarks', type: 'textarea', placeholder: 'Reason / note (optional)' },
    ],
    // The direction goes along as its own argument and not as a sign on the amount. A remark of
    // blanks only is trimmed to nothing and stored as 'ADJ'.
    onSubmit: ({ amount, remarks = '' }) =>
      notifyWhenDone(postBankTxnAction(id, Number(amount), direction, remarks.trim() || 'ADJ'), {
        title: toast,
        body: `${formatRs(amount)} · ${name}`,
      }),
  };
}

export const transfer = ({ id, name }: BankAccountRow): MoneyForm => ({
  title: 'Bank to Cash Transfer',
  subtitle: name,
  icon: <ArrowSwapRegular />,
  accent: 'amber',
  primaryLabel: 'Transfer',
  successTitle: 'Transfer Complete',
  successMessage: 'Amount moved from bank to cash in hand.',
  fields: [
    { ...MOVED_AMOUNT, span: 2 },
    // A transfer is always stored with the present time, so its date can't be chosen.
    { key: 'date', label: 'Date', type: 'readonly', value: todayStr() },
  ],
  onSubmit: ({ amount }) =>
    notifyWhenDone(moneyTransferAction(id, 'bankToCash', Number(amount)), {
      title: 'Transferred to cash',
      body: `${formatRs(amount)} from ${name}`,
    }),
});
