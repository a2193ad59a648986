/**
 * A change of a settings document. It names only the groups that change. Of a group that is a record it names only the
 * keys that change; lists and other values are given whole.
 */
export type SettingsPatch<T> = { [K in keyof T]?: GroupPatch<T[K]> };

type GroupPatch<V> = V extends readonly unknown[] ? V : V extends object ? Partial<V> : V;

/**
 * Merges a patch into a document, one level deep: groups that are records are merged key by key, and everything else
 * (lists too) is replaced. Neither input is changed, and groups that the patch doesn't name keep their identity.
 */
export function mergeIn<T extends object>(base: T, patch: SettingsPatch<T> | null | undefined): T {
  const current = new Map<string, unknown>(Object.entries(base));
  const changed = Object.entries(patch ?? {}).map(([key, value]): [string, unknown] => {
    const before = current.get(key);
    return [key, isPlainObject(before) && isPlainObject(value) ? { ...before, ...value } : value];
  });
  return { ...base, ...Object.fromEntries(changed) };
}

/** The named groups of a document, without those that it doesn't have. */
export function keptOf<T extends object>(document: T, kept: readonly (keyof T)[]): Partial<T> {
  const groups: Partial<T> = {};
  for (const group of kept) if (Object.hasOwn(document, group)) groups[group] = document[group];
  return groups;
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
