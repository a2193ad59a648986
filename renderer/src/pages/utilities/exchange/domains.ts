/*
 * Gathers the domains of import and export in one ordered list, from which the labels and the
 * lookup by key are both derived.
 */
import { SALES, PURCHASES } from './documents';
import type { ImportExportDomain } from './domain';
import { CATEGORIES, UNIT_NAMES } from './names';
import { PARTY_LIST } from './parties';
import { PRODUCTS } from './products';

/** In the order of their tabs. */
export const IMPORT_EXPORT_DOMAINS: readonly ImportExportDomain[] = [
  PRODUCTS,
  CATEGORIES,
  UNIT_NAMES,
  PARTY_LIST,
  SALES,
  PURCHASES,
];

export const LABELS = IMPORT_EXPORT_DOMAINS.map(({ label }) => label);

/**
 * A key that no domain has, undefined included, gives the products.
 */
export const getDomain = (key: unknown): ImportExportDomain =>
  IMPORT_EXPORT_DOMAINS.find((domain) => domain.key === key) ?? PRODUCTS;
