/*
 * Holds the two ways to change cash in hand from its own page: a correction, and a deposit into a
 * bank account. The correction is a dialog that keeps what is typed in its own state and checks
 * the amount itself before it writes. The deposit is a form description whose checks belong to its
 * fields, so its onSubmit goes straight to the transfer.
 */
import { useState } from 'react';
import { Field, Input, Radio, RadioGroup } from '@fluentui/react-components';
import { ArrowSwapRegular } from '@fluentui/react-icons';
import { formatRs, getBankAccountById, moneyTransferAction, postCashTxnAction, type MoneyDirection } from '#data/books';
import { DecimalBox, FormDialog, afterSign, notifyWhenDone, type DialogState } from '#kit';
import { MOVED_AMOUNT, movedProblem, bankField, type MoneyForm } from '../common/forms';

/** Corrects cash in hand by what was counted too much or too little. */
export function AdjustCashDialog(frame: DialogState) {
  const [direction, setDirection] = useState<MoneyDirection>('in');
  const [amount, setAmount] = useState('');
  const [description, setDescription] = useState('');
  const [problem, setProblem] = useState<string>();

  const saveAdjust = async (): Promise<boolean> => {
    // An empty box gets its own message, and any other text is judged by movedProblem. The result
    // is stored even when it is undefined, which clears an earlier message.
    const found = amount ? movedProblem(amount) : 'Amount is required';
    setProblem(found);
    // Leaves before the write, so a refused amount never reaches the books.
    if (found) return false;
    // The direction is passed beside the amount, not as a sign. A description of blanks only is
    // stored as 'Cash adjustment'.
    return postCashTxnAction(Number(amount), direction, description.trim() || 'Cash adjustment');
  };

  return (
    <FormDialog
      {...frame}
      title="Adjust Cash In Hand"
      maxWidth={440}
      primaryLabel="Save"
      entered={[direction, amount, description]}
      onSubmit={saveAdjust}
    >
      <Field label="Adjustment">
        <RadioGroup
          layout="horizontal"
          value={direction}
          onChange={(_, { value }) => setDirection(value === 'in' ? 'in' : 'out')}
        >
          <Radio value="in" label="Add Cash" />
          <Radio value="out" label="Reduce Cash" />
        </RadioGroup>
      </Field>
      <Field label="Amount" required validationMessage={problem}>
        <DecimalBox
          {...afterSign('Rs')}
          value={amount}
          onType={(text) => {
            setAmount(text);
            // The message belongs to the text that was refused, so it goes at the next change and
            // is worked out anew on submit.
            setProblem(undefined);
          }}
        />
      </Field>
      <Field label="Description">
        <Input
          placeholder="Reason for adjustment"
          value={description}
          onChange={(_, { value }) => setDescription(value)}
        />
      </Field>
    </FormDialog>
  );
}

export const depositToBank = (): MoneyForm => ({
  title: 'Cash to Bank Deposit',
  icon: <ArrowSwapRegular />,
  accent: 'amber',
  primaryLabel: 'Deposit',
  successTitle: 'Deposit Complete',
  successMessage: 'Amount moved from cash in hand to the selected bank account.',
  fields: [bankField(() => true), MOVED_AMOUNT],
  onSubmit({ bankAccountId, amount }) {
    // Converted once, because both the transfer and the look-up of the name for the toast need the
    // id as a number.
    const account = Number(bankAccountId);
    return notifyWhenDone(moneyTransferAction(account, 'cashToBank', Number(amount)), {
      title: 'Deposited to bank',
      body: `${formatRs(amount)} → ${getBankAccountById(account)?.name ?? ''}`,
    });
  },
});
