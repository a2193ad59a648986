/*
 * Shows a dialog for a conversion that needs an answer or a second look before it runs.
 * `questionsOf` decides which selects appear, `shortItemsOf` adds warnings about stock, and the
 * answers go to `convert` as ids when Convert is pressed.
 */
import { ArrowSwapRegular } from '@fluentui/react-icons';
import { BANK_ACCOUNTS, PARTIES, formatRs, onlyBankAccount, useFromBooks } from '#data/books';
import { byName } from '#forms/choices';
import { shortageOf } from '#forms/bill/stock';
import { ActionDialog, type ActionDialogField, type FieldValues, type DialogState } from '#kit';
import { CONVERSION_LABELS, convert, paidOn, questionsOf, shortItemsOf, type Conversion } from './conversions';

interface ConversionDialogProps extends DialogState {
  conversion: Conversion;
}

/** Asks for what a conversion lacks, then runs it. */
export function ConversionDialog({ conversion, ...frame }: ConversionDialogProps) {
  const { source, target } = conversion;
  const asks = questionsOf(source);
  // A hook must run at every drawing, so the condition stands inside it. Without the question
  // there is no need to sort the parties, and an empty list does.
  const parties = useFromBooks(() => (asks.partyId ? byName(PARTIES) : []), [asks.partyId], 'partyNames');
  const accounts = useFromBooks(() => byName(BANK_ACCOUNTS), [], 'bankNames');
  const fields: ActionDialogField[] = [];
  const notes: string[] = [];
  const select = { type: 'select', required: true, span: 2 } as const;

  if (asks.partyId) {
    fields.push({ ...select, key: 'partyId', label: 'Party', placeholder: 'Choose a party', options: parties });
    notes.push('It has no party any more, and isn’t paid yet. Choose who it is for.');
  }
  if (asks.bankAccountId) {
    fields.push({
      ...select,
      key: 'bankAccountId',
      label: 'Bank Account',
      placeholder: 'Choose an account',
      options: accounts,
      value: onlyBankAccount()?.id.toString(),
    });
    // With no account in the books the required select has nothing to offer, so the note sends the
    // user to add one first.
    const next =
      accounts.length > 0 ? 'Choose the account that received it.' : 'Add the account in Bank Accounts first.';
    notes.push(`${formatRs(paidOn(source))} was paid by bank. ${next}`);
  }

  const short = shortItemsOf(conversion);
  // A shortage adds a note but no field, and doesn't keep Convert from being pressed.
  if (short.length > 0) notes.push('This sells more than there is. To do so all the same, press Convert.');
  notes.push(...short.map((item) => `${shortageOf(item)}.`));

  // An empty choice must become undefined, as `Number('')` gives 0, which would pass for an id.
  const idOf = (text: string | undefined) => (text ? Number(text) : undefined);
  const submit = ({ partyId, bankAccountId }: FieldValues) =>
    convert(conversion, { partyId: idOf(partyId), bankAccountId: idOf(bankAccountId) });

  return (
    <ActionDialog
      {...frame}
      title={CONVERSION_LABELS[target]}
      subtitle={source.ref}
      icon={<ArrowSwapRegular />}
      maxWidth={440}
      note={notes.length > 0 && notes.map((text) => <div key={text}>{text}</div>)}
      fields={fields}
      primaryLabel="Convert"
      noSuccess
      onSubmit={submit}
    />
  );
}
