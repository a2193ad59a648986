/*
 * Shows what a bill adds up to and takes the figures that apply to it as a whole: discount, tax,
 * rounding and the money received. The draft and its figures are read from the bill's state, and
 * what is typed or switched goes back through the bill entry, so no amount is kept here. How the
 * bill stands with the party's account is worked out anew by `settlementOf` on each render, from
 * those figures and from an account that may arrive later than the first render. Once a tax is
 * taken in the picker, the focus moves on to the box for the money.
 */
import { useEffect, useRef, type ReactNode, type Ref } from 'react';
import { Switch, makeStyles, mergeClasses, tokens, useMergedRefs } from '@fluentui/react-components';
import { ensurePartyLedger, chargedRs, useFromBooks, type AccountBeside } from '#data/books';
import { useSettings } from '#data/settings/settingsStore';
import { CARD, DecimalBox, LINE, TONES, focusOn, useEnterToAdvance, withText } from '#kit';
import { KeyTip } from '#services/shortcuts/KeyTip';
import { srbTaxActive } from '#services/tax/integration';
import { srbTaxRate } from '#shared/tax/srbTaxRate';
import { isOnCredit, taxPaymentMode } from '#shared/rules/paymentMethods';
import type { BillKind } from '../billKinds';
import { TAX_AS_PAID, isRoundedOff, type BillDraft } from '../draft';
import { hasTaxInRows } from '../figures';
import { accountOf, settlementOf } from '../settlement';
import { FaultLine } from './FaultLine';
import { useFaultMark, usePhoneFault } from './FaultNote';
import { TAKES_MONEY } from './focusWhenFree';
import { ROOMY } from './layout';
import { TaxPicker, storedTaxLabel } from './TaxPicker';
import { useBillEntry, useBill } from './useBill';

interface BillBoxProps {
  boxRef: Ref<HTMLDivElement>;
  /**
   * The box behind this ref is rendered only while the discount is given for the whole bill. With
   * item-wise discounts there is none, so a caller must expect the ref to be empty.
   */
  discountRef?: Ref<HTMLInputElement>;
  receivedRef?: Ref<HTMLInputElement>;
  /** Names the documents that have settled a stored bill. */
  settled?: (draftId: string, partyId: number | null) => { by: string } | undefined;
  /** Called when Enter is pressed in the last box. */
  onDone: () => void;
}

/**
 * `charges` and `money` have rules for `ROOMY` alone; elsewhere the halves simply stack. The total
 * then needs its upper border to part it from the charges, and drops it under `ROOMY`, where it
 * stands at the top of its own column.
 */
const useStyles = makeStyles({
  box: {
    boxSizing: 'border-box',
    width: 'min(420px, 100%)',
    paddingInline: tokens.spacingHorizontalM,
    ...CARD,
    // The two halves stand side by side, which leaves more height to the rows of the bill.
    [ROOMY]: {
      display: 'grid',
      gridTemplateColumns: '1fr auto',
      columnGap: tokens.spacingHorizontalM,
      alignSelf: 'end',
      width: 'auto',
    },
  },
  half: {
    display: 'flex',
    flexDirection: 'column',
    justifyContent: 'space-between',
    paddingBlock: tokens.spacingVerticalSNudge,
  },
  charges: { [ROOMY]: { minWidth: '300px' } },
  money: {
    [ROOMY]: {
      minWidth: '260px',
      paddingInlineStart: tokens.spacingHorizontalM,
      borderLeft: LINE,
    },
  },
  line: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, minHeight: '35px' },
  label: { flexGrow: 1 },
  amount: {
    flexShrink: 0,
    minWidth: '72px',
    // Mirrored in right-to-left languages, where `end` would follow each text's own letters.
    textAlign: 'right',
    fontVariantNumeric: 'tabular-nums',
    whiteSpace: 'nowrap',
  },
  semibold: { fontWeight: tokens.fontWeightSemibold },
  green: { color: tokens.colorPaletteGreenForeground1, fontWeight: tokens.fontWeightSemibold },
  red: { color: TONES.red },
  small: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  total: {
    marginBottom: tokens.spacingVerticalXS,
    minHeight: '46px',
    borderTop: LINE,
    borderBottom: LINE,
    fontWeight: tokens.fontWeightSemibold,
    fontSize: tokens.fontSizeBase500,
    [ROOMY]: { borderTopStyle: 'none' },
  },
  brand: { color: tokens.colorBrandForeground1, fontSize: tokens.fontSizeBase600 },
  balance: { fontWeight: tokens.fontWeightSemibold, fontSize: tokens.fontSizeBase500 },
  switch: {
    display: 'flex',
    justifyContent: 'space-between',
    alignItems: 'center',
    marginInline: `calc(-1 * ${tokens.spacingHorizontalS})`,
  },
  discount: { width: '80px' },
  tax: { width: '130px' },
  // Has room for a sum of billions, where the label leaves it.
  received: { flexGrow: 1, width: withText(130), maxWidth: withText(170), marginInlineStart: 'auto' },
  fault: { justifyContent: 'flex-end', paddingInline: 0 },
  payment: { display: 'grid', gap: tokens.spacingHorizontalXS, scrollMarginBottom: '12px' },
});

/** The bill's totals and its payment. */
export function BillBox({ boxRef, discountRef, receivedRef, settled: readSettled, onDone }: BillBoxProps) {
  const styles = useStyles();
  const entry = useBillEntry();
  const draft = useBill((state) => state.draft);
  const figures = useBill((state) => state.figures);
  // Sits on the outermost element, so key presses from the boxes of both halves bubble up to the
  // same handler.
  const advance = useEnterToAdvance(onDone);
  // Needed beside `receivedRef`, which is optional and may be a callback: `BillTax` has to reach
  // the box in either case. Both refs are merged on the input.
  const received = useRef<HTMLInputElement>(null);
  const { itemWiseDiscount } = figures.rules;
  // Is `false` for a discount of 0, which `mergeClasses` skips, so that only a real discount turns
  // red.
  const discountLook = figures.discountRs > 0 && styles.red;
  const { kind } = entry;
  const { id, partyId } = draft;
  // Undefined if no reader was passed or if it finds nothing. The line then says "Settled by the
  // account", and it appears only while `byAccount` is above 0.
  const settler = useFromBooks(() => readSettled?.(id, partyId)?.by, [readSettled, id, partyId], 'ledger');
  // With a total of 1,000, 400 received and an advance of 250 (`owed` is -250, `newer` is 0), 600
  // are unpaid and 350 would be owed afterwards. So `byAccount` is 250 and `rest` is 350. Until
  // the account is known, `byAccount` is 0 and the whole 600 show as the rest.
  const { byAccount, rest, isOwed, notes } = settlementOf({ kind, draft, figures }, useAccount(draft, kind));
  const discountMark = useFaultMark('discount');
  const receivedMark = useFaultMark('received');
  // The fault lines stand outside the choice between box and plain sum, so a discount fault is
  // still shown when discounts are item-wise and there is no box to mark.
  const discountFault = usePhoneFault('discount');
  const receivedFault = usePhoneFault('received');

  // Discounts and wholesale savings are positive in the figures and negated only for display: 50
  // is shown as -50. Once tax is set in the rows, the picker for the whole bill gives way to their
  // sum.
  return (
    <div ref={boxRef} className={styles.box} data-tour={`${entry.tour}-totals`} onKeyDown={advance}>
      <div className={mergeClasses(styles.half, styles.charges)}>
        <Line label="Subtotal" amount={chargedRs(figures.subtotal)} look={styles.semibold} />
        {figures.wholesaleSavings > 0 && (
          <Line
            label={<span className={styles.green}>Wholesale Price Applied</span>}
            amount={chargedRs(-figures.wholesaleSavings)}
            look={styles.green}
          />
        )}
        {itemWiseDiscount ? (
          <Line
            label="Discount (Item Wise)"
            amount={chargedRs(-figures.discountRs)}
            look={mergeClasses(discountLook, styles.semibold)}
          />
        ) : (
          <Line label="Discount %" amount={chargedRs(-figures.discountRs)} look={discountLook}>
            <KeyTip actionId="sale.applyDiscount">
              <span>
                <DecimalBox
                  {...discountMark}
                  aria-label="Discount %"
                  sign="%"
                  className={styles.discount}
                  inputRef={discountRef}
                  value={draft.discountPct}
                  onType={(discountPct) => entry.update({ discountPct })}
                />
              </span>
            </KeyTip>
          </Line>
        )}
        {discountFault && <FaultLine fault={discountFault} className={styles.fault} />}
        {hasTaxInRows({ draft, figures }) ? (
          <Line label="Tax (Item Wise)" amount={chargedRs(figures.taxRs)} look={styles.semibold} />
        ) : (
          <Line label="Tax" amount={chargedRs(figures.taxRs)}>
            <BillTax onTaken={() => focusOn(received.current)} />
          </Line>
        )}
        <Switch
          label="Round Off"
          labelPosition="before"
          className={styles.switch}
          checked={isRoundedOff(draft)}
          onChange={(_, { checked }) => entry.update({ roundOff: checked })}
        />
      </div>
      <div className={mergeClasses(styles.half, styles.money)}>
        <div className={mergeClasses(styles.line, styles.total)}>
          <span className={styles.label}>Total</span>
          <bdi className={mergeClasses(styles.amount, styles.brand)}>{chargedRs(figures.grandTotal)}</bdi>
        </div>
        {/* The change to give comes into view with the box for the money. */}
        <div
          className={styles.payment}
          onFocus={({ currentTarget }) => currentTarget.scrollIntoView({ block: 'nearest' })}
        >
          <KeyTip actionId="sale.payment">
            <div className={styles.line}>
              <span>{entry.kind.amountLabel}</span>
              <DecimalBox
                {...receivedMark}
                {...TAKES_MONEY}
                size="large"
                aria-label={entry.kind.amountLabel}
                className={styles.received}
                inputRef={useMergedRefs(received, receivedRef)}
                disabled={isOnCredit(draft.paymentMethod)}
                value={draft.received}
                onType={entry.typeReceived}
              />
            </div>
          </KeyTip>
          {receivedFault && <FaultLine fault={receivedFault} className={styles.fault} />}
          {byAccount > 0 && (
            <Line label={`Settled by ${settler ?? 'the account'}`} amount={chargedRs(byAccount)} look={styles.green} />
          )}
          <Line
            label={<b>{rest.label}</b>}
            amount={chargedRs(rest.amount)}
            look={mergeClasses(isOwed && styles.red, styles.balance)}
          />
          {notes.length > 0 && <span className={styles.small}>{notes.join(' ')}</span>}
        </div>
      </div>
    </div>
  );
}

/**
 * Works in two steps: the effect asks for the party's ledger, and the reader below picks the
 * account out of the books. Without a party, nothing is asked for and the answer stays undefined.
 */
function useAccount({ partyId, ref }: BillDraft, kind: BillKind): AccountBeside | undefined {
  // Depends on the party alone, so typing an amount doesn't ask for the ledger again. The
  // promise's result isn't used here, as the account is read from the books.
  useEffect(() => {
    // Without an answer the bill is paid as one of somebody without an account.
    if (partyId) ensurePartyLedger(partyId).catch(() => undefined);
  }, [partyId]);
  // `accountOf` answers only for sale invoices and purchase bills. Bills of other kinds, such as
  // returns, are therefore settled without an account even if they have a party.
  return useFromBooks(() => accountOf({ partyId, ref }, kind), [partyId, kind, ref], 'everything');
}

interface LineProps {
  label: ReactNode;
  /**
   * Already formatted, sign included, since the line does no arithmetic.
   */
  amount: string;
  /** Classes of the amount. */
  look?: string | false;
  /** The control that changes the amount. */
  children?: ReactNode;
}

/**
 * `look` is merged after the basic class of the amount, so its rules win where both set the same
 * property. The `bdi` keeps the direction of the amount's text apart from that of the label.
 */
function Line({ label, amount, look, children }: LineProps) {
  const styles = useStyles();
  return (
    <div className={styles.line}>
      <span className={styles.label}>{label}</span>
      {children}
      <bdi className={mergeClasses(styles.amount, look)}>{amount}</bdi>
    </div>
  );
}

/** Chooses the tax of the whole bill, or shows the one that the tax authority sets. */
function BillTax({ onTaken }: { onTaken: () => void }) {
  const styles = useStyles();
  const entry = useBillEntry();
  // The draft's own rate is renamed because it may differ from the one in the figures, and both
  // are needed below.
  const { taxId, taxRate: storedRate, paymentMethod } = useBill(({ draft }) => draft);
  const taxRate = useBill(({ figures }) => figures.taxRate);
  const settings = useSettings();
  // In this case the rate is only shown. No picker is rendered, so `onTaken` is never called and
  // the focus stays where it is.
  if (entry.kind.isInvoice && srbTaxActive(settings)) {
    const srbLabel = `SRB — ${taxPaymentMode(paymentMethod)} (${taxRate}%)`;
    // The label names the authority only if the bill's rate is what the settings give for this
    // payment method now. If the figures carry 13 and the settings say 15, the bill is labelled by
    // its own 13 instead.
    const isSrbRate = taxRate === srbTaxRate(settings.taxIntegration, paymentMethod);
    return <span className={styles.small}>{isSrbRate ? srbLabel : storedTaxLabel(taxRate)}</span>;
  }
  // For `TAX_AS_PAID` the picker gets the rate that the figures work with, otherwise the one in
  // the draft. Choosing changes only `taxId`; the amount beside it comes from the figures.
  return (
    <span className={styles.tax}>
      <TaxPicker
        taxId={taxId}
        storedRate={taxId === TAX_AS_PAID ? taxRate : storedRate}
        onChoose={(chosen) => entry.update({ taxId: chosen })}
        onTaken={onTaken}
      />
    </span>
  );
}
