import { ITEM_BRANDS } from '#data/books';
import { notify } from '#kit';

/** Warns when a brand other than `ownId` has the name, in any letter case. */
export function isBrandNameFree(name: string, ownId?: number): boolean {
  const isTaken = ITEM_BRANDS.some((brand) => brand.id !== ownId && brand.name.toLowerCase() === name.toLowerCase());
  if (isTaken) notify({ title: 'A brand with this name already exists', intent: 'warning' });
  return !isTaken;
}
