/** A change of settings. Of a group that is a record it names only the keys that change; all else is given whole. */
export type SettingsPatch<T> = { [K in keyof T]?: GroupPatch<T[K]> };

type GroupPatch<V> = V extends readonly unknown[] ? V : V extends object ? Partial<V> : V;

/** Merges a patch one level deep: records key by key, lists and other values whole. Neither input is changed. */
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
