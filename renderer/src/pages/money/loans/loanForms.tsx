/*
 * Builds the forms that open a loan, charge it and pay it off. Each is plain data with a submit
 * handler, which turns the typed texts into numbers and returns the outcome of the write to the
 * dialog. Charges and payments are both posted by `postLoanTxnAction` and differ in their kind.
 */
import { BuildingBankRegular, MoneyRegular, ReceiptRegular } from '@fluentui/react-icons';
import { createLoanAccountAction, formatRs, postLoanTxnAction, type LoanAccountRow } from '#data/books';
import { notifyWhenDone } from '#kit';
import { AMOUNT, MOVED_AMOUNT, bankField, dateField, type MoneyForm } from '../common/forms';

/**
 * Uses `AMOUNT` and not `MOVED_AMOUNT`, so the check for more than 0 that charges and payments
 * have doesn't apply here.
 */
export const addLoan = (onAdded: () => void): MoneyForm => ({
  title: 'Add Loan Account',
  subtitle: 'Record a new loan or credit line',
  icon: <BuildingBankRegular />,
  primaryLabel: 'Add Loan',
  successTitle: 'Loan Account Added',
  successMessage: 'The loan account has been created.',
  fields: [
    {
      key: 'name',
      label: 'Lender / Name',
      required: true,
      placeholder: 'e.g. Equipment Loan — HBL',
      span: 2,
      maxLength: 20,
    },
    {
      ...AMOUNT,
      label: 'Loan Amount',
      noNegative: true,
      span: 2,
      hint: 'This is what you owe. Add the money that you got under Bank Accounts or Cash In Hand.',
    },
  ],
  async onSubmit({ name = '', amount }) {
    const write = createLoanAccountAction(name, Number(amount));
    const isDone = await notifyWhenDone(write, { title: 'Loan account added', body: name });
    // `onAdded` must wait for the write: after a failed one there is no new loan to go on with.
    if (isDone) onAdded();
    return isDone;
  },
});

export const addCharges = ({ id, name }: LoanAccountRow): MoneyForm => ({
  title: 'Add Charges',
  subtitle: name,
  icon: <ReceiptRegular />,
  accent: 'amber',
  primaryLabel: 'Add Charges',
  successTitle: 'Charges Added',
  successMessage: 'The charge has been added to the loan ledger.',
  fields: [
    {
      key: 'chargeType',
      label: 'Charge Type',
      type: 'select',
      options: ['Interest', 'Processing Fee', 'Penalty'],
      value: 'Interest',
    },
    MOVED_AMOUNT,
    dateField(),
  ],
  // The kind is always `charge`, and the chosen type becomes the entry's text. Interest of 500 is
  // posted as `charge`, `Interest`, 500 and the date, with no method or bank account.
  onSubmit: ({ chargeType = 'Interest', amount, date }) =>
    notifyWhenDone(postLoanTxnAction(id, 'charge', chargeType, Number(amount), date), {
      title: 'Charges added',
      body: `${chargeType} · ${formatRs(amount)}`,
    }),
});

export const makePayment = ({ id, name }: LoanAccountRow): MoneyForm => ({
  title: 'Make Payment',
  subtitle: name,
  icon: <MoneyRegular />,
  accent: 'green',
  primaryLabel: 'Make Payment',
  successTitle: 'Payment Made',
  successMessage: 'The loan balance has been reduced.',
  fields: [
    MOVED_AMOUNT,
    {
      key: 'account',
      label: 'Payment Account',
      type: 'select',
      options: [
        { value: 'cash', label: 'Cash' },
        { value: 'bank', label: 'Bank' },
      ],
      value: 'cash',
    },
    { ...bankField(({ account }) => account === 'bank'), implies: { account: 'bank' } },
    dateField(),
  ],
  onSubmit({ amount, account, bankAccountId, date }) {
    // Anything other than `bank` counts as cash.
    const method = account === 'bank' ? 'bank' : 'cash';
    // A bank account can be filled in although cash is chosen, since a shop's single account is
    // preselected. Dropping it keeps a cash payment from naming an account: `cash` with account 3
    // gives `undefined`, and `bank` with account 3 gives 3.
    const bank = method === 'bank' ? Number(bankAccountId) : undefined;
    return notifyWhenDone(postLoanTxnAction(id, 'payment', 'Payment', Number(amount), date, method, bank), {
      title: 'Payment made',
      body: `${formatRs(amount)} from ${method}`,
    });
  },
});
