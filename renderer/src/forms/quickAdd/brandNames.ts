import { ITEM_BRANDS } from '#data/books';

/** Says that a brand other than `ownId` has the name, in any letter case; undefined when it is free. */
export function takenBrandName(typed: string, ownId?: number): string | undefined {
  const name = typed.trim().toLowerCase();
  const isTaken = ITEM_BRANDS.some((brand) => brand.id !== ownId && brand.name.toLowerCase() === name);
  return isTaken ? 'A brand with this name already exists' : undefined;
}
