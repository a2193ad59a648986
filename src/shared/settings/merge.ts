/** A change of a settings document: a record names only what changes in it, any other value is given whole. */
export type SettingsPatch<T> = { [K in keyof T]?: GroupPatch<T[K]> };

type GroupPatch<V> = V extends readonly unknown[] ? V : V extends object ? Partial<V> : V;

/**
 * Lays a patch over a document, one level deep: records of both are joined key by key, everything else (lists
 * too) is replaced whole. Neither input changes, and what the patch doesn't name keeps its identity.
 */
export function mergeIn<T extends object>(base: T, patch: SettingsPatch<T> | null | undefined): T {
  const current = new Map<string, unknown>(Object.entries(base));
  const changed = Object.entries(patch ?? {}).map(([key, value]): [string, unknown] => {
    const before = current.get(key);
    return [key, isPlainObject(before) && isPlainObject(value) ? { ...before, ...value } : value];
  });
  return { ...base, ...Object.fromEntries(changed) };
}

/** Those groups of a document that are named, as far as it has them. */
export function keptOf<T extends object>(document: T, kept: readonly (keyof T)[]): Partial<T> {
  const groups: Partial<T> = {};
  for (const group of kept) if (Object.hasOwn(document, group)) groups[group] = document[group];
  return groups;
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
