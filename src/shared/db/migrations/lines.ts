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
