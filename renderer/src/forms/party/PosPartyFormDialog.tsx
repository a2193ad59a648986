import { Field, Input, Textarea, makeStyles } from '@fluentui/react-components';
import { partyEmailExists } from '#data/books';
import { leadingNumber, sanitizePositiveNumberInput, FormDialog, useFreshForm, type SaveRecord } from '#kit';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import {
  DEFAULT_PHONE_COUNTRY_ISO,
  DEFAULT_PHONE_DIAL_CODE,
  PHONE_DIGITS_MAX,
  expectedPhoneDigitLength,
  formatStoredPhone,
  validatePhoneLocal,
} from '#shared/phoneNumbers/phoneNumbers';
import type { PartyForm } from '#shared/records/parties';

interface PosPartyFormDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onSave: SaveRecord<PartyForm>;
}

const EMPTY = {
  name: '',
  email: '',
  openingBalance: '',
  gstin: '',
  address: '',
  countryIso: DEFAULT_PHONE_COUNTRY_ISO,
  dialCode: DEFAULT_PHONE_DIAL_CODE,
  digits: '',
};
type Fields = typeof EMPTY;

/** What each field needs, as the sentence that says what is missing. */
const RULES = {
  name: ({ name }) => (name.trim() ? '' : 'Party name is required'),
  phone: ({ digits, countryIso }) => (digits ? validatePhoneLocal(digits, countryIso) : 'Phone number is required'),
  email({ email }) {
    const text = email.trim();
    if (!text) return 'Email is required';
    if (!isValidEmail(text)) return 'Enter a valid email address';
    return partyEmailExists(text) ? 'This email is already used by another party' : '';
  },
  openingBalance: ({ openingBalance }) => (openingBalance.trim() ? '' : 'Opening balance is required'),
  address: ({ address }) => (address.trim() ? '' : 'Billing address is required'),
} satisfies Record<string, (fields: Fields) => string>;
type Ruled = keyof typeof RULES;
const RULED = Object.keys(RULES) as Ruled[];

const useStyles = makeStyles({
  grid: { display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: '6px 12px', alignItems: 'start' },
  wide: { gridColumn: '1 / -1' },
  // Every field keeps this line, so that a message that comes or goes moves nothing.
  line: { display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
});

/** Adds a customer in the middle of a sale. */
export function PosPartyFormDialog({ open, onOpenChange, onSave }: PosPartyFormDialogProps) {
  const styles = useStyles();
  const [form, change] = useFreshForm(open, () => ({ fields: EMPTY, messages: {} as Partial<Record<Ruled, string>> }));
  const { fields, messages } = form;
  const maxDigits = expectedPhoneDigitLength(fields.countryIso) ?? PHONE_DIGITS_MAX;

  const edit = (patch: Partial<Fields>, field?: Ruled): void =>
    change({ fields: { ...fields, ...patch }, ...(field && { messages: { ...messages, [field]: '' } }) });
  const check = (field: Ruled): void => change({ messages: { ...messages, [field]: RULES[field](fields) } });

  const save = async (): Promise<boolean> => {
    const found = Object.fromEntries(RULED.map((field) => [field, RULES[field](fields)]));
    change({ messages: found });
    if (Object.values(found).some(Boolean)) return false;
    const { name, email, openingBalance, gstin, address, dialCode, digits } = fields;
    return onSave({
      name: name.trim(),
      phone: formatStoredPhone(dialCode, digits),
      email: email.trim(),
      address,
      gstin,
      openingBalance: leadingNumber(openingBalance) || 0,
    });
  };

  const line = (field?: Ruled, hint = '\u00a0') => {
    const message = field && messages[field];
    return message
      ? {
          validationMessage: { children: message, className: styles.line, title: message },
          validationState: 'error' as const,
        }
      : { hint: { children: hint, className: styles.line } };
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Add Party"
      maxWidth={540}
      primaryLabel="Save"
      onSubmit={save}
    >
      <div className={styles.grid}>
        <Field label="Party Name" required className={styles.wide} {...line('name')}>
          <Input
            placeholder="e.g. Acme Traders"
            value={fields.name}
            onChange={(_, { value }) => edit({ name: value }, 'name')}
          />
        </Field>
        <Field
          label="Phone Number"
          required
          className={styles.wide}
          {...line('phone', `Select country flag and enter phone number (${maxDigits} digits)`)}
        >
          {({ id }) => (
            <InternationalPhoneInput
              id={id}
              countryIso={fields.countryIso}
              dialCode={fields.dialCode}
              digits={fields.digits}
              maxDigits={maxDigits}
              invalid={!!messages.phone}
              onCountryChange={(countryIso, dialCode) => edit({ countryIso, dialCode }, 'phone')}
              onDigitsChange={(digits) => edit({ digits }, 'phone')}
              onBlur={() => check('phone')}
            />
          )}
        </Field>
        <Field label="Email" required className={styles.wide} {...line('email')}>
          <Input
            type="email"
            placeholder="name@example.com"
            value={fields.email}
            onChange={(_, { value }) => edit({ email: value }, 'email')}
            onBlur={() => check('email')}
          />
        </Field>
        <Field label="Opening Balance" required {...line('openingBalance')}>
          <Input
            inputMode="decimal"
            placeholder="0"
            value={fields.openingBalance}
            onChange={(_, { value }) => edit({ openingBalance: sanitizePositiveNumberInput(value) }, 'openingBalance')}
            onBlur={() => check('openingBalance')}
          />
        </Field>
        <Field label="GSTIN / Tax No." {...line()}>
          <Input placeholder="Optional" value={fields.gstin} onChange={(_, { value }) => edit({ gstin: value })} />
        </Field>
        <Field label="Billing Address" required className={styles.wide} {...line('address')}>
          <Textarea
            rows={2}
            placeholder="Enter billing address"
            value={fields.address}
            onChange={(_, { value }) => edit({ address: value }, 'address')}
            onBlur={() => check('address')}
          />
        </Field>
      </div>
    </FormDialog>
  );
}

/** Whether a text looks like an e-mail address. It must have no blanks around it. */
const isValidEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
