/*
 * Draws the dialog in which a party is typed, with the checks, required marks and boxes that
 * `place` picks from a table. Its state is one draft from `useFreshForm`: the stored party, the
 * typed fields, their messages and a doubt about the opening balance. Typing clears a field's
 * message, leaving a box may check it, and saving checks the fields before `onSave` gets the form.
 * An edit of an opening balance that has changed in the books meanwhile stops with a warning, and
 * saving again passes unless it has changed once more.
 */
import { Field, Input, Textarea, ToggleButton, makeStyles, tokens } from '@fluentui/react-components';
import { formatRs, getPartyById } from '#data/books';
import { DOUBTFUL, DecimalBox, FormDialog, afterSign, useFreshForm, windowUpTo, ONE_LINE } from '#kit';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import { PHONE_DIGITS_MAX, expectedPhoneDigitLength } from '#shared/phoneNumbers/phoneNumbers';
import type { PartyForm, PartyRow } from '#shared/records/parties';
import { isOvertaken, overtaken } from '../overtaken';
import {
  OFFICE_CHECKS,
  TILL_CHECKS,
  checkParty,
  fieldsForNewParty,
  partyChangesOf,
  partyFieldsOf,
  partyFormOf,
  type CheckedField,
  type NewPartyStart,
  type PartyChecks,
  type PartyFields,
  type PartyMessages,
} from './partyFields';

interface PartyFieldsDialogProps {
  /**
   * Picks the row of `PLACES`.
   */
  place: keyof typeof PLACES;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * The party to change; a new one is added without it.
   */
  editing?: PartyRow;
  /** The first texts of a new party. */
  startsWith?: NewPartyStart;
  /** Given what was entered and, of an edit, the party as it was when the form opened. */
  onSave: (form: PartyForm, opened?: PartyRow) => Promise<boolean>;
}

interface Place {
  checks: PartyChecks;
  /**
   * Only marks the boxes. Whether an empty one is refused is up to `checks`.
   */
  required: CheckedField[];
  /**
   * Other fields get their message only when the form is saved, as the name does at the till.
   */
  checkedOnLeaving: CheckedField[];
  /** Whether the opening balance may be one that the shop owes. */
  asksDirection: boolean;
}

const PLACES: Record<'office' | 'till', Place> = {
  office: {
    checks: OFFICE_CHECKS,
    required: ['name', 'phone'],
    checkedOnLeaving: ['name', 'phone', 'email', 'openingBalance', 'gstin', 'address'],
    asksDirection: true,
  },
  till: {
    checks: TILL_CHECKS,
    required: ['name', 'phone', 'email', 'openingBalance', 'address'],
    checkedOnLeaving: ['phone', 'email', 'openingBalance', 'address'],
    asksDirection: false,
  },
};

/**
 * With `payable`, `partyFormOf` stores the amount below zero: 500 becomes -500. Where the
 * direction isn't asked, a new party keeps `receivable`.
 */
const DIRECTIONS = [
  { value: 'receivable', label: 'They owe me' },
  { value: 'payable', label: 'I owe them' },
] as const;

const useStyles = makeStyles({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    alignItems: 'start',
    // The last field's empty line lies in the room that the dialog leaves above its buttons.
    marginBottom: `calc(${tokens.strokeWidthThick} - ${tokens.spacingVerticalL})`,
    [windowUpTo(600)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  wide: { gridColumn: '1 / -1' },
  directions: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: tokens.spacingHorizontalS, whiteSpace: 'nowrap' },
  // Every field keeps this line, so that a message that comes or goes moves nothing.
  line: { display: 'block', ...ONE_LINE },
});

/** The boxes of a party, with the checks of the place where it is typed. */
export function PartyFieldsDialog({ place, open, onOpenChange, editing, startsWith, onSave }: PartyFieldsDialogProps) {
  const styles = useStyles();
  const { checks, required, checkedOnLeaving, asksDirection } = PLACES[place];
  // `stored` remains the party as it was at opening, even if `editing` brings a newer row, because
  // the user's changes are counted against it.
  const start = (): { stored?: PartyRow; fields: PartyFields; messages: PartyMessages; doubt?: string } => ({
    stored: editing,
    fields: editing ? partyFieldsOf(editing) : fieldsForNewParty(startsWith),
    messages: {},
    // About an opening balance that another window changed, too.
    doubt: undefined,
  });
  const [{ stored, fields, messages, doubt }, change] = useFreshForm(open, start);
  // Another party given to the open dialog starts a new draft. Comparing ids and not rows keeps
  // what was typed when the same party merely comes with new values.
  if (open && stored?.id !== editing?.id) change(start());
  // A fault outranks the doubt. The doubt's props are spread after those of `frame`, so without
  // this test they would cover the fault's message.
  const isDoubtful = doubt !== undefined && !messages.openingBalance;
  // A country without a known length gets the general maximum.
  const maxDigits = expectedPhoneDigitLength(fields.countryIso) ?? PHONE_DIGITS_MAX;

  // `field` names the message to clear, while `patch` may hold other keys: the country goes under
  // `phone`, the direction under `openingBalance`. The doubt stays until the next save.
  const edit = (field: CheckedField, patch: Partial<PartyFields>): void =>
    change({ fields: { ...fields, ...patch }, messages: { ...messages, [field]: '' } });

  const leave = (field: CheckedField): void => {
    if (checkedOnLeaving.includes(field))
      change({ messages: { ...messages, [field]: checks[field]?.(fields, stored) } });
  };

  // False means that nothing was stored, either because a check or the doubt stopped it or because
  // `onSave` said so.
  const save = async (): Promise<boolean> => {
    const found = checkParty(checks, fields, stored);
    change({ messages: found, doubt: undefined });
    if (Object.keys(found).length > 0) return false;
    const form = partyFormOf(fields, stored);
    const now = getPartyById(stored?.id)?.openingBalance;
    // Undefined for a new party and for a balance that the user left alone, so neither raises the
    // doubt.
    const edited = stored && partyChangesOf(stored, form).openingBalance;
    // Opened on 500, changed elsewhere to 700 and typed as 600, the balance is doubted. The draft
    // then takes 700 as its starting point, so the next save finds nothing newer and goes on with
    // 600. Had the user typed 700 too, there would be nothing to ask.
    if (stored && now !== undefined && isOvertaken(edited, stored.openingBalance, now)) {
      change({ stored: { ...stored, openingBalance: now }, doubt: overtaken(formatRs(now)) });
      return false;
    }
    return onSave(form, stored);
  };

  // A no-break space gives the line its height; an ordinary one would collapse.
  const emptyLine = (hint = '\u00a0') => ({ hint: { children: hint, className: styles.line } });
  // A message takes the place of the hint, so the two never need a second line. Its `title` gives
  // the whole text where the line is too short for it.
  const frame = (field: CheckedField, hint?: string) => {
    const message = messages[field];
    const validationMessage = { children: message, className: styles.line, title: message };
    return { required: required.includes(field), ...(message ? { validationMessage } : emptyLine(hint)) };
  };
  // The phone is left out because its value is spread over country, dial code and digits.
  const box = (field: Exclude<CheckedField, 'phone'>) => ({
    value: fields[field],
    onChange: (_: unknown, { value }: { value: string }) => edit(field, { [field]: value }),
    onBlur: () => leave(field),
  });

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={stored ? 'Edit Party' : 'Add Party'}
      maxWidth={540}
      primaryLabel="Save"
      entered={fields}
      onSubmit={save}
    >
      <div className={styles.grid}>
        <Field label="Party Name" className={styles.wide} {...frame('name')}>
          <Input placeholder="e.g. Acme Traders" {...box('name')} />
        </Field>
        <Field
          label="Phone Number"
          className={styles.wide}
          {...frame('phone', `Select country flag and enter phone number (${maxDigits} digits)`)}
        >
          {({ id }) => (
            <InternationalPhoneInput
              id={id}
              countryIso={fields.countryIso}
              dialCode={fields.dialCode}
              digits={fields.digits}
              maxDigits={maxDigits}
              invalid={!!messages.phone}
              onCountryChange={(countryIso, dialCode) => edit('phone', { countryIso, dialCode })}
              onDigitsChange={(digits) => edit('phone', { digits })}
              onBlur={() => leave('phone')}
            />
          )}
        </Field>
        <Field label="Email" className={styles.wide} {...frame('email')}>
          <Input type="email" placeholder="name@example.com" {...box('email')} />
        </Field>
        <Field
          label="Opening Balance"
          {...frame('openingBalance')}
          {...(isDoubtful && { hint: undefined, validationState: 'warning', validationMessage: doubt })}
        >
          <DecimalBox
            {...afterSign('Rs')}
            {...(isDoubtful && DOUBTFUL)}
            value={fields.openingBalance}
            onType={(openingBalance) => edit('openingBalance', { openingBalance })}
            onBlur={() => leave('openingBalance')}
          />
        </Field>
        {asksDirection && (
          <Field label="Balance Type" required>
            <div role="group" aria-label="Balance Type" className={styles.directions}>
              {DIRECTIONS.map(({ value, label }) => (
                <ToggleButton
                  key={value}
                  checked={fields.balanceDirection === value}
                  appearance={fields.balanceDirection === value ? 'primary' : 'outline'}
                  onClick={() => edit('openingBalance', { balanceDirection: value })}
                >
                  {label}
                </ToggleButton>
              ))}
            </div>
          </Field>
        )}
        <Field label="GSTIN / Tax No." className={asksDirection ? styles.wide : undefined} {...frame('gstin')}>
          <Input placeholder="Optional" {...box('gstin')} />
        </Field>
        {stored && (
          <Field label="Current Balance" className={styles.wide}>
            <Input readOnly appearance="filled-darker" value={formatRs((editing ?? stored).balance)} />
          </Field>
        )}
        <Field label="Billing Address" className={styles.wide} {...frame('address')}>
          <Textarea rows={2} placeholder="Enter billing address" {...box('address')} />
        </Field>
      </div>
    </FormDialog>
  );
}
