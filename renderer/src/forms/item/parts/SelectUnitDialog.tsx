/*
 * Lets the user choose a base unit, an optional second unit and the rate between them, and hands
 * them to `onSave` with the rate stated from the base unit. The form holds the rate as a typed
 * line that may begin with either unit: `lineOf` makes that line from stored units, and `chosen`
 * turns it back into a stored rate. Saving first links the two units in the books where no link
 * exists, then passes the choice on. A missing unit is added in the `quickAdds.Unit` dialog, whose
 * new id goes to the picker that asked for it.
 */
import { useEffect, useState, type MouseEvent } from 'react';
import { Button, Field, Link, Radio, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { UNITS, createUnitConversionAction, getUnitById, hasUnitConversion, useFromBooks } from '#data/books';
import { usePermissions } from '#data/rights/usePermissions';
import { DecimalBox, FormDialog, notify, showFaults, useFreshForm, type DialogState } from '#kit';
import type { UnitRow } from '#shared/records/items';
import { rateInWords } from '#shared/rules/rateInWords';
import { inverseOf } from '#shared/rules/units';
import { holdsSeveral } from './newItem';
import { ADD_UNIT, QUICK_ADDS, type QuickAdds } from './quickAdds';
import { RecordPicker } from './RecordPicker';

/** The units that an item is counted in. One of the base unit is `conversionRate` of the second. */
interface ItemUnits {
  unitId: number | null;
  secondaryUnitId: number | null;
  /**
   * A text, as it comes from a form. A blank one counts as no rate.
   */
  conversionRate: string;
}

type WhichUnit = 'unitId' | 'secondaryUnitId';

interface SelectUnitDialogProps extends DialogState {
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

const nameOf = ({ full, short }: UnitRow): string => (full && full !== short ? `${full} (${short})` : short);
const fullNameOf = ({ full, short }: UnitRow): string => full || short;

/**
 * The line "1 Carton = 12 Piece" as it is typed. Turned, it begins with the second unit. Of "1 Yard = 0.9144 Metre" and
 * "1 Metre = 1.0936132983377078 Yard", only the short one was typed. Where both are short, the bigger unit begins.
 */
const lineOf = ({ unitId, secondaryUnitId, conversionRate }: ItemUnits) => {
  const rate = Number(conversionRate);
  // The check keeps the inverse from being taken of zero, of a blank or of a text that is no
  // number.
  const turned = rate > 0 ? String(inverseOf(rate)) : '';
  const [isShort, isTurnedShort] = [conversionRate, turned].map((text) => text.length < 10);
  // "12" stays, as its inverse is a long fraction. "0.5" and its inverse "2" are both short and
  // the rate is below 1, so the line is turned and reads "2". "0.9144" stays although it is below
  // 1, because only its inverse is long. Without a rate above zero the line begins with the base
  // unit.
  const isTurned = rate > 0 && (isShort === isTurnedShort ? rate < 1 : isTurnedShort === true);
  return { unitId, secondaryUnitId, isTurned, typed: isTurned ? turned : conversionRate };
};

/** Chooses an item's unit, and how many of a second one it holds. A new shop begins by adding a unit. */
export function SelectUnitDialog(props: SelectUnitDialogProps) {
  const { units: given, onSave, quick = false, quickAdds = QUICK_ADDS, ...frame } = props;
  const styles = useStyles();
  const known = useFromBooks(() => [...UNITS], [], 'units');
  const mayAdd = usePermissions().can('items', 'add');
  // `typed` belongs to the line as shown, so it means nothing without `isTurned`. `saved` is what
  // the dialog compares the form with to tell whether something was entered; "Save & New" replaces
  // it.
  const [{ unitId, secondaryUnitId, isTurned, typed, saved, wasRefused }, change] = useFreshForm(frame.open, () => ({
    ...lineOf(given),
    saved: given,
    wasRefused: false,
  }));
  const [addingFor, setAddingFor] = useState<WhichUnit>();
  const asksForFirst = frame.open && mayAdd && known.length === 0;
  // Runs when `asksForFirst` changes, not when the adding dialog closes. Somebody who cancels that
  // one is therefore not asked again while this dialog stays open.
  useEffect(() => {
    if (!asksForFirst) return undefined;
    // The list of units gets the focus first, so that it is there again afterwards.
    const frame = requestAnimationFrame(() => setAddingFor('unitId'));
    // Closing the dialog before the next frame cancels the request, or the adding dialog would
    // open on its own.
    return () => cancelAnimationFrame(frame);
  }, [asksForFirst]);
  const base = known.find(({ id }) => id === unitId);
  const second = known.find(({ id }) => id === secondaryUnitId);
  // The order in which the line is read: one `first` is `typed` of `other`.
  const [first, other] = isTurned ? [second, base] : [base, second];

  const rate = Number(typed);
  // A rate is only needed with a second unit. A blank, a zero and a text that is no number are all
  // refused then.
  const isRefused = second !== undefined && !(rate > 0);
  // Back to the base unit's view. With Piece as the base and Carton as the second unit, the turned
  // line "1 Carton = 12 Piece" is stored as the inverse of 12, about 0.0833 Carton in a Piece.
  // Turning the line by its link keeps the typed 12, so it then says "1 Piece = 12 Carton" and 12
  // itself is stored.
  const chosen: ItemUnits = {
    unitId,
    secondaryUnitId,
    conversionRate: second && rate > 0 ? String(isTurned ? inverseOf(rate) : rate) : '',
  };

  const save = async (): Promise<boolean> => {
    // Also clears the mark of an earlier refusal once the rate is good.
    change({ wasRefused: isRefused });
    if (isRefused) return false;
    // Takes the line as typed, so the rate needs no inverse here. The item's units are passed on
    // even if no link could be made.
    if (first && other) await linkUnits(first, other, rate);
    onSave(chosen);
    return true;
  };
  const saveAndGoOn = async ({ currentTarget }: MouseEvent): Promise<void> => {
    // The base unit stays for the next round; the second unit and its rate go. As `saved` becomes
    // the same, the form then counts as untouched.
    const next = { unitId, secondaryUnitId: null, conversionRate: '' };
    if (isRefused) showFaults(() => change({ wasRefused: true }), currentTarget.closest('[role=dialog]'));
    else if (await save()) change({ ...lineOf(next), saved: next });
  };
  // Drops the old rate, which belonged to another pair, and begins the line with the unit that
  // holds several of the other. The unit is looked up in the books and not in `known`, which dates
  // from the last render and can lack one that was just added.
  const pickSecond = (id: number | null): void => {
    const picked = getUnitById(id);
    change({ secondaryUnitId: id, typed: '', isTurned: !!base && !!picked && holdsSeveral(picked, base) });
  };
  // Without the right to add items, the pickers get no such entry.
  const addEntry = (which: WhichUnit) =>
    mayAdd ? { value: ADD_UNIT, label: '+ Add New Unit', open: () => setAddingFor(which) } : undefined;

  return (
    <>
      <FormDialog
        {...frame}
        title="Select Unit"
        maxWidth={quick ? 460 : 520}
        primaryLabel="Save"
        entered={
          unitId !== saved.unitId ||
          secondaryUnitId !== saved.secondaryUnitId ||
          typed !== lineOf(saved).typed ||
          isTurned !== lineOf(saved).isTurned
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
              onPick={(next) => next !== unitId && change({ unitId: next, secondaryUnitId: null, typed: '' })}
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
              onPick={pickSecond}
            />
          </Field>
        </div>
        {first && other && (
          <Field
            label="Conversion Rates"
            validationMessage={wasRefused && isRefused ? 'Enter a conversion rate' : undefined}
            hint={{
              className: styles.meaning,
              children: (
                <>
                  <span role="status">{rateInWords(first, rate, other)}</span>
                  <Link as="button" type="button" onClick={() => change({ isTurned: !isTurned })}>
                    It is the other way round
                  </Link>
                </>
              ),
            }}
          >
            <div className={styles.rate}>
              <Radio checked tabIndex={-1} label={`1 ${fullNameOf(first)} =`} />
              <DecimalBox
                className={styles.box}
                aria-label={`${fullNameOf(other)} in one ${fullNameOf(first)}`}
                value={typed}
                onType={(text) => change({ typed: text })}
              />
              {fullNameOf(other)}
            </div>
          </Field>
        )}
      </FormDialog>
      <quickAdds.Unit
        open={addingFor !== undefined}
        onOpenChange={() => setAddingFor(undefined)}
        onAdded={(id) => {
          // `addingFor` still names the picker that asked, as the adding dialog tells the id
          // before its save is done.
          if (addingFor === 'secondaryUnitId') pickSecond(id);
          else change({ unitId: id });
        }}
      />
    </>
  );
}

/** Links two units for the whole shop, unless they are already. If that fails, the item still has its own rate. */
async function linkUnits(first: UnitRow, other: UnitRow, rate: number): Promise<void> {
  // An existing link is left as it is, even if its rate differs from the one typed for this item.
  if (hasUnitConversion(first.id, other.id)) return;
  if (await createUnitConversionAction(first.id, rate, other.id)) notify('Conversion added');
}
