// The dialogs that change stock, categories, brands and units: what each asks, and what it then writes.
import {
  ITEMS,
  UNITS,
  adjustStockAction,
  countStockAction,
  createUnitAction,
  createUnitConversionAction,
  deleteItemAction,
  deleteUnitConversionAction,
  formatNum,
  getItemById,
  getUnitById,
  getUnitShort,
  hasUnitConversion,
  itemChoice,
  itemRefCount,
  listedName,
  updateUnitAction,
} from '#data/books';
import { takenName } from '#forms/takenNames';
import { notifyWhenDone, type ActionDialogProps, type ConfirmDialogProps } from '#kit';
import { changesOf } from '#shared/records/changes';
import type { ItemRow, UnitRow } from '#shared/records/items';
import { toNumber } from '#shared/rules/amounts';
import { counted } from '#shared/rules/counted';
import { tidyName } from '#shared/rules/sameName';
import { typedStock } from '#shared/rules/stock';
import { rateInWords } from '#shared/rules/rateInWords';
import { itemsOf, type Group, type GroupKind } from './groups';

/**
 * The code that shows the dialog supplies the open state, so a form is only texts, fields and
 * callbacks, and can be built and tested without rendering.
 */
export type Form = Omit<ActionDialogProps, 'open' | 'onOpenChange'>;
/**
 * Nothing is deleted until remove is called. Its result tells the caller whether the deletion went
 * through.
 */
export type Question = Pick<ConfirmDialogProps, 'title' | 'message'> & { remove: () => Promise<boolean> };

/** Adds a category or brand, or renames the given one. */
export const groupForm = (kind: GroupKind, group?: Group): Form => ({
  title: `${group ? 'Edit' : 'Add'} ${kind.noun}`,
  primaryLabel: 'Save',
  maxWidth: 420,
  noSuccess: true,
  fields: [
    {
      key: 'name',
      label: `${kind.noun} Name`,
      required: true,
      span: 2,
      value: group?.name,
      placeholder: kind.example,
      // The group's own id goes along so that its present name does not count as taken when it is
      // edited. A new group has no id to exempt.
      problem: (name) => takenName(kind.noun === 'Brand' ? 'brand' : 'category', name, group?.id),
    },
  ],
  onSubmit({ name: typed = '' }) {
    // Tidied before the comparison below, so that stray blanks around an unchanged name do not
    // cause a write.
    const name = tidyName(typed);
    // Another window may have given it a new name since.
    if (name === group?.name) return true;
    return group
      ? notifyWhenDone(kind.rename(group.id, name), `${kind.noun} updated`)
      : notifyWhenDone(kind.create(name), `${kind.noun} added`);
  },
});

/**
 * Adds a unit, or edits the given one. The check on the short name and the submit both fall back
 * on the full name, and have to stay in step.
 */
export const unitForm = (unit?: UnitRow): Form => ({
  title: unit ? 'Edit Unit' : 'Add Unit',
  primaryLabel: 'Save',
  noSuccess: true,
  fields: [
    { key: 'full', label: 'Unit Name', required: true, value: unit?.full, placeholder: 'e.g. Kilogram' },
    {
      key: 'short',
      label: 'Short Name',
      value: unit?.short,
      placeholder: 'e.g. Kg',
      // A blank short name is checked as the full name, because that is what would be stored:
      // "tin" with no short name is refused when a unit "Tin" exists.
      problem: (short, { full = '' }) => takenName('unit', short.trim() || full, unit?.id),
    },
  ],
  onSubmit(values) {
    const full = tidyName(values.full ?? '');
    // Most units have only one name: a tin is a tin on the receipt, too.
    const short = tidyName(values.short ?? '') || full;
    return unit
      ? notifyWhenDone(updateUnitAction(unit.id, changesOf(unit, { full, short })), 'Unit updated')
      : notifyWhenDone(createUnitAction(full, short), 'Unit added');
  },
});

const ADJUSTMENTS = [
  { value: 'add', label: 'Add Stock' },
  { value: 'reduce', label: 'Reduce Stock' },
  { value: 'set', label: 'Set Exact' },
];

/**
 * Builds the form that corrects an item's stock. Adding and reducing store a movement, while
 * setting stores the counted figure itself.
 */
export function adjustStockForm(opened: ItemRow): Form {
  // The row passed in may be out of date, so the item is looked up again by its id. If it is gone,
  // the old row still lets the form be shown.
  const item = getItemById(opened.id) ?? opened;
  const { id, stock, unitId } = item;
  return {
    title: 'Adjust Stock',
    subtitle: listedName(item),
    primaryLabel: 'Save Adjustment',
    successTitle: 'Stock adjusted',
    successMessage: "The item's stock quantity has been updated.",
    fields: [
      {
        key: 'current',
        label: 'Current Stock',
        type: 'readonly',
        value: `${formatNum(stock)} ${getUnitShort(unitId)}`,
      },
      { key: 'mode', label: 'Adjustment', type: 'chips', value: 'add', options: ADJUSTMENTS },
      { key: 'qty', label: 'Quantity', type: 'number', required: true, placeholder: '0' },
      { key: 'reason', label: 'Reason / Remarks', type: 'textarea', placeholder: 'e.g. Stock count correction' },
    ],
    // The second argument may be left out, and countedAt is then undefined. It is passed on only
    // when the stock is set.
    onSubmit({ mode, qty, reason }, { qty: countedAt } = {}) {
      // This is the typed number. It hides the outer stock, which is the item's present stock
      // shown in the readonly field.
      const stock = toNumber(qty);
      // The typed figure is first read in the light of the item's units, then given its sign. With
      // 14 tablets to a strip, reducing by 0.357 strips moves 5 whole tablets.
      const moved = typedStock(stock, item) * (mode === 'reduce' ? -1 : 1);
      // A reason made up of blanks is stored as no reason.
      const why = reason?.trim() || undefined;
      const stored =
        mode === 'set' ? countStockAction({ id, stock, countedAt, reason: why }) : adjustStockAction(id, moved, why);
      return notifyWhenDone(stored, 'Stock adjusted');
    },
  };
}

/**
 * Links this unit to a second one. The factor says how many of the second unit one of this unit
 * holds: a box with factor 12 and pieces chosen means 12 pieces in a box.
 */
export function conversionForm(opened: UnitRow): Form {
  const unit = getUnitById(opened.id) ?? opened;
  // A unit cannot be linked to itself, so it is left out of the choices. Ids become strings for
  // the select field and are turned back with Number wherever they are used.
  const options = UNITS.filter(({ id }) => id !== unit.id).map(({ id, short }) => ({
    value: String(id),
    label: short,
  }));
  return {
    title: 'Add Unit Conversion',
    subtitle: unit.short,
    primaryLabel: 'Add Conversion',
    noSuccess: true,
    fields: [
      { key: 'base', label: 'Base Unit', type: 'readonly', value: `1 ${unit.short}` },
      {
        key: 'factor',
        label: 'Conversion Factor',
        type: 'number',
        required: true,
        placeholder: 'e.g. 12',
        // Reads both fields as typed so far, and stays blank while the choice matches no unit.
        hint({ factor, to }) {
          const other = getUnitById(Number(to));
          return other ? rateInWords(unit, toNumber(factor), other) : '';
        },
        // Zero and negative rates are refused, since neither can convert one unit into another.
        problem: (factor) => (toNumber(factor) > 0 ? undefined : 'Enter a conversion rate'),
      },
      {
        key: 'to',
        label: 'Secondary Unit',
        type: 'select',
        options,
        value: options[0]?.value,
        // The choice is empty when this is the only unit, as there is then no first option to
        // preselect.
        problem(to) {
          if (!to) return 'Select a secondary unit for that conversion rate';
          // A link counts whichever of the two units it was made from, so a pair cannot get a
          // second, conflicting rate.
          return hasUnitConversion(unit.id, Number(to)) ? 'A conversion already links these units' : undefined;
        },
      },
    ],
    onSubmit: ({ factor, to }) =>
      notifyWhenDone(createUnitConversionAction(unit.id, toNumber(factor), Number(to)), 'Conversion added'),
  };
}

export const deleteConversion = (id: number): Promise<boolean> =>
  notifyWhenDone(deleteUnitConversionAction(id), 'Conversion deleted');

/**
 * Files an existing item under the given category or brand. The group is read again by its id, so
 * a form that is rebuilt while open shows its present name.
 */
export function moveItemForm(kind: GroupKind, opened: Group): Form {
  const group = kind.byId(opened.id) ?? opened;
  const options = ITEMS.map(itemChoice);
  return {
    title: `Move To This ${kind.noun}`,
    subtitle: group.name,
    primaryLabel: 'Move Item',
    successTitle: 'Item moved',
    successMessage: `The item was moved to ${group.name}.`,
    fields: [{ key: 'item', label: 'Select Item', type: 'select', required: true, span: 2, options }],
    // The select field gives the item's id as a string, hence the Number.
    onSubmit: ({ item }) => notifyWhenDone(kind.file(Number(item), group.id), `Item moved to ${group.name}`),
  };
}

/**
 * Filing under null takes the item out of its group. The item itself stays.
 */
export const removeFromGroup = (kind: GroupKind, itemId: number): Promise<boolean> =>
  notifyWhenDone(kind.file(itemId, null), `Removed from ${kind.noun.toLowerCase()}`);

const removing = (name: string): string => `This will remove ${name} and cannot be undone.`;

/**
 * Waits for the number of linked transactions before it returns, so the question can name it. The
 * count is the one at the time of asking, and at 0 the sentence about transactions is left out.
 */
export async function deleteItemQuestion(item: ItemRow): Promise<Question> {
  const count = await itemRefCount(item.id);
  const orphans = ` It is referenced by ${counted(count, 'linked transaction')}, which will be left orphaned.`;
  return {
    title: 'Delete item?',
    message: removing(listedName(item) || 'this item') + (count > 0 ? orphans : ''),
    remove: () => deleteItemAction(item.id),
  };
}

/**
 * The items in the group are counted here from the books, so unlike the question for an item this
 * one needs no waiting. An empty group gets no sentence about unlinking.
 */
export function deleteGroupQuestion(kind: GroupKind, { id, name }: Group): Question {
  const noun = kind.noun.toLowerCase();
  const count = itemsOf(kind, id).length;
  const unlinked = ` ${counted(count, 'item')} ${kind.itsItems} will be unlinked, not deleted.`;
  return {
    title: `Delete this ${noun}?`,
    message: removing(name || `this ${noun}`) + (count > 0 ? unlinked : ''),
    remove: () => kind.remove(id),
  };
}
