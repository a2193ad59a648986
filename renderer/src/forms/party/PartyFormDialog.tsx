/*
 * Adds or edits a party and stores it itself through the actions of the books. One draft from
 * `useFreshForm` holds the stored party, the typed fields, the messages of faults, which block
 * saving, and the doubts, which another save confirms. Saving looks for faults, then for an
 * overtaken opening balance, then for a second party of the name, and stores only when none of
 * them stops it. The boxes follow `PARTY_FIELD_NAMES`, each a plain text box unless `special` has
 * an entry for it.
 */
import { Fragment, type ReactElement } from 'react';
import { Field, Input, Textarea, ToggleButton, makeStyles, tokens } from '@fluentui/react-components';
import { PARTIES, createPartyAction, formatRs, getPartyById, newestOf, updatePartyAction } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import {
  DOUBTFUL,
  DecimalBox,
  FormDialog,
  afterSign,
  useFreshForm,
  windowUpTo,
  ONE_LINE,
  type DialogState,
} from '#kit';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import { PARTY_FIELDS, PARTY_FIELD_NAMES, type PartyField, type PartyRow } from '#shared/records/parties';
import { isOvertaken, overtaken } from '../overtaken';
import { secondOfName } from '../takenNames';
import {
  faultOf,
  faultsOf,
  fieldsForNewParty,
  partyChangesOf,
  partyFieldsOf,
  partyFormOf,
  type NewPartyStart,
  type PartyFields,
  type PartyMessages,
} from './partyFields';

interface PartyFormDialogProps extends DialogState {
  /** The party to change; a new one is added without it. */
  editing?: PartyRow;
  /** The first texts of a new party. */
  startsWith?: NewPartyStart;
  /** Hears of the party as it is stored. The dialog itself shows no toast. */
  onSaved?: (party: PartyRow) => void;
}

/**
 * The box shows no sign, so this choice carries it: a stored -500.25 opens as 500.25 with
 * `payable`.
 */
const DIRECTIONS = [
  { value: 'receivable', label: 'They owe me' },
  { value: 'payable', label: 'I owe them' },
] as const;

/**
 * The basis of `short` leaves room for the gap: in a line of 480 with a gap of 12, two of 228 and
 * the gap make 468, and growing shares out the rest. A basis of 50% would push the second field
 * onto a line of its own.
 */
const useStyles = makeStyles({
  fields: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    alignItems: 'start',
    // The last field's empty line lies in the room that the dialog leaves above its buttons.
    marginBottom: `calc(${tokens.strokeWidthThick} - ${tokens.spacingVerticalL})`,
  },
  wide: { flex: '1 1 100%', minWidth: 0 },
  // Two of them fill a line, and so does one alone.
  short: {
    flex: `1 1 calc(50% - ${tokens.spacingHorizontalM})`,
    minWidth: 0,
    [windowUpTo(600)]: { flexBasis: '100%' },
  },
  directions: { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: tokens.spacingHorizontalS, whiteSpace: 'nowrap' },
  // Every field keeps this line, so that a message that comes or goes moves nothing.
  line: { display: 'block', ...ONE_LINE },
});

/** Adds or edits a customer or supplier. It closes when the party is stored, and keeps what was typed when it isn't. */
export function PartyFormDialog({ editing, startsWith, onSaved, ...frame }: PartyFormDialogProps) {
  const { open } = frame;
  // Without this right the opening balance and its direction have no boxes. The draft still holds
  // them, so an edit sends no change of them and a new party gets 0.
  const maySetBalance = usePermissions().can('parties', 'edit');
  const styles = useStyles();
  const start = (): { stored?: PartyRow; fields: PartyFields; messages: PartyMessages; doubts: PartyMessages } => ({
    stored: editing,
    fields: editing ? partyFieldsOf(editing) : fieldsForNewParty(startsWith),
    messages: {},
    // About what isn't wrong, but has to be confirmed by saving once more.
    doubts: {},
  });
  const [{ stored, fields, messages, doubts }, change] = useFreshForm(open, start);
  // Done while rendering, so that one party's texts don't stay under another. It doesn't repeat,
  // as the ids match afterwards.
  if (open && stored?.id !== editing?.id) change(start());

  // Doubts stay in view while typing; the next save judges them anew.
  const edit = (field: PartyField, patch: Partial<PartyFields>): void =>
    change({ fields: { ...fields, ...patch }, messages: { ...messages, [field]: '' } });

  const leave = (field: PartyField): void =>
    change({ messages: { ...messages, [field]: faultOf(field, fields, stored) } });

  const save = async (): Promise<boolean> => {
    const found = faultsOf(fields, stored);
    // This clears the doubts of the draft, but `doubts` in this call still holds those that were
    // shown when the user pressed Save. The comparison with `second` below relies on that.
    change({ messages: found, doubts: {} });
    if (Object.keys(found).length > 0) return false;
    const form = partyFormOf(fields, stored);
    const now = getPartyById(stored?.id)?.openingBalance;
    const changes = stored && partyChangesOf(stored, form);
    // The newer balance becomes the draft's starting point, so saving again counts as consent. It
    // also replaces any doubt about the name: a form with both is saved three times, first raising
    // the balance, then the name, then storing.
    if (stored && now !== undefined && isOvertaken(changes?.openingBalance, stored.openingBalance, now)) {
      change({ stored: { ...stored, openingBalance: now }, doubts: { openingBalance: overtaken(formatRs(now)) } });
      return false;
    }
    // An edit that keeps its name isn't asked about a namesake.
    const second = form.name === stored?.name ? undefined : secondOfName('party', form.name, stored?.id);
    // Only the very doubt that was on show is confirmed. If the name now typed gives a different
    // text, the user is asked again.
    if (second && doubts.name !== second) {
      change({ doubts: { name: second } });
      return false;
    }
    // An edit that changes nothing gives an empty object, which is truthy, so it still goes to the
    // update and not to the creation.
    const isStored = await (changes ? updatePartyAction(stored.id, changes) : createPartyAction(form));
    if (!isStored) return false;
    // The actions tell only whether they stored, so the row is read back from the books. Names may
    // repeat, hence the newest with the tidied name for a new party.
    const party = stored ? getPartyById(stored.id) : newestOf(PARTIES, ({ name }) => name === form.name);
    if (party) onSaved?.(party);
    return true;
  };

  // A fault hides a doubt about the same field. Fluent's `Field` shows a message as an error by
  // default, so only a doubt has to set its state.
  const labelled = (field: PartyField, hint = '\u00a0') => {
    const { label, isShort } = PARTY_FIELDS[field];
    // `||` and not `??`, because a cleared message is an empty text.
    const message = messages[field] || doubts[field];
    return {
      label,
      required: field === 'name',
      className: isShort ? styles.short : styles.wide,
      ...(!messages[field] && doubts[field] && { validationState: 'warning' as const }),
      ...(message
        ? { validationMessage: { children: message, className: styles.line, title: message } }
        : { hint: { children: hint, className: styles.line } }),
    };
  };
  // Without a doubt this is a falsy value, which adds nothing when spread.
  const doubtAt = (field: PartyField) => !messages[field] && doubts[field] && DOUBTFUL;
  // Serves the plain boxes and the address. The phone and the opening balance are wired by hand,
  // as their inputs report bare values.
  const box = (field: PartyField) => ({
    placeholder: PARTY_FIELDS[field].placeholder ?? 'Optional',
    value: fields[field],
    ...doubtAt(field),
    onChange: (_: unknown, { value }: { value: string }) => edit(field, { [field]: value }),
    onBlur: () => leave(field),
  });

  /** The fields that are more than a box for a text. */
  const special: Partial<Record<PartyField, ReactElement>> = {
    phone: (
      <Field {...labelled('phone', 'Select country flag and enter phone number')}>
        {({ id }) => (
          <InternationalPhoneInput
            id={id}
            countryIso={fields.countryIso}
            dialCode={fields.dialCode}
            digits={fields.phone}
            invalid={!!messages.phone}
            onCountryChange={(countryIso, dialCode) => edit('phone', { countryIso, dialCode })}
            onDigitsChange={(phone) => edit('phone', { phone })}
            onBlur={() => leave('phone')}
          />
        )}
      </Field>
    ),
    openingBalance: (
      <>
        <Field {...labelled('openingBalance')}>
          <DecimalBox
            {...afterSign('Rs')}
            {...doubtAt('openingBalance')}
            placeholder={PARTY_FIELDS.openingBalance.placeholder}
            value={fields.openingBalance}
            onBlur={() => leave('openingBalance')}
            onType={(openingBalance) => edit('openingBalance', { openingBalance })}
          />
        </Field>
        <Field label="Balance Type" className={styles.short}>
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
      </>
    ),
    address: (
      <>
        {stored && (
          <Field label="Current Balance" className={styles.wide}>
            <Input readOnly appearance="filled-darker" value={formatRs((editing ?? stored).balance)} />
          </Field>
        )}
        <Field {...labelled('address')}>
          <Textarea rows={2} {...box('address')} />
        </Field>
      </>
    ),
  };

  // `special` keeps the balance type with the opening balance, so the filter drops both together.
  return (
    <FormDialog
      {...frame}
      title={stored ? 'Edit Party' : 'Add Party'}
      maxWidth={540}
      primaryLabel="Save"
      entered={fields}
      onSubmit={save}
    >
      <div className={styles.fields}>
        {PARTY_FIELD_NAMES.filter((field) => field !== 'openingBalance' || maySetBalance).map((field) => (
          <Fragment key={field}>
            {special[field] ?? (
              <Field {...labelled(field)}>
                <Input type={field === 'email' ? 'email' : 'text'} {...box(field)} />
              </Field>
            )}
          </Fragment>
        ))}
      </div>
    </FormDialog>
  );
}
