/*
 * Builds the dialogs that add a category, brand, tax rate, unit or bank account, the last of which
 * can also edit one. Each describes its boxes as `ActionDialogField`s and leaves the drawing to
 * `ActionDialog`, which hands the typed texts to `onSubmit` by field key. The dialog makes a
 * record of them and passes it to the caller's `onSave`, whose answer goes back to `ActionDialog`.
 * Nothing is stored here.
 */
import { ActionDialog, type ActionDialogField, type SaveRecord, type DialogState } from '#kit';
import { tidyName } from '#shared/rules/sameName';
import { moneyProblem } from '#shared/rules/typedFigures';
import type { TaxRate } from '#shared/settings/settings';
import { takenName } from '../takenNames';

// Small forms for something that is missing in the middle of a bill.

interface SmallFormProps<Record> extends DialogState {
  onSave: SaveRecord<Record>;
}

/**
 * Spread after the caller's props, so these values win; a dialog that needs others, as the one for
 * bank accounts, sets them after this spread.
 */
const SMALL = { primaryLabel: 'Save', noSuccess: true, maxWidth: 380 } as const;

/**
 * Call it once at module level, not while rendering: each call makes a new component type, which
 * React would mount afresh, losing the typed text.
 */
const nameDialog = (title: string, field: Omit<ActionDialogField, 'key'>) => {
  const fields = [{ ...field, key: 'name', required: true, span: 2 } as const];
  return function NameDialog({ onSave, ...frame }: SmallFormProps<string>) {
    const save = ({ name = '' }) => onSave(tidyName(name));
    return <ActionDialog {...frame} {...SMALL} title={title} fields={fields} onSubmit={save} />;
  };
};

export const AddCategoryDialog = nameDialog('Add Category', {
  label: 'Category Name',
  missing: 'Category name is required',
  placeholder: 'e.g. Beverages',
  hint: 'e.g. Beverages',
  problem: (text) => takenName('category', text),
});

export const AddBrandDialog = nameDialog('Add Brand', {
  label: 'Brand Name',
  placeholder: 'e.g. Nestlé',
  problem: (text) => takenName('brand', text),
});

const TAX: ActionDialogField[] = [
  {
    key: 'name',
    label: 'Tax Name',
    required: true,
    missing: 'Tax name is required',
    span: 2,
    placeholder: 'e.g. GST @ 8%',
    hint: 'e.g. GST @ 8%',
  },
  {
    key: 'rate',
    label: 'Rate %',
    type: 'number',
    sign: '%',
    required: true,
    missing: 'Rate is required',
    invalid: 'Enter a valid rate',
    span: 2,
  },
];

export function AddTaxDialog({ onSave, ...frame }: SmallFormProps<TaxRate>) {
  // The type is GST whatever the name says. A typed "8" is saved as the number 8, a percentage and
  // not a fraction.
  const save = ({ name = '', rate }: { name?: string; rate?: string }) =>
    onSave({ id: `tax${Date.now()}`, name: name.trim(), rate: Number(rate), type: 'GST' });
  return <ActionDialog {...frame} {...SMALL} title="Add Tax Rate" fields={TAX} onSubmit={save} />;
}

const UNIT: ActionDialogField[] = [
  { key: 'full', label: 'Unit Name', span: 2, placeholder: 'e.g. Kilogram', hint: 'e.g. Kilogram' },
  {
    key: 'short',
    label: 'Short Code',
    span: 2,
    placeholder: 'e.g. Kg',
    hint: 'e.g. Kg',
    // Either box is enough, so this looks at both. With "Kilogram" and no short code, "Kilogram"
    // is checked as the unit's name; the message comes only when both are blank.
    problem: (short, { full = '' }) =>
      (short + full).trim() ? takenName('unit', short.trim() || full) : 'Short code is required',
  },
];

export function AddUnitDialog({ onSave, ...frame }: SmallFormProps<{ full: string; short: string }>) {
  // Each name stands in for a blank other one: "Kg" typed only as the short code is saved as both.
  const save = ({ full = '', short = '' }) =>
    onSave({ full: tidyName(full) || tidyName(short), short: tidyName(short) || tidyName(full) });
  return <ActionDialog {...frame} {...SMALL} title="Add Unit" fields={UNIT} onSubmit={save} />;
}

export interface BankAccountForm {
  /** Absent for a new account. */
  id?: number;
  name: string;
  accountNo: string;
  opening: number;
}

interface BankAccountFormProps extends SmallFormProps<BankAccountForm> {
  /** The account to change. What the form doesn't ask for comes back as it was. */
  editing?: Partial<BankAccountForm> & { id: number };
}

/**
 * When editing, `...editing` carries the id along, and the opening balance comes from the stored
 * account instead of the disabled box, with 0 if it has none. For a new account, an empty balance
 * text counts as 0.
 */
export function BankAccountFormDialog({ editing, onSave, ...frame }: BankAccountFormProps) {
  return (
    <ActionDialog
      {...frame}
      {...SMALL}
      title={editing ? 'Edit Bank Account' : 'Add Bank Account'}
      primaryLabel="Save Details"
      maxWidth={540}
      fields={bankAccountFields(editing)}
      onSubmit={({ name = '', opening, accountNo = '' }) =>
        onSave({
          ...editing,
          name: tidyName(name),
          accountNo: accountNo.trim(),
          opening: editing ? (editing.opening ?? 0) : Number(opening),
        })
      }
    />
  );
}

const bankAccountFields = (editing: BankAccountFormProps['editing']): ActionDialogField[] => [
  {
    key: 'name',
    label: 'Account Display Name',
    required: true,
    missing: 'Account display name is required',
    span: 2,
    placeholder: 'Enter Account Display Name',
    value: editing?.name,
    // Refuses " 12345 " but not "Shop 12". The account's own id goes along so that an edit may
    // keep the name.
    problem: (text) =>
      /^\d+$/.test(text.trim())
        ? 'Account display name cannot be only numbers'
        : takenName('account', text, editing?.id),
  },
  {
    key: 'opening',
    label: 'Opening Balance',
    type: 'number',
    prefix: 'Rs',
    value: editing?.opening?.toString(),
    disabled: editing !== undefined,
    // A stored balance may be below zero.
    noNegative: !editing,
    problem: moneyProblem,
  },
  {
    key: 'accountNo',
    label: 'Account Number',
    span: 2,
    placeholder: 'Enter Account Number',
    value: editing?.accountNo,
  },
];
