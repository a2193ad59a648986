import { useState, type MouseEvent } from 'react';
import { Button, Field, Link, Radio, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { UNITS, createUnitConversionAction, hasUnitConversion, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { DecimalBox, FormDialog, notify, showFaults, useFreshForm } from '#kit';
import type { UnitRow } from '#shared/records/items';
import { meaningOfRate } from '#shared/rules/rateMeaning';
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
  // Its line is there before a rate is typed, so that the dialog doesn't grow under the fingers.
  meaning: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: tokens.spacingHorizontalM,
    minHeight: tokens.lineHeightBase300,
    fontSize: tokens.fontSizeBase300,
    lineHeight: tokens.lineHeightBase300,
  },
});

const nameOf = ({ full, short }: UnitRow): string => (full ? `${full} (${short})` : short);
const fullNameOf = ({ full, short }: UnitRow): string => full || short;

/** Chooses what an item is counted in, and how many of a second unit one of the first is. */
export function SelectUnitDialog(props: SelectUnitDialogProps) {
  const { open, onOpenChange, units: given, onSave, quick = false, quickAdds = QUICK_ADDS } = props;
  const styles = useStyles();
  const known = useFromBooks(() => [...UNITS], [], 'units');
  const mayAdd = usePermissions().can('items', 'add');
  const [{ unitId, secondaryUnitId, conversionRate, saved, wasRefused }, change] = useFreshForm(open, () => ({
    ...given,
    saved: given,
    wasRefused: false,
  }));
  const [addingFor, setAddingFor] = useState<WhichUnit>();
  const base = known.find(({ id }) => id === unitId);
  const second = known.find(({ id }) => id === secondaryUnitId);

  const problem = problemOf(second, conversionRate);
  const told = wasRefused ? problem : undefined;
  const meaning = base && second && meaningOfRate(Number(conversionRate), base, second);

  const save = async (): Promise<boolean> => {
    change({ wasRefused: problem !== undefined });
    if (problem) return false;
    if (base && second) await linkUnits(base, second, Number(conversionRate));
    onSave({ unitId, secondaryUnitId, conversionRate });
    return true;
  };
  const saveAndGoOn = async ({ currentTarget }: MouseEvent): Promise<void> => {
    const next = { unitId, secondaryUnitId: null, conversionRate: '' };
    if (problem) showFaults(() => change({ wasRefused: true }), currentTarget.closest('[role=dialog]'));
    else if (await save()) change({ ...next, saved: next });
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
        entered={
          unitId !== saved.unitId ||
          secondaryUnitId !== saved.secondaryUnitId ||
          conversionRate !== saved.conversionRate
        }
        extraActions={quick && <Button onClick={(event) => void saveAndGoOn(event)}>Save & New</Button>}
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
          <Field label="Secondary Unit" validationMessage={told?.secondUnit}>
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
          <Field
            label="Conversion Rates"
            validationMessage={told?.rate}
            hint={{
              className: styles.meaning,
              children: (
                <>
                  <span role="status">{meaning?.says}</span>
                  {meaning?.opposite !== undefined && (
                    <Link
                      as="button"
                      type="button"
                      onClick={() => change({ conversionRate: String(meaning.opposite) })}
                    >
                      It is the other way round
                    </Link>
                  )}
                </>
              ),
            }}
          >
            <div className={styles.rate}>
              <Radio checked tabIndex={-1} label={`1 ${fullNameOf(base)} =`} />
              <DecimalBox
                className={styles.box}
                aria-label={`${fullNameOf(second)} in one ${fullNameOf(base)}`}
                value={conversionRate}
                onType={(text) => change({ conversionRate: text })}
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

/** Why the units and their rate don't go together, at the field where that is put right. */
function problemOf(second: UnitRow | undefined, typedRate: string): { secondUnit?: string; rate?: string } | undefined {
  if (!second) return typedRate.trim() ? { secondUnit: 'Select a secondary unit for that conversion rate' } : undefined;
  return Number(typedRate) > 0 ? undefined : { rate: 'Enter a conversion rate' };
}

/**
 * Two units that no conversion links yet get this one, for the whole shop. If that fails, the item still has its own
 * rate.
 */
async function linkUnits(base: UnitRow, second: UnitRow, rate: number): Promise<void> {
  if (hasUnitConversion(base.id, second.id)) return;
  if (await createUnitConversionAction(base.id, rate, second.id)) notify('Conversion added');
}
