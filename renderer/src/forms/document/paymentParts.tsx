/*
 * Two parts of a payment's form: what stands between the shop and the party so far, and the box
 * for the amount. The party and the amount both come from the active draft, while the balance is
 * read from the books. Typing goes back through `typeReceived`, so the draft stays the only holder
 * of the amount.
 */
import type { Ref } from 'react';
import { Field, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { formatRs, getPartyById, useFromBooks } from '#data/books';
import { DecimalBox, TONES, windowUpTo, withText } from '#kit';
import { useFaultMark, usePhoneMessage } from '../bill/views/FaultNote';
import { useBill, useBillEntry } from '../bill/views/useBill';

/**
 * `owed` changes only the colour of `figure` and must be merged after it. Up to 767px the balance
 * moves from the right edge to the left.
 */
const useStyles = makeStyles({
  balance: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'end',
    alignSelf: 'end',
    flexShrink: 0,
    marginInlineStart: 'auto',
    [windowUpTo(767)]: { alignItems: 'start', alignSelf: 'start', marginInlineStart: 0 },
  },
  label: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  figure: {
    color: TONES.green,
    fontSize: tokens.fontSizeBase500,
    lineHeight: tokens.lineHeightBase600,
    fontWeight: tokens.fontWeightSemibold,
  },
  owed: { color: TONES.red },
  amount: { flex: `1 1 ${withText(130)}`, maxWidth: withText(170) },
  amountLabel: { paddingBlock: 0 },
});

/** The party's balance before this payment. It is red if the party owes the shop money. */
export function CurrentBalance() {
  const styles = useStyles();
  const partyId = useBill(({ draft }) => draft.partyId);
  // Hooks must run at every drawing, so this comes before the return for a missing party. The 0
  // also stands in for a party that isn't found. A balance of 500 shows red, while 0 and -200 stay
  // green.
  const balance = useFromBooks(() => getPartyById(partyId)?.balance ?? 0, [partyId], 'parties');
  if (partyId === null) return null;
  return (
    <div className={styles.balance}>
      <span className={styles.label}>Current Balance</span>
      <bdi className={mergeClasses(styles.figure, balance > 0 && styles.owed)}>{formatRs(balance)}</bdi>
    </div>
  );
}

interface AmountFieldProps {
  inputRef: Ref<HTMLInputElement>;
  onDone: () => void;
}

/** The amount of a payment, which has no bill to add up. `onDone` is called when Enter is pressed. */
export function AmountField({ inputRef, onDone }: AmountFieldProps) {
  const styles = useStyles();
  const { kind, typeReceived } = useBillEntry();
  // Both hooks go by the name of the field at fault, so the two names must stay alike. The mark
  // goes on the box and the message on the field around it.
  const mark = useFaultMark('received');
  const line = usePhoneMessage('received');
  const received = useBill(({ draft }) => draft.received);
  return (
    <Field
      label={{ children: kind.amountLabel, className: styles.amountLabel }}
      required
      className={styles.amount}
      data-tour="txn-totals"
      {...line}
    >
      <DecimalBox {...mark} inputRef={inputRef} value={received} onType={typeReceived} onEnter={onDone} />
    </Field>
  );
}
