/**
 * The entered fields that differ from the record as its form opened, as other windows may have changed the rest. An
 * emptied field is a change to empty; one that is left out is no change.
 */
export function changesOf<Entered extends object>(
  opened: { readonly [Field in keyof Entered]?: unknown },
  entered: Entered,
): Partial<Entered> {
  const changes: Partial<Entered> = { ...entered };
  for (const field in changes) if (saysTheSame(opened[field], entered[field])) delete changes[field];
  return changes;
}

/**
 * The list with the entry in place of the one with the same id, or at the end if it is new. Of one that was `opened` to be
 * edited, what another window has changed since then stays.
 */
export function withEntry<Entry extends { id: string }>(list: readonly Entry[], entry: Entry, opened?: Entry): Entry[] {
  const stored = list.find(({ id }) => id === entry.id);
  const changed = stored && opened ? { ...stored, ...changesOf(opened, entry) } : entry;
  return stored ? list.map((one) => (one.id === entry.id ? changed : one)) : [...list, entry];
}

/** A stored line also has an id and fields that no form asks for, so only what was entered is compared. */
function saysTheSame(opened: unknown, entered: unknown): boolean {
  if (entered === undefined) return true;
  if (isEmpty(entered) || isEmpty(opened)) return isEmpty(entered) && isEmpty(opened);
  if (typeof entered !== 'object' || typeof opened !== 'object') return entered === opened;
  if (Array.isArray(entered) && Array.isArray(opened) && entered.length !== opened.length) return false;
  const before = new Map<string, unknown>(Object.entries(opened ?? {}));
  return Object.entries(entered ?? {}).every(([field, value]) => saysTheSame(before.get(field), value));
}

const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === '';
