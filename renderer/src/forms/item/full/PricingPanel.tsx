/*
 * Draws the prices of an item and the optional details below them. The settings and the kind of
 * item decide which boxes appear; a box that is hidden leaves its value in the form untouched.
 * Where the price comes from the MRP, the two MRP boxes are the inputs and the sale price is shown
 * read-only. Most boxes are `FormBox`es, which also show what the last Save refused, while the
 * description and custom fields write to the form directly.
 */
import type { ReactNode } from 'react';
import { Field, Input, Textarea, makeStyles, tokens } from '@fluentui/react-components';
import { CUSTOM_FIELDS, CUSTOM_LABELS } from '#shared/records/items';
import { FormBox, type OpenForm } from './FormBox';
import { isPriceFromMrp, mrpChange } from './itemForm';
import { LINE, afterSign, windowUpTo } from '#kit';

/**
 * Spread into each price box: `isAmount` makes `FormBox` draw its decimal box, and the rest adds
 * the currency sign. Percentages and quantities set `isAmount` alone.
 */
const RUPEES = { isAmount: true, ...afterSign('Rs') } as const;

/**
 * The inner `min(210px, 100%)` keeps a column from being wider than the panel: at 180px it shrinks
 * to 180px instead of overflowing. A fieldset by default does not get narrower than its content,
 * hence `minWidth: 0` on the section.
 */
const useStyles = makeStyles({
  grid: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fit, minmax(min(210px, 100%), 1fr))',
    gap: tokens.spacingHorizontalM,
  },
  wide: { gridColumn: '1 / -1' },
  section: {
    gridColumn: '1 / -1',
    minWidth: 0,
    margin: 0,
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM} ${tokens.spacingVerticalM}`,
    border: LINE,
    borderRadius: tokens.borderRadiusXLarge,
  },
  heading: { paddingInline: tokens.spacingHorizontalSNudge, fontWeight: tokens.fontWeightSemibold },
  sectionGrid: {
    display: 'grid',
    gridAutoFlow: 'column',
    gridAutoColumns: 'minmax(0, 1fr)',
    gap: tokens.spacingHorizontalM,
    [windowUpTo(767)]: { gridAutoFlow: 'row' },
  },
  box: { minWidth: 0 },
});

/**
 * Both MRP boxes send their text through `mrpChange`, which gets the whole form because the sale
 * price rests on the two figures together. Text equal to what the form already holds is dropped
 * first, so the price is worked out again only after a real edit.
 */
export function PricingPanel({ of }: { of: OpenForm }) {
  const { form, change, settings } = of;
  const styles = useStyles();
  const isProduct = form.kind === 'product';
  // One answer both shows the MRP section and locks the sale price. They have to agree, or a typed
  // price could compete with the calculated one.
  const fromMrp = isPriceFromMrp(form, settings);
  // Each key does three jobs: it is the setting that turns the field on, the key of its label and
  // the key of its value in `form.custom`. Edits spread the old `custom` first, so fields that are
  // turned off keep their values.
  const customFields = CUSTOM_FIELDS.filter((key) => settings[key]);
  return (
    <div className={styles.grid}>
      {fromMrp && (
        <Section heading="MRP">
          <FormBox
            {...RUPEES}
            of={of}
            field="mrp"
            label="MRP"
            hint="Maximum Retail Price"
            onType={(text) => text !== form.mrp && change(mrpChange(form, 'mrp', text))}
          />
          <FormBox
            of={of}
            field="mrpDiscPercent"
            isAmount
            sign="%"
            label="Disc. On MRP For Sale (%)"
            hint="Sale Price = MRP - discount on MRP"
            onType={(text) => text !== form.mrpDiscPercent && change(mrpChange(form, 'mrpDiscPercent', text))}
          />
        </Section>
      )}
      {isProduct && (
        <FormBox {...RUPEES} of={of} field="purchasePrice" label="Purchase Price" hint="Cost to buy a single unit" />
      )}
      <FormBox
        {...RUPEES}
        of={of}
        field="salePrice"
        label="Sale Price"
        required
        readOnly={fromMrp}
        hint={fromMrp ? 'Auto-calculated from MRP - discount on MRP' : 'Price to sell a single unit'}
      />
      {isProduct && settings.wholesalePricing && (
        <Section heading="Wholesale Price">
          <FormBox
            {...RUPEES}
            of={of}
            field="wholesalePrice"
            label="Wholesale Price"
            hint="Applied instead of Sale Price once the sold quantity reaches Min. Wholesale Qty"
          />
          <FormBox
            of={of}
            field="minWholesaleQty"
            isAmount
            label="Min. Wholesale Qty"
            hint="Minimum sale quantity to qualify for Wholesale Price"
          />
        </Section>
      )}
      {isProduct && settings.model && (
        <FormBox of={of} field="modelNumber" label="Model Number" placeholder="Optional" />
      )}
      {isProduct && settings.size && <FormBox of={of} field="size" label="Size" placeholder="e.g. 500g, XL" />}
      {settings.description && (
        <Field label="Description" className={styles.wide}>
          <Textarea
            rows={3}
            placeholder="Optional notes about this item"
            value={form.description}
            onChange={(_, { value }) => change({ description: value })}
          />
        </Field>
      )}
      {customFields.length > 0 && (
        <Section heading="Item Custom Fields">
          {customFields.map((key) => (
            <Field key={key} label={CUSTOM_LABELS[key]}>
              <Input
                className={styles.box}
                autoComplete="off"
                placeholder={CUSTOM_LABELS[key]}
                value={form.custom[key] ?? ''}
                onChange={(_, { value }) => change({ custom: { ...form.custom, [key]: value } })}
              />
            </Field>
          ))}
        </Section>
      )}
    </div>
  );
}

/**
 * Groups related boxes in a fieldset, whose legend names the group for screen readers too. It
 * takes a full row of the panel and sets its boxes side by side in equal columns, however many
 * there are; in narrow windows they stack. The grid sits on an inner div so that the legend stays
 * out of the columns.
 */
function Section({ heading, children }: { heading: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <fieldset className={styles.section}>
      <legend className={styles.heading}>{heading}</legend>
      <div className={styles.sectionGrid}>{children}</div>
    </fieldset>
  );
}
