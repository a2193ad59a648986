/*
 * Opens one of five quick forms and shows the record that it hands over as JSON. A single name in
 * the state tells which form is open, so two can't be open together. Every form gets its handlers
 * from the same function.
 */
import { useState } from 'react';
import { Button } from '@fluentui/react-components';
import { AddCategoryDialog, AddTaxDialog, AddUnitDialog, BankAccountFormDialog } from '#forms/quickAdd/smallForms';
import { later } from './DialogPage';

/**
 * Its opening amount is below zero while its balance is above, so the edit form has to cope with
 * both signs.
 */
const OVERDRAWN = { id: 7, name: 'Meezan', accountNo: 'PK36', opening: -250.5, balance: 900 };

/** The quick forms, and what each hands over. A record with the word "twice" in it is refused. */
export function QuickAddPage() {
  const [open, setOpen] = useState<string>();
  const [saved, setSaved] = useState('');
  const shownBy = (name: string) => ({
    open: open === name,
    onOpenChange: () => setOpen(undefined),
    onSave: async (record: unknown) => {
      await later();
      const text = JSON.stringify(record);
      // The whole JSON text is searched, so the word counts in whichever field it stands. Throwing
      // comes before the record is shown, so the output keeps the last accepted one.
      if (text.includes('twice')) throw new Error('That one is there already.');
      setSaved(text);
      return true;
    },
  });
  return (
    <>
      {['Category', 'Unit', 'Tax', 'New account', 'Edit account'].map((name) => (
        <Button key={name} onClick={() => setOpen(name)}>
          {name}
        </Button>
      ))}
      <output>{saved}</output>
      <AddCategoryDialog {...shownBy('Category')} />
      <AddUnitDialog {...shownBy('Unit')} />
      <AddTaxDialog {...shownBy('Tax')} />
      <BankAccountFormDialog {...shownBy('New account')} />
      <BankAccountFormDialog {...shownBy('Edit account')} editing={OVERDRAWN} />
    </>
  );
}
