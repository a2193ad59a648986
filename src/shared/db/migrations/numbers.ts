/** The columns that hold money, quantities and rates, by their tables. */
const NUMBERS = {
  sales: 'total total_discount order_discount total_tax order_tax grand_total paid',
  sale_items: 'net_unit_price unit_price quantity unit_quantity item_tax item_discount discount_percentage subtotal',
  purchases: 'total total_discount order_discount total_tax order_tax grand_total paid',
  purchase_items: 'net_unit_cost unit_cost quantity unit_quantity item_tax item_discount subtotal',
  quotes: 'total total_discount order_discount total_tax order_tax grand_total',
  quote_items: 'net_unit_price unit_price quantity unit_quantity item_tax item_discount subtotal',
  payments: 'amount',
  deposits: 'amount',
  expenses: 'amount',
  bank_go: 'price',
  accounts: 'a_balance',
  companies: 'opening_balance',
  products:
    'price cost quantity alert_quantity conversion_rate pack_quantity pack_sale_price pack_cost mrp mrp_disc_percent wholesale_price min_wholesale_qty',
  warehouses_products: 'quantity avg_cost',
  product_bom_items: 'qty price_per_unit cost',
  product_batches: 'qty',
  adjustment_items: 'quantity cost',
  unit_conversions: 'factor',
};

/** Turns texts such as "1,000" into numbers. Those without commas become numbers by their column's type. */
export const TEXTS_TO_NUMBERS = Object.entries(NUMBERS)
  .map(([table, names]) => {
    const columns = names.split(' ');
    const values = columns.map(
      (column) => `${column} = iif(${isGrouped(column)}, replace(${column}, ',', ''), ${column})`,
    );
    const texts = columns.map((column) => `typeof(${column}) = 'text'`);
    return `UPDATE ${table} SET\n  ${values.join(',\n  ')}\nWHERE ${texts.join(' OR ')};`;
  })
  .join('\n');

/** Whether a value is a text of digits whose last comma stands before three of them. */
function isGrouped(column: string): string {
  const ofDigits = `typeof(${column}) = 'text' AND ${column} NOT GLOB '*[^-0-9,.]*'`;
  return `${ofDigits} AND ${column} || '.' GLOB '*[0-9],[0-9][0-9][0-9].*'`;
}
