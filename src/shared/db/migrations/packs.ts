// How the sizes of packs were read until now: "1 Piece = 12 Box" meant a box of 12, because nobody puts boxes into a piece.
// What is stored now means the same under any names.

/** What people call their units, in lower case. */
const NAMES = Object.entries({
  piece: 'pcs pc piece nos no unit each ea عدد btl bottle can',
  tin: 'tin jar',
  packet: 'pair dz dzn doz dozen pkt packet pack set',
  bundle: 'bdl bundle',
  strip: 'strip',
  roll: 'roll',
  bag: 'bag sack bori',
  tray: 'tray',
  box: 'box bx',
  case: 'case',
  carton: 'ctn cart carton crt crate peti',
  'small measure': 'g gm gram mg cm mm ml',
  measure: 'kg kgs kilo kilogram l ltr litre liter',
  length: 'm mtr meter metre',
}).flatMap(([kind, names]) => names.split(' ').map((name) => `('${name}', '${kind}')`));

/** The kinds of units that can't hold several of others, with those others. */
const NEVER_HOLDS = Object.entries({
  piece: ['packet', 'bundle', 'bag', 'tray', 'box', 'case', 'carton'],
  tin: ['tray', 'box', 'case', 'carton'],
  'small measure': ['packet', 'bundle', 'roll', 'bag', 'tray', 'box', 'case', 'carton', 'measure', 'length'],
  measure: ['box', 'case', 'carton'],
  length: ['bundle', 'roll', 'box', 'case', 'carton'],
  strip: ['box', 'case', 'carton'],
  roll: ['box', 'case', 'carton'],
  packet: ['case', 'carton'],
  bag: ['case', 'carton'],
  box: ['carton'],
}).flatMap(([kind, others]) => others.map((other) => `('${kind}', '${other}')`));

/** A name without what stands in brackets, and without a dot at its end. */
const plain = (column: string): string =>
  `rtrim(trim(lower(iif(${column} LIKE '%(%)', substr(${column}, 1, instr(${column}, '(') - 1), ${column}))), '.')`;

/**
 * A query for what rows say of packs, as it is stored now: `id`, `conversion_rate`, `pack_quantity`, `pack_sale_price` and
 * `pack_cost`. `rows` selects these in their old form, with `unit`, `secondary_unit_id`, `box_barcode`, `price` and `cost`.
 * Where their `literal` is 1, only a price for the whole box is left out that is no other than that of its pieces.
 */
export const settledPacks = (rows: string): string => `
WITH names (name, kind) AS (VALUES ${NAMES.join(', ')}),
never_holds (kind, other) AS (VALUES ${NEVER_HOLDS.join(', ')}),
called AS (
  SELECT id, 1 AS turn, ${plain('code')} AS name FROM units UNION ALL SELECT id, 2, ${plain('name')} FROM units
),
kinds AS MATERIALIZED (
  SELECT id, kind, min(turn) FROM called JOIN names ON names.name = called.name OR length(called.name) > 3
    AND called.name IN (names.name || 's', names.name || 'es')
  GROUP BY id
),
said AS (
  SELECT rows.*, base.kind AS base, second.kind AS second,
    iif(secondary_unit_id <> 0 AND conversion_rate > 0, conversion_rate, NULL) AS rate,
    CAST(1.0 / conversion_rate + 0.499999999 AS INTEGER) AS whole,
    CAST('1e' || (length(rtrim(printf('%.12f', conversion_rate), '0')) - 2) AS REAL) AS last_digit
  FROM (${rows}) AS rows LEFT JOIN kinds AS base ON base.id = unit LEFT JOIN kinds AS second ON second.id = secondary_unit_id
),
-- Somebody who typed 0.0833 meant a twelfth.
exact AS (
  SELECT *, rate >= 1 AND (
      (base, second) IN (SELECT kind, other FROM never_holds) OR base = 'measure' AND second = 'bag' AND rate > 4
    ) AS is_backwards,
    iif(rate < 1 AND round((1.0 / whole - rate) * last_digit, 9) BETWEEN -0.5 AND 0.999999999, whole, NULL) AS typed_for
  FROM said
),
sized AS (
  SELECT *,
    CASE WHEN literal THEN rate WHEN typed_for THEN 1.0 / typed_for WHEN is_backwards THEN 1.0 / rate ELSE rate END AS new_rate,
    CASE WHEN literal THEN 1.0 / rate WHEN typed_for THEN typed_for WHEN is_backwards THEN rate ELSE 1.0 / rate END AS held
  FROM exact
),
packed AS (
  SELECT *, CASE
    WHEN literal THEN pack_quantity
    -- A size of its own, beside that of the second unit.
    WHEN pack_quantity > 0 AND pack_quantity <> 1 AND base IS NOT 'box' AND (rate IS NULL OR second IS NOT 'box' OR held > 1)
      AND (rate IS NULL OR abs(pack_quantity / max(rate, held) - 1) > 1e-6) THEN pack_quantity
    -- The code on a box of what is counted in boxes stands for one. That on a box of strips doesn't say for how many.
    WHEN box_barcode <> '' AND coalesce(held, 0) <= 1 AND base IN ('box', 'case', 'carton', 'bag', 'tray') THEN 1
  END AS pack
  FROM sized
)
SELECT id, new_rate AS conversion_rate, pack AS pack_quantity,
  ${ownPrice('pack_sale_price', 'price')}, ${ownPrice('pack_cost', 'cost')}
FROM packed`;

/** The price of a whole box, if it is another than that of its pieces. */
function ownPrice(ofBox: string, ofPiece: string): string {
  const size = 'coalesce(pack, iif(held > 1, held, 1))';
  return `iif(${ofBox} > 0 AND ${size} <> 1 AND abs(${ofBox} - ${ofPiece} * ${size}) >= 0.006, ${ofBox}, NULL) AS ${ofBox}`;
}

const COLUMNS = 'conversion_rate, pack_quantity, pack_sale_price, pack_cost';

export const SETTLE_PACKS = `
INSERT INTO taking_in (id) VALUES (1);
UPDATE products SET (${COLUMNS}) = (settled.conversion_rate, settled.pack_quantity, settled.pack_sale_price, settled.pack_cost)
FROM (${settledPacks(`
  SELECT id, unit, secondary_unit_id, box_barcode, price, cost, ${COLUMNS}, 0 AS literal
  FROM products WHERE coalesce(${COLUMNS}, nullif(box_barcode, '')) IS NOT NULL`)}
) AS settled
WHERE settled.id = products.id;
UPDATE unit_conversions SET factor = settled.conversion_rate
FROM (${settledPacks(`
  SELECT id, big_unit_id AS unit, small_unit_id AS secondary_unit_id, factor AS conversion_rate, NULL AS box_barcode,
    0 AS price, 0 AS cost, NULL AS pack_quantity, NULL AS pack_sale_price, NULL AS pack_cost, 0 AS literal
  FROM unit_conversions WHERE factor > 0`)}
) AS settled
WHERE settled.id = unit_conversions.id AND settled.conversion_rate <> factor;
DELETE FROM taking_in;`;
