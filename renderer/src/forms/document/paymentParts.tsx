import type { Ref } from 'react';
import { makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { formatRs, getPartyById, useFromBooks } from '#data/books';
import { DecimalBox, TONES, windowUpTo, withText } from '#kit';
import { RequiredMark } from '../bill/views/billParts';
import { FaultLine } from '../bill/views/FaultLine';
import { useFaultMark, usePhoneFault } from '../bill/views/FaultNote';
import { useBill, useBillEntry } from '../bill/views/useBill';

const useStyles = makeStyles({
  balance: {
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'end',
    flexShrink: 0,
    [windowUpTo(767)]: { alignItems: 'start' },
  },
  label: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  figure: {
    color: TONES.green,
    fontSize: tokens.fontSizeBase500,
    lineHeight: tokens.lineHeightBase600,
    fontWeight: tokens.fontWeightSemibold,
  },
  owed: { color: TONES.red },
  box: {
    boxSizing: 'border-box',
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: tokens.spacingVerticalXS,
    width: 'min(420px, 100%)',
    padding: tokens.spacingHorizontalM,
    borderRadius: tokens.borderRadiusXLarge,
    border: `1px solid ${tokens.colorNeutralStroke2}`,
    backgroundColor: tokens.colorNeutralBackground1,
    fontWeight: tokens.fontWeightSemibold,
  },
  amount: { width: withText(170) },
  fault: { justifyContent: 'flex-end', flexBasis: '100%', paddingInline: 0, fontWeight: tokens.fontWeightRegular },
});

/** The party's balance before this payment. It is red if the party owes the shop money. */
export function CurrentBalance() {
  const styles = useStyles();
  const partyId = useBill(({ draft }) => draft.partyId);
  const balance = useFromBooks(() => getPartyById(partyId)?.balance ?? 0, [partyId], 'parties');
  if (partyId === null) return null;
  return (
    <div className={styles.balance}>
      <span className={styles.label}>Current Balance</span>
      <bdi className={mergeClasses(styles.figure, balance > 0 && styles.owed)}>{formatRs(balance)}</bdi>
    </div>
  );
}

interface AmountBoxProps {
  boxRef: Ref<HTMLDivElement>;
  inputRef: Ref<HTMLInputElement>;
  onDone: () => void;
}

/** The amount of a payment, in the place of a bill's totals. `onDone` is called when Enter is pressed. */
export function AmountBox({ boxRef, inputRef, onDone }: AmountBoxProps) {
  const styles = useStyles();
  const { kind, typeReceived } = useBillEntry();
  const mark = useFaultMark('received');
  const fault = usePhoneFault('received');
  const received = useBill(({ draft }) => draft.received);
  return (
    <div ref={boxRef} className={styles.box} data-tour="txn-totals">
      <span>
        {kind.amountLabel}
        <RequiredMark />
      </span>
      <DecimalBox
        {...mark}
        size="large"
        inputRef={inputRef}
        aria-label={kind.amountLabel}
        className={styles.amount}
        value={received}
        onType={typeReceived}
        onEnter={onDone}
      />
      {fault && <FaultLine fault={fault} className={styles.fault} />}
    </div>
  );
}
