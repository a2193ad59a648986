/*
 * Builds the forms that begin and end a cheque's life: one records it for a party, the other pays
 * it into a bank account or into cash. Both return a description with an onSubmit that starts a
 * books action and reports through notifyWhenDone. Adding also calls back to its caller, but only
 * once the write has succeeded.
 */
import { ReceiptRegular } from '@fluentui/react-icons';
import { PARTIES, createChequeAction, formatRs, getPartyName, settleChequeAction, todayStr } from '#data/books';
import { byName } from '#forms/choices';
import { notifyWhenDone } from '#kit';
import { AMOUNT, bankField, dateField, type MoneyForm } from '../common/forms';

export function addCheque(onAdded: () => void): MoneyForm {
  // Read once as the form is built, so the note about missing parties and the options of the
  // select agree with each other.
  const parties = byName(PARTIES);
  return {
    title: 'Add Cheque',
    subtitle: 'Record a received or issued cheque',
    icon: <ReceiptRegular />,
    note: parties.length > 0 ? undefined : 'There is no party yet. Add one under Party Details first.',
    primaryLabel: 'Add Cheque',
    successTitle: 'Cheque Added',
    successMessage: 'The cheque has been added to the open list.',
    fields: [
      {
        key: 'partyId',
        label: 'Party',
        type: 'select',
        options: parties,
        placeholder: 'Select a party',
        required: true,
        span: 2,
      },
      { key: 'ref', label: 'Cheque No', placeholder: 'CHQ-0000', maxLength: 17 },
      { ...AMOUNT, noNegative: true },
      // A cheque for the last instalment may be dated years ahead.
      { ...dateField(), required: false, problem: undefined },
      {
        key: 'direction',
        label: 'Direction',
        type: 'chips',
        options: [
          { value: 'in', label: 'Received' },
          { value: 'out', label: 'Issued' },
        ],
        value: 'in',
      },
    ],
    // The date isn't required, so an empty one is stored as today's. Any direction other than
    // 'out' is taken as received.
    async onSubmit({ partyId, ref, amount, date, direction }) {
      const party = Number(partyId);
      const way = direction === 'out' ? 'out' : 'in';
      const isDone = await notifyWhenDone(createChequeAction(date || todayStr(), party, way, Number(amount), ref), {
        title: 'Cheque added',
        body: `${getPartyName(party) || 'Party'} · ${formatRs(amount)}`,
      });
      // Waits for the outcome, so that a failed write doesn't run the callback. The same outcome
      // is returned to the form.
      if (isDone) onAdded();
      return isDone;
    },
  };
}

export const withdrawCheque = (id: number): MoneyForm => ({
  title: 'Withdraw Cheque',
  subtitle: 'Deposit this cheque and close it',
  icon: <ReceiptRegular />,
  accent: 'green',
  primaryLabel: 'Withdraw',
  successTitle: 'Cheque Withdrawn',
  successMessage: 'The cheque has been marked as closed.',
  fields: [
    {
      key: 'destination',
      label: 'Deposit To',
      type: 'chips',
      options: [
        { value: 'bank', label: 'Bank Account' },
        { value: 'cash', label: 'Cash In Hand' },
      ],
      value: 'bank',
    },
    { ...bankField(({ destination }) => destination !== 'cash'), implies: { destination: 'bank' }, span: 2 },
  ],
  onSubmit({ destination, bankAccountId }) {
    const toCash = destination === 'cash';
    // Both ways set the status to 'cleared', which moves the cheque to the closed tab. Only the
    // bank way passes an account, so one that was picked before switching to cash is ignored.
    const write = toCash
      ? settleChequeAction(id, 'cleared', 'cash')
      : settleChequeAction(id, 'cleared', 'bank', Number(bankAccountId));
    return notifyWhenDone(write, {
      title: 'Cheque withdrawn',
      body: `Deposited to ${toCash ? 'cash in hand' : 'bank'}`,
    });
  },
});
