/*
 * Lets the item form create a category, brand or unit on the spot. Each entry pairs a form with
 * the list its new record will land in. AddRecord wraps the form's submit, looks the saved record
 * up in that list and passes its id back through onAdded.
 */
import { UNITS, newestOf } from '#data/books';
import type { NewRecordProps, QuickAdds } from '#forms/item/parts/quickAdds';
import { ActionDialog } from '#kit';
import type { UnitRow } from '#shared/records/items';
import { tidyName } from '#shared/rules/sameName';
import { GROUP_KINDS, type Group } from './groups';
import { groupForm, unitForm, type Form } from './masterData';

/** On this page the item form adds a category, brand or unit with the same dialogs as the tabs do. */
export const OWN_QUICK_ADDS: QuickAdds = {
  Category: (props) => <AddRecord {...props} form={groupForm(GROUP_KINDS.category)} rows={GROUP_KINDS.category.rows} />,
  Brand: (props) => <AddRecord {...props} form={groupForm(GROUP_KINDS.brands)} rows={GROUP_KINDS.brands.rows} />,
  Unit: (props) => <AddRecord {...props} form={unitForm()} rows={UNITS} />,
};

interface AddRecordProps extends NewRecordProps {
  form: Form;
  rows: readonly (Group | UnitRow)[];
}

function AddRecord({ form, rows, onAdded, ...frame }: AddRecordProps) {
  const add: Form['onSubmit'] = async (typed) => {
    // When the save fails, onAdded is not called and the dialog gets false.
    if (!(await form.onSubmit?.(typed))) return false;
    // The form reports only success, not the new id, so the row is found by its name, tidied the
    // same way as when it was stored.
    const added = newestOf(rows, (row) =>
      'short' in row ? row.short === tidyName(typed.short ?? '') : row.name === tidyName(typed.name ?? ''),
    );
    onAdded(added?.id ?? null);
    return true;
  };
  return <ActionDialog {...frame} {...form} onSubmit={add} />;
}
