import { useState } from 'react';
import { Button, Field, Input, Radio, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { UNITS, createUnitConversionAction, hasUnitConversion, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { sanitizePositiveNumberInput, FormDialog, notify, useFreshForm } from '#kit';
import type { UnitRow } from '#shared/records/items';
import { ADD_UNIT, QUICK_ADDS, type QuickAdds } from './quickAdds';
import { RecordPicker } from './RecordPicker';

/** The units that an item is counted in. One of the base unit is `conversionRate` of the second. */
interface ItemUnits {
  unitId: number | null;
  secondaryUnitId: number | null;
  conversionRate: string;
}

type WhichUnit = 'unitId' | 'secondaryUnitId';

interface SelectUnitDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  units: ItemUnits;
  onSave: (units: ItemUnits) => void;
  /** As the checkout has it: with "Save & New", and only a base unit can be added. */
  quick?: boolean;
  quickAdds?: QuickAdds;
}

const useStyles = makeStyles({
  lists: { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: tokens.spacingHorizontalM },
  sideBySide: { gridTemplateColumns: 'repeat(2, minmax(0, 1fr))' },
  rate: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: tokens.spacingHorizontalS },
  box: { width: '100px' },
});

const nameOf = ({ full, short }: UnitRow): string => (full ? `${full} (${short})` : short);
const fullNameOf = ({ full, short }: UnitRow): string => full || short;

/** Chooses what an item is counted in, and how many of a second unit one of the first is. */
export function SelectUnitDialog(props: SelectUnitDialogProps) {
  const { open, onOpenChange, units: given, onSave, quick = false, quickAdds = QUICK_ADDS } = props;
  const styles = useStyles();
  const known = useFromBooks(() => [...UNITS], [], 'units');
  const mayAdd = usePermissions().can('items', 'add');
  const [{ unitId, secondaryUnitId, conversionRate }, change] = useFreshForm(open, () => given);
  const [addingFor, setAddingFor] = useState<WhichUnit>();
  const base = known.find(({ id }) => id === unitId);
  const second = known.find(({ id }) => id === secondaryUnitId);

  const save = async (): Promise<boolean> => {
    if (!(await applyConversion(base, second, conversionRate))) return false;
    onSave({ unitId, secondaryUnitId, conversionRate });
    return true;
  };
  const saveAndGoOn = async (): Promise<void> => {
    if (await save()) change({ secondaryUnitId: null, conversionRate: '' });
  };
  const addEntry = (which: WhichUnit) =>
    mayAdd ? { value: ADD_UNIT, label: '+ Add New Unit', open: () => setAddingFor(which) } : undefined;

  return (
    <>
      <FormDialog
        open={open}
        onOpenChange={onOpenChange}
        title="Select Unit"
        maxWidth={quick ? 460 : 520}
        primaryLabel="Save"
        extraActions={quick && <Button onClick={() => void saveAndGoOn()}>Save & New</Button>}
        onSubmit={save}
      >
        <div className={mergeClasses(styles.lists, !quick && styles.sideBySide)}>
          <Field label="Base Unit">
            <RecordPicker
              rows={known}
              nameOf={nameOf}
              id={unitId}
              offersNone
              add={addEntry('unitId')}
              onPick={(next) => next !== unitId && change({ unitId: next, secondaryUnitId: null, conversionRate: '' })}
            />
          </Field>
          <Field label="Secondary Unit">
            <RecordPicker
              disabled={!base}
              rows={known.filter(({ id }) => id !== unitId)}
              nameOf={nameOf}
              id={secondaryUnitId}
              offersNone
              add={quick ? undefined : addEntry('secondaryUnitId')}
              onPick={(next) => change({ secondaryUnitId: next, conversionRate: '' })}
            />
          </Field>
        </div>
        {base && second && (
          <Field label="Conversion Rates">
            <div className={styles.rate}>
              <Radio checked tabIndex={-1} label={`1 ${fullNameOf(base)} =`} />
              <Input
                className={styles.box}
                aria-label={`${fullNameOf(second)} in one ${fullNameOf(base)}`}
                autoComplete="off"
                inputMode="decimal"
                placeholder="0"
                value={conversionRate}
                onChange={(_, { value }) => change({ conversionRate: sanitizePositiveNumberInput(value) })}
              />
              {fullNameOf(second)}
            </div>
          </Field>
        )}
      </FormDialog>
      <quickAdds.Unit
        open={addingFor !== undefined}
        onOpenChange={() => setAddingFor(undefined)}
        onAdded={(id) => addingFor && change({ [addingFor]: id })}
      />
    </>
  );
}

/**
 * Whether the units and their rate go together. Two units that no conversion links yet get this one, for the whole
 * shop; if that fails, the item still has its own rate.
 */
async function applyConversion(base: UnitRow | undefined, second: UnitRow | undefined, typedRate: string) {
  const rate = Number(typedRate);
  if (!second && typedRate.trim()) return warn('Select a secondary unit for that conversion rate');
  if (second && !(rate > 0)) return warn('Enter a conversion rate');
  if (base && second && !hasUnitConversion(base.id, second.id)) {
    const isAdded = await createUnitConversionAction(base.id, rate, second.id);
    if (isAdded) notify('Conversion added');
  }
  return true;
}

function warn(title: string): false {
  notify({ title, intent: 'warning' });
  return false;
}
