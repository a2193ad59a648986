import { useFreshForm, type SaveRecord } from '#kit';
import { numberIn } from '#shared/rules/typedFigures';
import { tidyName } from '#shared/rules/sameName';
import type { TaxRate } from '#shared/settings/settings';
import { takenName } from '../takenNames';
import { QuickForm, type QuickField } from './QuickForm';

interface SmallFormProps<Record> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onSave: SaveRecord<Record>;
}

const needs = (message: string) => (text: string) => (text.trim() ? undefined : message);

const CATEGORY = {
  name: {
    label: 'Category Name',
    required: true,
    placeholder: 'e.g. Beverages',
    hint: 'e.g. Beverages',
    problem: (text) => needs('Category name is required')(text) ?? takenName('category', text),
  },
} satisfies Record<string, QuickField>;

export function AddCategoryDialog({ onSave, ...frame }: SmallFormProps<string>) {
  return <QuickForm {...frame} title="Add Category" fields={CATEGORY} onSave={({ name }) => onSave(tidyName(name))} />;
}

const BRAND = {
  name: {
    label: 'Brand Name',
    required: true,
    placeholder: 'e.g. Nestlé',
    problem: (text) => needs('Brand Name is required')(text) ?? takenName('brand', text),
  },
} satisfies Record<string, QuickField>;

export function AddBrandDialog({ onSave, ...frame }: SmallFormProps<string>) {
  return <QuickForm {...frame} title="Add Brand" fields={BRAND} onSave={({ name }) => onSave(tidyName(name))} />;
}

const TAX = {
  name: {
    label: 'Tax Name',
    required: true,
    placeholder: 'e.g. GST @ 8%',
    hint: 'e.g. GST @ 8%',
    problem: needs('Tax name is required'),
  },
  rate: {
    label: 'Rate %',
    required: true,
    keeps: 'number',
    placeholder: '0',
    problem: (text) =>
      needs('Rate is required')(text) ?? ((numberIn(text) ?? -1) >= 0 ? undefined : 'Enter a valid rate'),
  },
} satisfies Record<string, QuickField>;

export function AddTaxDialog({ onSave, ...frame }: SmallFormProps<TaxRate>) {
  return (
    <QuickForm
      {...frame}
      title="Add Tax Rate"
      fields={TAX}
      onSave={({ name, rate }) =>
        onSave({ id: `tax${Date.now()}`, name: name.trim(), rate: Number(rate), type: 'GST' })
      }
    />
  );
}

const UNIT = {
  full: { label: 'Unit Name', placeholder: 'e.g. Kilogram', hint: 'e.g. Kilogram' },
  short: {
    label: 'Short Code',
    required: true,
    placeholder: 'e.g. Kg',
    hint: 'e.g. Kg',
    problem: (text) => needs('Short code is required')(text) ?? takenName('unit', text),
  },
} satisfies Record<string, QuickField>;

export function AddUnitDialog({ onSave, ...frame }: SmallFormProps<{ full: string; short: string }>) {
  return (
    <QuickForm
      {...frame}
      title="Add Unit"
      fields={UNIT}
      onSave={({ full, short }) => onSave({ full: tidyName(full || short), short: tidyName(short) })}
    />
  );
}

const accountNameProblem = (text: string, ownId?: number): string | undefined =>
  needs('Account display name is required')(text) ??
  (/^\d+$/.test(text.trim()) ? 'Account display name cannot be only numbers' : takenName('account', text, ownId));

const BANK_ACCOUNT = {
  name: {
    label: 'Account Display Name',
    required: true,
    wide: true,
    placeholder: 'Enter Account Display Name',
    problem: (text) => accountNameProblem(text),
  },
  opening: { label: 'Opening Balance', keeps: 'amount', placeholder: '0' },
  accountNo: { label: 'Account Number', wide: true, placeholder: 'Enter Account Number' },
} satisfies Record<string, QuickField>;

export interface BankAccountForm {
  /** Absent for a new account. */
  id?: number;
  name: string;
  accountNo: string;
  opening: number;
}

interface BankAccountFormProps extends SmallFormProps<BankAccountForm> {
  /** The account to change. What the form doesn't ask for comes back as it was. */
  editing?: (Partial<BankAccountForm> & { id: number }) | null;
}

export function BankAccountFormDialog({ editing, onSave, ...frame }: BankAccountFormProps) {
  // The form stays with the account that it opened on, whatever is selected behind it by then.
  const [{ account }] = useFreshForm(frame.open, () => ({ account: editing }));
  return (
    <QuickForm
      {...frame}
      title={account ? 'Edit Bank Account' : 'Add Bank Account'}
      saveLabel="Save Details"
      columns={2}
      fields={account ? fieldsToEdit(account) : BANK_ACCOUNT}
      onSave={({ name, opening, accountNo }) =>
        onSave({
          ...account,
          name: tidyName(name),
          accountNo: accountNo.trim(),
          opening: account ? (account.opening ?? 0) : Number(opening),
        })
      }
    />
  );
}

const fieldsToEdit = ({
  id,
  name,
  opening,
  accountNo,
}: Partial<BankAccountForm> & { id: number }): Record<keyof typeof BANK_ACCOUNT, QuickField> => ({
  name: { ...BANK_ACCOUNT.name, start: name, problem: (text) => accountNameProblem(text, id) },
  opening: { ...BANK_ACCOUNT.opening, start: opening?.toString(), disabled: true, problem: undefined },
  accountNo: { ...BANK_ACCOUNT.accountNo, start: accountNo },
});
