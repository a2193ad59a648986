import { useRef, type KeyboardEvent, type ReactNode, type Ref } from 'react';
import { Field, Input, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { SettingsRegular } from '@fluentui/react-icons';
import { bestMatches } from '#basics/bestMatches';
import { comparable } from '#basics/comparable';
import { hasWord, withoutPunctuation } from '#basics/textSearch';
import { BANK_ACCOUNTS, PARTIES, useFromBooks, type PartyRow } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { Dropdown, IconButton, PickBox, type PickOption, focusOn, windowUpTo } from '#kit';
import { KeyTip } from '#services/shortcuts/KeyTip';
import { sanitizePosPhoneInput, soughtText } from '#shared/phoneNumbers/phoneNumbers';
import { partyNumbers } from '#shared/rules/partyNumbers';
import { goesThroughBank, isOnCredit, methodsFor, paymentLabel } from '#shared/rules/paymentMethods';
import { findExactPartyMatch } from '../lookups';
import { useFaultMark, usePhoneMessage } from './FaultNote';
import { useBillEntry, useBill } from './useBill';

interface PartyAndPaymentProps {
  partyRef: Ref<HTMLInputElement>;
  /** Called when it is known who pays, to go on to the items, or to the amount of a payment. */
  onPartyPicked: () => void;
  /** Further fields of the same line. */
  children?: ReactNode;
  /** Each field on a line of its own, at full width. */
  stacked?: boolean;
}

const ADD_PARTY = '__add_party__';
const WHICH_PARTY = '__which_party__';
const ADD_BANK = '__add_bank__';

const useStyles = makeStyles({
  row: { display: 'flex', alignItems: 'end', justifyContent: 'space-between', gap: tokens.spacingHorizontalM },
  fields: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'start',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    flexGrow: 1,
    minWidth: 0,
  },
  stacked: { flexDirection: 'column', alignItems: 'stretch' },
  stackedFields: { '& > .fui-Field': { flexBasis: '100%', maxWidth: 'none' } },
  // Ends where the search box above it does.
  party: { flex: '1 1 280px', maxWidth: '520px', minWidth: 'min(280px, 100%)' },
  // On a phone it has a row for itself, above the settings button.
  aboveSettings: {
    [windowUpTo(480)]: { minWidth: `calc(100% + 32px + ${tokens.spacingHorizontalM})`, maxWidth: 'none' },
  },
  phone: { flex: '1 1 150px', maxWidth: '200px' },
  method: { minWidth: '132px', whiteSpace: 'nowrap' },
  bank: { flex: '0 1 200px', minWidth: '180px' },
  label: { paddingBlock: 0 },
  control: { width: '100%', minWidth: 0 },
  settings: { flexShrink: 0 },
});

/** The party that the bill is for, and how it is paid. */
export function PartyAndPayment({ partyRef, onPartyPicked, children, stacked }: PartyAndPaymentProps) {
  const styles = useStyles();
  const entry = useBillEntry();
  const partyMark = useFaultMark('party');
  const methodMark = useFaultMark('method');
  const bankMark = useFaultMark('bank');
  const bank = useRef<HTMLButtonElement>(null);
  const partyLine = usePhoneMessage('party');
  const methodLine = usePhoneMessage('method');
  const bankLine = usePhoneMessage('bank');
  const draft = useBill((state) => state.draft);
  const bankAccounts = useFromBooks(() => [...BANK_ACCOUNTS], [], 'bankAccounts');
  const { kind, isCreditOnlyDoc } = entry.kind;
  const methods = methodsFor(kind);
  const chosen = methods.find(({ method }) => method === draft.paymentMethod);
  const { can } = usePermissions();
  const mayAddParty = can('parties', 'add');
  const hasSettings = useMaySetUp() && !stacked;
  const goOnAtEnter = ({ key }: KeyboardEvent): void => {
    if (key === 'Enter') onPartyPicked();
  };
  const parties = useFromBooks(
    () => {
      let all: readonly PartyOption[] | undefined;
      return (typed: string): readonly PartyOption[] => {
        const found = partiesMatching((all ??= PARTIES.map(partyOption)), typed);
        const matching = found.flatMap(({ party }) => party ?? []);
        const isMeant = isCalledAlone(matching, typed) || findExactPartyMatch(typed, matching) !== undefined;
        const add: PartyOption[] = mayAddParty
          ? [{ key: ADD_PARTY, text: `+ Add New Party${typed && `: "${typed}"`}`, isAction: true }]
          : [];
        if (isMeant) return [...found, ...add];
        if (!typed || (mayAddParty && found.length === 0)) return [...add, ...found];
        // It can mean several parties. None gets the bill unasked: the arrow keys lead to one, or to a new one who is called so.
        const text = found.length > 0 ? `Which party is "${typed}"?` : `No party is called "${typed}"`;
        const ask = { key: WHICH_PARTY, text, isAction: true, isNotice: true };
        return [...add, ask, ...found];
      };
    },
    [mayAddParty],
    'parties',
  );

  return (
    <div className={mergeClasses(styles.row, stacked && styles.stacked)}>
      <div className={mergeClasses(styles.fields, stacked && styles.stackedFields)} data-tour={`${entry.tour}-party`}>
        <KeyTip actionId="sale.focusParty" positioning="above">
          <Field
            label={{ children: 'Party (by name)', className: styles.label }}
            required={kind === 'payment' || isOnCredit(draft.paymentMethod)}
            className={mergeClasses(styles.party, hasSettings && styles.aboveSettings)}
            onKeyDown={goOnAtEnter}
            {...partyLine}
          >
            <PickBox
              {...partyMark}
              size="medium"
              inputRef={partyRef}
              placeholder="Search party by name / phone"
              value={draft.party}
              pickedKey={draft.partyId ?? undefined}
              options={parties}
              onType={entry.typeParty}
              onPick={({ party }, isTaken) => {
                if (!party) return entry.open('party');
                if (party.id !== draft.partyId) entry.pickParty(party);
                if (isTaken) onPartyPicked();
              }}
              onLeave={entry.leaveParty}
            />
          </Field>
        </KeyTip>
        <Field label={{ children: 'Phone No', className: styles.label }} className={styles.phone}>
          <Input
            type="tel"
            autoComplete="off"
            placeholder="Phone No."
            className={styles.control}
            value={draft.phone}
            onChange={(_, { value }) => {
              const phone = sanitizePosPhoneInput(value);
              // A letter doesn't empty the box whose text was selected.
              if (phone || !value) entry.update({ phone });
            }}
            onKeyDown={goOnAtEnter}
          />
        </Field>
        <Field
          label={{ children: 'Payment Method', className: styles.label }}
          required
          className={styles.method}
          {...methodLine}
        >
          <Dropdown
            {...methodMark}
            className={styles.control}
            disabled={isCreditOnlyDoc}
            options={methods.map(({ method, label }) => ({ value: method, label }))}
            text={chosen?.label ?? paymentLabel(draft.paymentMethod) ?? 'Credit'}
            // Enter goes on from a way to pay that was chosen here, and else opens the list.
            value={chosen?.method ?? ''}
            onChange={entry.choosePaymentMethod}
            onTaken={() => (bank.current ? focusOn(bank.current) : onPartyPicked())}
          />
        </Field>
        {goesThroughBank(draft.paymentMethod) && (
          <Field
            label={{ children: 'Bank Selection', className: styles.label }}
            required
            className={styles.bank}
            {...bankLine}
          >
            <Dropdown
              {...bankMark}
              ref={bank}
              className={styles.control}
              placeholder="Bank Selection"
              add={
                can('cashbank', 'add')
                  ? { value: ADD_BANK, label: '+ Add Bank Account', open: () => entry.open('bank') }
                  : undefined
              }
              options={bankAccounts.map(({ id, name }) => ({ value: String(id), label: name }))}
              value={bankAccounts.find(({ id }) => id === draft.bankAccountId)?.id.toString() ?? ''}
              onChange={(id) => entry.chooseBankAccount(Number(id))}
              onTaken={onPartyPicked}
            />
          </Field>
        )}
        {children}
      </div>
      {hasSettings && <SettingsButton />}
    </div>
  );
}

/** Whether the first party is the only one with a word that begins with what was typed, or with that number. */
function isCalledAlone([first, ...others]: readonly PartyRow[], typed: string): boolean {
  const hasLetter = /\p{L}/u.test(typed);
  const isCalled = ({ name }: PartyRow): boolean =>
    !hasLetter || [comparable, plain].some((written) => hasWord(written(name), written(typed)));
  return first !== undefined && isCalled(first) && !others.some(isCalled);
}

const plain = (text: string): string => withoutPunctuation(comparable(text));

interface PartyOption extends PickOption {
  party?: PartyRow;
  findBy?: string;
}

/** Two parties may have the same name. The phone number tells them apart. */
const partyOption = (party: PartyRow): PartyOption => ({
  key: party.id,
  text: party.name,
  detail: party.phone,
  party,
  findBy: partyNumbers(party),
});

/** The parties whose name or phone number contains what was typed, or that have the number it is otherwise written. */
function partiesMatching(all: readonly PartyOption[], typed: string): readonly PartyOption[] {
  const find = (text: string) =>
    bestMatches(
      all,
      text,
      (option) => option.text,
      ({ findBy = '' }) => findBy,
    );
  const asTyped = find(typed);
  return asTyped.length > 0 ? asTyped : find(soughtText(typed));
}

/** Whoever may only look at a bill has no settings for it either. */
export function useMaySetUp(): boolean {
  const isLocked = useBill(({ lock }) => lock === 'rights');
  return usePermissions().can('settings', 'edit') && !isLocked;
}

export function SettingsButton() {
  const { tour, open } = useBillEntry();
  return (
    <IconButton
      label="Invoice settings"
      appearance="secondary"
      className={useStyles().settings}
      icon={<SettingsRegular />}
      data-tour={`${tour}-settings`}
      onClick={() => open('settings')}
    />
  );
}
