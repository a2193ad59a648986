/*
 * Lets the user pick an item's base unit, a second unit and the rate between them, and hands all
 * three to the caller in one `onSave`. Until then the edits stay in the dialog's own form, so
 * closing it reports no units to the caller. Both ways of saving go through `applyConversion`,
 * which checks the rate, stores the conversion if the pair has none yet and then calls `onSave`. A
 * unit made in the nested `AddUnitDialog` is chosen as the base unit.
 */
import { useState } from 'react';
import { Button, Dropdown, Field, Input, Option, Radio, makeStyles } from '@fluentui/react-components';
import {
  UNITS,
  createUnitAction,
  createUnitConversionAction,
  getUnitById,
  hasUnitConversion,
  newestOf,
} from '#data/books';
import { AddOption, sanitizePositiveNumberInput, FormDialog, notify, useFreshForm } from '#kit';
import type { UnitRow } from '#shared/records/items';
import { AddUnitDialog } from '../quickAdd/smallForms';

/** The units that an item is counted in. One of the base unit is `conversionRate` of the second. */
export interface ItemUnits {
  /**
   * Null means that no unit is chosen, which the list shows as None.
   */
  unitId: number | null;
  secondaryUnitId: number | null;
  /**
   * Held as text, empty where there is no rate; `applyConversion` reads it as a number only to
   * check it and to store the conversion.
   */
  conversionRate: string;
}

interface PosSelectUnitDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  units: ItemUnits;
  onSave: (units: ItemUnits) => void;
}

/**
 * Shares the option values with the unit ids, so it must not read as a number. It is caught before
 * `Number()` and never reaches the form.
 */
const ADD_UNIT = '__add_unit__';
const NONE = 'None';

const useStyles = makeStyles({
  form: { display: 'grid', gap: '12px' },
  rate: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  box: { width: '100px' },
});

/**
 * A unit with both names reads "Kilogram (Kg)"; one without a full name reads just "Kg".
 */
const nameOf = ({ full, short }: UnitRow): string => (full ? `${full} (${short})` : short);
const fullNameOf = ({ full, short }: UnitRow): string => full || short;

/** Chooses what an item is counted in, and how many of a second unit one of the first is. */
export function PosSelectUnitDialog({ open, onOpenChange, units: given, onSave }: PosSelectUnitDialogProps) {
  const styles = useStyles();
  const [{ unitId, secondaryUnitId, conversionRate }, change] = useFreshForm(open, () => given);
  const [addUnitOpen, setAddUnitOpen] = useState(false);
  const base = getUnitById(unitId);
  const second = getUnitById(secondaryUnitId);

  const warn = (title: string): false => {
    notify({ title, intent: 'warning' });
    return false;
  };
  // Answers false after a warning, with nothing stored or reported, when the rate and the second
  // unit do not fit together. It answers true once `onSave` has been called, and `applyAndGoOn`
  // relies on that.
  const applyConversion = async (): Promise<boolean> => {
    const rate = Number(conversionRate);
    // Picking None below also empties the rate, so this catches a rate that came in with the given
    // units. Spaces alone count as no rate.
    if (!second && conversionRate.trim()) return warn('Select a secondary unit for that conversion rate');
    // Written as `!(rate > 0)` so that NaN is refused too: an empty box reads as 0 and "." as NaN.
    if (second && !(rate > 0)) return warn('Enter a conversion rate');
    if (base && second && !hasUnitConversion(base.id, second.id)) {
      const isAdded = await createUnitConversionAction(base.id, rate, second.id);
      if (isAdded) notify('Conversion added');
    }
    onSave({ unitId, secondaryUnitId, conversionRate });
    return true;
  };
  // Keeps the base unit, so that its next conversion can follow: after 1 Box = 12 Pcs, Box stays
  // chosen while the second unit and the 12 are cleared.
  const applyAndGoOn = async (): Promise<void> => {
    if (await applyConversion()) change({ secondaryUnitId: null, conversionRate: '' });
  };

  return (
    <>
      <FormDialog
        open={open}
        onOpenChange={onOpenChange}
        title="Select Unit"
        maxWidth={460}
        primaryLabel="Save"
        extraActions={<Button onClick={() => void applyAndGoOn()}>Save & New</Button>}
        onSubmit={applyConversion}
      >
        <div className={styles.form}>
          <Field label="Base Unit">
            <Dropdown
              value={base ? nameOf(base) : NONE}
              selectedOptions={[String(unitId ?? NONE)]}
              onOptionSelect={(_, { optionValue }) => {
                if (optionValue === ADD_UNIT) return setAddUnitOpen(true);
                const next = optionValue === NONE ? null : Number(optionValue);
                // The rate counts in the old base unit, and the new one may be the very unit
                // chosen as second, so both are cleared. Picking the same unit again keeps them.
                if (next !== unitId) change({ unitId: next, secondaryUnitId: null, conversionRate: '' });
              }}
            >
              <AddOption value={ADD_UNIT}>+ Add New Unit</AddOption>
              <Option value={NONE}>{NONE}</Option>
              {UNITS.map((unit) => (
                <Option key={unit.id} value={String(unit.id)}>
                  {nameOf(unit)}
                </Option>
              ))}
            </Dropdown>
          </Field>
          <Field label="Secondary Unit">
            <Dropdown
              disabled={!base}
              value={second ? nameOf(second) : NONE}
              selectedOptions={[String(secondaryUnitId ?? NONE)]}
              onOptionSelect={(_, { optionValue }) =>
                change({ secondaryUnitId: optionValue === NONE ? null : Number(optionValue), conversionRate: '' })
              }
            >
              <Option value={NONE}>{NONE}</Option>
              {UNITS.filter(({ id }) => id !== unitId).map((unit) => (
                <Option key={unit.id} value={String(unit.id)}>
                  {nameOf(unit)}
                </Option>
              ))}
            </Dropdown>
          </Field>
          {base && second && (
            <Field label="Conversion Rates">
              <div className={styles.rate}>
                <Radio checked label={`1 ${fullNameOf(base)} =`} />
                <Input
                  className={styles.box}
                  aria-label={`${fullNameOf(second)} in one ${fullNameOf(base)}`}
                  inputMode="decimal"
                  placeholder="0"
                  value={conversionRate}
                  onChange={(_, { value }) => change({ conversionRate: sanitizePositiveNumberInput(value) })}
                />
                {fullNameOf(second)}
              </div>
            </Field>
          )}
        </div>
      </FormDialog>
      <AddUnitDialog
        open={addUnitOpen}
        onOpenChange={setAddUnitOpen}
        onSave={async ({ full, short }) => {
          if (!(await createUnitAction(full, short))) return false;
          notify({ title: 'Unit added', body: short });
          // The action's result only tells whether it worked, so the new unit is looked up by the
          // short name just saved.
          change({ unitId: newestOf(UNITS, (unit) => unit.short === short)?.id ?? null });
          return true;
        }}
      />
    </>
  );
}
