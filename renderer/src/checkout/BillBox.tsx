/*
 * Shows the totals of the sale from subtotal to balance, with the boxes that change them in
 * between. The amounts come ready from the sale's figures and nothing is calculated here. What is
 * typed or chosen goes to the checkout, and the new draft and figures come back through `useSale`.
 * The rules in the figures decide whether discount and tax can be entered for the whole bill or
 * are only shown as sums of the rows.
 */
import type { ReactNode, Ref } from 'react';
import { Switch, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { formatRs } from '../data';
import { useEnterToAdvance } from '../kit';
import { useSettings } from '../settings/settingsStore';
import { isSrbTaxActive } from './core';
import { DecimalBox } from './DecimalBox';
import { TaxPicker } from './TaxPicker';
import { useCheckout, useSale } from './useSale';

interface BillBoxProps {
  /**
   * Stays unattached while discounts are given per item, because the box it belongs to is not
   * drawn then. Whoever moves the focus there must expect null.
   */
  discountRef: Ref<HTMLInputElement>;
  receivedRef: Ref<HTMLInputElement>;
  /**
   * Takes no row key, unlike its namesake in the cart table: the tax chosen here is that of the
   * whole bill.
   */
  onAddTax: () => void;
  /** Enter in the last box. */
  onDone: () => void;
}

const useStyles = makeStyles({
  box: {
    boxSizing: 'border-box',
    width: 'min(420px, 100%)',
    padding: '8px 16px',
    borderRadius: tokens.borderRadiusLarge,
    border: `1px solid ${tokens.colorNeutralStroke2}`,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  line: { display: 'flex', alignItems: 'center', gap: '12px', minHeight: '44px' },
  label: { flexGrow: 1 },
  amount: { flexShrink: 0, textAlign: 'end', fontVariantNumeric: 'tabular-nums', whiteSpace: 'nowrap' },
  semibold: { fontWeight: tokens.fontWeightSemibold },
  bold: { fontWeight: tokens.fontWeightBold },
  green: { color: tokens.colorPaletteGreenForeground1, fontWeight: tokens.fontWeightSemibold },
  red: { color: tokens.colorPaletteRedForeground1 },
  small: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
  total: {
    marginBlock: '4px',
    minHeight: '52px',
    borderTop: `1px solid ${tokens.colorNeutralStroke2}`,
    borderBottom: `1px solid ${tokens.colorNeutralStroke2}`,
    fontWeight: tokens.fontWeightBold,
    fontSize: tokens.fontSizeBase500,
  },
  brand: { color: tokens.colorBrandForeground1, fontSize: tokens.fontSizeBase600 },
  switch: { display: 'flex', justifyContent: 'space-between', minHeight: '44px', alignItems: 'center', marginInline: '-8px' },
  discount: { width: '80px' },
  tax: { width: '150px', minWidth: '120px' },
  received: { width: '130px' },
});

/** What the sale comes to, and what was taken for it. */
export function BillBox({ discountRef, receivedRef, onAddTax, onDone }: BillBoxProps) {
  const styles = useStyles();
  const checkout = useCheckout();
  // The draft holds what was entered and the figures hold what follows from it. Boxes show the
  // draft, so that a text still being typed is not replaced by a calculated amount.
  const draft = useSale((state) => state.draft);
  const figures = useSale((state) => state.figures);
  // While this is on, the rate follows from the way of payment, so a label takes the place of the
  // picker. Tax per item goes before it: with that rule on, neither label nor picker is drawn.
  const srbTaxActive = isSrbTaxActive(useSettings());
  // Listens on the surrounding box, where the key presses of all controls inside arrive by
  // bubbling. A control that stops the event would drop out of the sequence.
  const advance = useEnterToAdvance(onDone);
  const { itemWiseDiscount, itemWiseTax } = figures.rules;
  // A plain function and not a component. A component defined here would be a new type at each
  // render, so React would mount the discount box again and the focus would be lost while typing.
  // `look` styles the amount only, and `control` stands between label and amount. `bdi` keeps sign
  // and digits in order on a page that runs from right to left.
  const line = (label: ReactNode, amount: ReactNode, look?: string, control?: ReactNode) => (
    <div className={styles.line}>
      <span className={styles.label}>{label}</span>
      {control}
      <bdi className={mergeClasses(styles.amount, look)}>{amount}</bdi>
    </div>
  );

  // The minus signs are put in front here, so savings and discount must arrive as positive
  // amounts. The savings line appears only above zero. Any payment method but "bank" is labelled
  // "Cash" in the SRB line. On credit the received box is locked. `typeReceived` is handed over
  // without its object, so it has to work when called on its own.
  return (
    <div className={styles.box} data-tour="pos-totals" onKeyDown={advance}>
      {line('Subtotal', formatRs(figures.subtotal), styles.semibold)}
      {figures.wholesaleSavings > 0 &&
        line(<span className={styles.green}>Wholesale Price Applied</span>, `-${formatRs(figures.wholesaleSavings)}`, styles.green)}
      {itemWiseDiscount
        ? line('Discount (Item Wise)', `-${formatRs(figures.discountRs)}`, mergeClasses(styles.red, styles.semibold))
        : line(
            'Discount %',
            `-${formatRs(figures.discountRs)}`,
            styles.red,
            <DecimalBox
              aria-label="Discount %"
              className={styles.discount}
              inputRef={discountRef}
              value={draft.discountPct}
              onType={(discountPct) => checkout.update({ discountPct })}
            />,
          )}
      {itemWiseTax
        ? line('Tax (Item Wise)', formatRs(figures.taxRs), styles.semibold)
        : line(
            'Tax',
            formatRs(figures.taxRs),
            undefined,
            srbTaxActive ? (
              <span className={styles.small}>
                SRB — {draft.paymentMethod === 'bank' ? 'Card' : 'Cash'} ({figures.taxRate}%)
              </span>
            ) : (
              <span className={styles.tax}>
                <TaxPicker taxId={draft.taxId} onChoose={(taxId) => checkout.update({ taxId })} onAdd={onAddTax} />
              </span>
            ),
          )}
      <Switch
        label="Round Off"
        labelPosition="before"
        className={styles.switch}
        checked={draft.roundOff}
        onChange={(_, { checked }) => checkout.update({ roundOff: checked })}
      />
      <div className={mergeClasses(styles.line, styles.total)}>
        <span className={styles.label}>Total</span>
        <bdi className={mergeClasses(styles.amount, styles.brand)}>{formatRs(figures.grandTotal)}</bdi>
      </div>
      <div className={styles.line}>
        <span className={styles.label}>Received</span>
        <DecimalBox
          aria-label="Received"
          className={styles.received}
          inputRef={receivedRef}
          disabled={draft.paymentMethod === 'credit'}
          value={draft.received}
          onType={checkout.typeReceived}
        />
      </div>
      {line(<b>Balance</b>, formatRs(figures.balance), mergeClasses(styles.red, styles.bold))}
    </div>
  );
}
