/*
 * Describes categories and brands by one shape, so that lists, forms and details can treat them
 * alike. `GROUP_KINDS` binds each kind to its rows, its texts and its actions in the books, and
 * the two functions below use `field` to find the items of a group.
 */
import { addTo } from '#basics/sum';
import {
  ITEMS,
  ITEM_BRANDS,
  ITEM_CATEGORIES,
  createBrandAction,
  createCategoryAction,
  deleteBrandAction,
  deleteCategoryAction,
  getBrandById,
  getCategoryById,
  setItemBrandAction,
  setItemCategoryAction,
  updateBrandAction,
  updateCategoryAction,
} from '#data/books';
import type { CategoryRow, ItemRow } from '#shared/records/items';
import type { CountedGroup } from './columns';

/** A category or a brand: a name that items are filed under. */
export type Group = CategoryRow;

/** The differences between categories and brands. */
export interface GroupKind {
  noun: 'Category' | 'Brand';
  /**
   * This is the books' own array, taken when the module loads. New groups show up here only as
   * long as the books change that array in place.
   */
  rows: readonly Group[];
  byId: (id: number | undefined) => Group | undefined;
  /**
   * The property of an item that holds the id of its group.
   */
  field: 'categoryId' | 'brandId';
  example: string;
  emptyText: string;
  /** The words for its items in the question before it is deleted. */
  itsItems: string;
  create: (name: string) => Promise<boolean>;
  rename: (id: number, name: string) => Promise<boolean>;
  remove: (id: number) => Promise<boolean>;
  /**
   * A `groupId` of null leaves the item without a group of this kind.
   */
  file: (itemId: number, groupId: number | null) => Promise<boolean>;
}

export const GROUP_KINDS: Record<'category' | 'brands', GroupKind> = {
  category: {
    noun: 'Category',
    rows: ITEM_CATEGORIES,
    byId: getCategoryById,
    field: 'categoryId',
    example: 'e.g. Beverages',
    emptyText: 'No items in this category',
    itsItems: 'in this category',
    create: createCategoryAction,
    rename: updateCategoryAction,
    remove: deleteCategoryAction,
    file: setItemCategoryAction,
  },
  brands: {
    noun: 'Brand',
    rows: ITEM_BRANDS,
    byId: getBrandById,
    field: 'brandId',
    example: 'e.g. Nestlé',
    emptyText: 'No items linked to this brand',
    itsItems: 'using this brand',
    create: createBrandAction,
    rename: updateBrandAction,
    remove: deleteBrandAction,
    file: setItemBrandAction,
  },
};

export const itemsOf = ({ field }: GroupKind, groupId: number): ItemRow[] =>
  ITEMS.filter((item) => item[field] === groupId);

/**
 * Counts all items in one pass instead of filtering them once per group. With items in the groups
 * 1, 1 and null, and the rows 1 and 2, the map holds 1 → 2 and null → 1, and the result is 2 and
 * 0. Items without a group are dropped, as no row has the id null.
 */
export function countedGroups({ rows, field }: GroupKind): CountedGroup[] {
  const counts = new Map<number | null, number>();
  for (const item of ITEMS) addTo(counts, item[field], 1);
  return rows.map(({ id, name }) => ({ id, name, count: counts.get(id) ?? 0 }));
}
