/*
 * Builds SQL texts that give a shop its first units, conversions and categories, and one that
 * takes unused ones away again. Conversions find their units by code, so the units are inserted
 * before them in the same text. Removal goes the other way: units are deleted first, then the
 * conversions left without one of theirs.
 */
import { NOW } from './schema';

/**
 * Code and name. Either one keeps a seed from being added, but removal asks for both: a shop's own
 * "kg" named "Kilo" stops the seed and is also never deleted as one.
 */
const UNITS = [
  ['kg', 'Kilogram'],
  ['g', 'Gram'],
  ['mg', 'Milligram'],
  ['ton', 'Ton'],
  ['m', 'Meter'],
  ['cm', 'Centimeter'],
  ['mm', 'Millimeter'],
  ['L', 'Liter'],
  ['ml', 'Milliliter'],
  ['pcs', 'Piece'],
  ['box', 'Box'],
  ['pack', 'Pack'],
  ['btl', 'Bottle'],
  ['ctn', 'Carton'],
  ['doz', 'Dozen'],
  ['pair', 'Pair'],
];

/**
 * One of the first unit is so many of the second: 1 ton is 1000 kg. The codes must be in lower
 * case, because they are compared with `lower(code)`; "l" thus finds the unit "L".
 */
const CONVERSIONS = [
  ['ton', 'kg', 1000],
  ['kg', 'g', 1000],
  ['g', 'mg', 1000],
  ['m', 'cm', 100],
  ['m', 'mm', 1000],
  ['l', 'ml', 1000],
  ['doz', 'pcs', 12],
  ['pair', 'pcs', 2],
];

const CATEGORIES = [
  'Furniture',
  'Mobile Phones',
  'Mobile Accessories',
  'Electronics',
  'Computers & Laptops',
  'Home Appliances',
  'Beverages',
  'Grocery',
  'Food',
  'Bakery',
  'Dairy',
  'Snacks',
  'Fruits & Vegetables',
  'Meat & Seafood',
  'Cosmetics & Makeup',
  'Personal Care',
  'Clothing',
  'Shoes',
  'Jewelry & Accessories',
  'Toys',
  'Sports',
  'Books',
  'Stationery',
  'Hardware',
  'Automotive',
  'Cleaning Supplies',
  'Baby Products',
  'Medicines & Health',
  'Pet Supplies',
  'Home & Kitchen',
].map((name) => [name]);

/** A unit that the shop already has, by code or by name, is not added again. */
export const SEED_UNITS = `
WITH seed (code, name) AS (${values(UNITS)})
INSERT INTO units (code, name, last_updated)
SELECT code, name, ${NOW} FROM seed
WHERE NOT EXISTS (SELECT 1 FROM units WHERE lower(units.code) = lower(seed.code) OR lower(units.name) = lower(seed.name));

-- A conversion that exists, or one of whose units is missing and so NULL, is ignored.
WITH seed (big, small, factor) AS (${values(CONVERSIONS)})
INSERT OR IGNORE INTO unit_conversions (big_unit_id, small_unit_id, factor)
SELECT (SELECT min(id) FROM units WHERE lower(code) = big), (SELECT min(id) FROM units WHERE lower(code) = small), factor FROM seed;`;

/**
 * The name serves as the code too, but only the name decides whether a category exists, in
 * whatever case it is written.
 */
export const SEED_CATEGORIES = `
WITH seed (name) AS (${values(CATEGORIES)})
INSERT INTO categories (code, name)
SELECT name, name FROM seed
WHERE NOT EXISTS (SELECT 1 FROM categories WHERE lower(categories.name) = lower(seed.name));`;

/** Deletes the seeded rows, except those that are in use or known to the cloud. */
export const REMOVE_SEEDS = `
DELETE FROM categories
WHERE lower(name) IN (${values(lowerCase(CATEGORIES))})
  AND remote_id IS NULL
  AND NOT EXISTS (SELECT 1 FROM products WHERE categories.id IN (category_id, subcategory_id))
  AND NOT EXISTS (SELECT 1 FROM categories AS child WHERE child.parent_id = categories.id);

DELETE FROM units
WHERE (lower(code), lower(name)) IN (${values(lowerCase(UNITS))})
  AND remote_id IS NULL
  AND NOT EXISTS (SELECT 1 FROM products WHERE units.id IN (unit, secondary_unit_id, sale_unit, purchase_unit))
  AND NOT EXISTS (SELECT 1 FROM units AS multiple WHERE multiple.base_unit = units.id);

DELETE FROM unit_conversions
WHERE big_unit_id NOT IN (SELECT id FROM units) OR small_unit_id NOT IN (SELECT id FROM units);`;

/**
 * [['ton', 'kg', 1000]] becomes VALUES ('ton', 'kg', 1000), which fits both a WITH and an IN.
 * Texts are quoted as they are, so none may contain an apostrophe.
 */
function values(rows: (string | number)[][]): string {
  return `VALUES ${rows.map((row) => `(${row.map((value) => (typeof value === 'string' ? `'${value}'` : value)).join(', ')})`).join(', ')}`;
}

/**
 * The removal compares with `lower(...)` of the columns, which "Kilogram" with its capital would
 * never equal.
 */
function lowerCase(rows: string[][]): string[][] {
  return rows.map((row) => row.map((text) => text.toLowerCase()));
}
