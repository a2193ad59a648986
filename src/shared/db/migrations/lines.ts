/**
 * Notes on each line in another unit than its item's what it moved of the stock, by the rules that held until then. Lines
 * of which those rules hold further on, since they take a rate such as 0.0833 for a twelfth, are left out.
 */
const inBaseUnits = (table: 'sale_items' | 'purchase_items'): string => `
UPDATE ${table} SET base_quantity = quantity * (
  SELECT CASE
    WHEN product_unit_id IS secondary_unit_id AND conversion_rate > 0 THEN iif(conversion_rate < 1, NULL, 1.0 / conversion_rate)
    WHEN in_line_unit > 0 THEN in_line_unit
    WHEN in_base_unit > 0 THEN iif(in_base_unit < 1, NULL, 1.0 / in_base_unit)
    ELSE 1
  END
  FROM (
    SELECT secondary_unit_id, conversion_rate,
      (SELECT factor FROM unit_conversions WHERE big_unit_id = product_unit_id AND small_unit_id = unit) AS in_line_unit,
      (SELECT factor FROM unit_conversions WHERE big_unit_id = unit AND small_unit_id = product_unit_id) AS in_base_unit
    FROM products WHERE id = product_id
  )
)
WHERE product_unit_id > 0 AND product_unit_id <> (SELECT nullif(unit, 0) FROM products WHERE id = product_id);`;

export const LINES_IN_BASE_UNITS = inBaseUnits('sale_items') + inBaseUnits('purchase_items');

/** Whether somebody can have typed a figure: it has four decimals at most. */
const isTyped = (figure: string): string => `abs(${figure} * 10000 - round(${figure} * 10000)) < 0.0001`;

/**
 * Notes on lines what was sold, where only the parts of it were kept: 24 pieces at 45.8333 were 2 boxes at 1,100, and 0.2333
 * strips were 7 tablets. Even figures are taken for what was entered, unless they make the price of a box.
 */
const inSoldUnits = (table: string, price: string, ofBox: string): string =>
  [
    `SELECT id, unit, pack_quantity AS size, 'Box' AS name, ${ofBox} AS price FROM products
    WHERE pack_quantity > 1`,
    `SELECT products.id, unit, 1.0 / conversion_rate AS size, units.code AS name,
      iif(pack_quantity IS NULL, ${ofBox}, NULL) AS price
    FROM products JOIN units ON units.id = secondary_unit_id WHERE conversion_rate > 0 AND conversion_rate <> 1`,
  ]
    .map(
      (packs) => `
UPDATE ${table} SET sold_quantity = round(quantity / size, 4), sold_unit = pack.name
FROM (${packs}) AS pack
WHERE product_id = pack.id AND sold_quantity IS NULL AND coalesce(nullif(product_unit_id, 0), unit) IS unit
  AND ${isTyped('(quantity / size)')} AND (
    NOT ${isTyped('quantity')} OR abs(${price} * size - pack.price) < 0.0001
    OR NOT ${isTyped(price)} AND ${isTyped(`(${price} * size)`)}
  );`,
    )
    .join('');

export const LINES_IN_SOLD_UNITS =
  inSoldUnits('sale_items', 'unit_price', 'pack_sale_price') +
  inSoldUnits('purchase_items', 'unit_cost', 'pack_cost') +
  inSoldUnits('quote_items', 'unit_price', 'pack_sale_price');
