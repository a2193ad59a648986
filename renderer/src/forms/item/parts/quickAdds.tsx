/*
 * Supplies the dialogs that add a category, a brand or a unit from within an item's form. Each one
 * creates the record, says so in a notice, looks the record up again to learn its id, and tells
 * that to `onAdded` before its save ends. `QUICK_ADDS` bundles them, so that a form can be given
 * other dialogs instead.
 */
import type { ComponentType } from 'react';
import {
  ITEM_BRANDS,
  ITEM_CATEGORIES,
  UNITS,
  createBrandAction,
  createCategoryAction,
  createUnitAction,
  newestOf,
} from '#data/books';
import { notify, type DialogState } from '#kit';
import { AddBrandDialog, AddCategoryDialog, AddUnitDialog } from '../../quickAdd/smallForms';

// Records that are added while an item's form is open. Each dialog stores its record and tells the id.

export const ADD_CATEGORY = '__add_category__';
export const ADD_BRAND = '__add_brand__';
export const ADD_UNIT = '__add_unit__';

export interface NewRecordProps extends DialogState {
  /**
   * Gets null if the record was stored but isn't found again by its name.
   */
  onAdded: (id: number | null) => void;
}

/** The dialogs behind the form's "+ Add" entries. */
export type QuickAdds = Record<'Category' | 'Brand' | 'Unit', ComponentType<NewRecordProps>>;

/**
 * Call this outside of components: each call makes a new component type, and React would remount
 * the dialog and lose its typed text. `groups` is bound at that call and read after `create`, so
 * the new record has to appear in that same array.
 */
const groupDialog = (
  Form: typeof AddBrandDialog,
  noun: string,
  create: (name: string) => Promise<boolean>,
  groups: readonly { id: number; name: string }[],
) =>
  function NewGroupDialog({ onAdded, ...frame }: NewRecordProps) {
    const save = async (name: string): Promise<boolean> => {
      if (!(await create(name))) return false;
      notify({ title: `${noun} added`, body: name });
      onAdded(newestOf(groups, (group) => group.name === name)?.id ?? null);
      return true;
    };
    return <Form {...frame} onSave={save} />;
  };

export const NewCategoryDialog = groupDialog(AddCategoryDialog, 'Category', createCategoryAction, ITEM_CATEGORIES);
const NewBrandDialog = groupDialog(AddBrandDialog, 'Brand', createBrandAction, ITEM_BRANDS);

function NewUnitDialog({ onAdded, ...frame }: NewRecordProps) {
  const save = async ({ full, short }: { full: string; short: string }): Promise<boolean> => {
    if (!(await createUnitAction(full, short))) return false;
    notify({ title: 'Unit added', body: short });
    // Found by its short name, as the create action only tells whether it succeeded.
    onAdded(newestOf(UNITS, (unit) => unit.short === short)?.id ?? null);
    return true;
  };
  return <AddUnitDialog {...frame} onSave={save} />;
}

export const QUICK_ADDS: QuickAdds = { Category: NewCategoryDialog, Brand: NewBrandDialog, Unit: NewUnitDialog };
