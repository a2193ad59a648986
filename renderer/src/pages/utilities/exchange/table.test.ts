/*
 * Checks the two steps by which a sheet turns into fields: `tableOf` finds the heading line and
 * the rows under it, and `matchColumns` picks a heading for each field of a domain. The matching
 * cases pass headings alone, without a workbook, so they don't depend on how a file is read. The
 * table cases start from CSV text that goes through `readWorkbook`, so they cover reading as well.
 * Both compare the whole result, so a field, column or row too many fails as surely as a missing
 * one. The cases share constants but change none of them, and so can run in any order.
 */
import { describe, expect, it } from 'vitest';
import { readWorkbook } from '#services/spreadsheets/readFiles';
import { writeCsv } from '#services/spreadsheets/writeFiles';
import { getDomain } from './domains';
import { matchColumns, tableOf, type FileTable } from './table';
import { csvOf } from './testImport';

// An expected field has one of three states. With a heading, that column feeds it; left out, no
// column does; with an empty string, several columns could feed it and none is taken. `toEqual`
// tells the last two apart, so a field that changes from open to absent fails its case.
describe('the columns of a file', () => {
  /** What feeds the fields when the rows hold these cells under each heading. */
  const match = (key: string, headers: readonly string[]) => matchColumns(getDomain(key).dbColumns, { headers });

  // Each case lists only the fields that are fed, so a heading that appears in no value must be
  // passed over: of "Stock Value", "Min Stock", "Unit Cost" and "Stockist", just "Unit Cost" is
  // used. A closer heading wins over a vaguer one, as "Invoice Number" does over "Bill" for `ref`.
  // The mapped phone headings become a case each, beside a "Contact Person" that must not take the
  // field. Their callback states its tuple type, as TypeScript would otherwise infer a plain array
  // that doesn't fit the three parameters.
  it.each([
    ['products', ['S#', 'Item Name', 'Retail', 'Qty'], { name: 'Item Name', salePrice: 'Retail', stock: 'Qty' }],
    ['products', ['Sr. No.', 'ID', 'No', 'Product', 'U'], { name: 'Product' }],
    ['products', ['Product Name', 'Price'], { name: 'Product Name', salePrice: 'Price' }],
    ['products', ['Name of Book', 'Author', 'Balance Qty'], { name: 'Name of Book', stock: 'Balance Qty' }],
    ['products', ['Item', 'Code'], { name: 'Item', itemCode: 'Code' }],
    ['products', ['#', 'نام', 'SALE-PRICE'], { name: 'نام', salePrice: 'SALE-PRICE' }],
    [
      'products',
      ['Item Name / نام', 'Qeemat (Sale Price)', 'Purchase Price خرید', 'Opening Stock - Maal', 'بارکوڈ Barcode'],
      {
        name: 'Item Name / نام',
        salePrice: 'Qeemat (Sale Price)',
        purchasePrice: 'Purchase Price خرید',
        stock: 'Opening Stock - Maal',
        barcode: 'بارکوڈ Barcode',
      },
    ],
    [
      'products',
      ['Name', 'Wholesale Price', 'Stock Value', 'Min Stock', 'Unit Cost', 'Stockist'],
      { name: 'Name', purchasePrice: 'Unit Cost', wholesalePrice: 'Wholesale Price' },
    ],
    [
      'products',
      ['Stock Code', 'Item Name', 'Sale Price'],
      { itemCode: 'Stock Code', name: 'Item Name', salePrice: 'Sale Price' },
    ],
    ['products', ['Name', 'Stock Sold', 'Stock Location', 'Price/Unit'], { name: 'Name', salePrice: 'Price/Unit' }],
    ['products', ['Item', 'Opening Stock', 'Stock In', 'Stock Out', 'Closing Stock'], { name: 'Item', stock: '' }],
    ['products', ['Name', 'Carton Sale Price', 'Purchase Price On', 'Price'], { name: 'Name', salePrice: '' }],
    [
      'products',
      ['Item #', 'Description', 'Stock in hand'],
      { itemCode: 'Item #', name: 'Description', stock: 'Stock in hand' },
    ],
    [
      'sales',
      ['Customer Name', 'Quantity', 'Unit Price'],
      { party: 'Customer Name', qty: 'Quantity', price: 'Unit Price' },
    ],
    [
      'sales',
      ['Bill No', 'Bill Date', 'Party', 'Product', 'Qty', 'Rate', 'Payment'],
      {
        ref: 'Bill No',
        date: 'Bill Date',
        party: 'Party',
        item: 'Product',
        qty: 'Qty',
        price: 'Rate',
        paymentMethod: 'Payment',
      },
    ],
    ['sales', ['Bill', 'Date', 'Invoice Number'], { date: 'Date', ref: 'Invoice Number' }],
    ['purchases', ['Purchase Date', 'Purchase Rate'], { date: 'Purchase Date', price: 'Purchase Rate' }],
    ...['Mobile', 'Mobile No', 'Mobile Number', 'Contact No', 'Contact', 'Cell', 'Cell #', 'Phone Number'].map(
      (phone): [string, string[], Record<string, string>] => ['parties', ['Contact Person', phone], { phone }],
    ),
    [
      'products',
      ['Item Description', 'UOM', 'Group', 'Pur. Rate', 'Qty In Hand'],
      { name: 'Item Description', unit: 'UOM', category: 'Group', purchasePrice: 'Pur. Rate', stock: 'Qty In Hand' },
    ],
    ['products', ['Item Name', 'Item Description', 'Cash in Hand'], { name: 'Item Name' }],
    ['products', ['Part Number', 'Description'], { itemCode: 'Part Number', name: 'Description' }],
    ['purchases', ['Part #', 'Qty'], { itemCode: 'Part #', qty: 'Qty' }],
    ['units', ['Unit Name', 'Short Name'], { full: 'Unit Name', short: 'Short Name' }],
    ['sales', ['Customer', 'Reference No.', 'Cash'], { party: 'Customer', ref: 'Reference No.', paid: 'Cash' }],
    [
      'parties',
      ['Sr', 'Customer', 'Phone No', 'Email Address', 'Type (Customer/Supplier)'],
      {
        name: 'Customer',
        phone: 'Phone No',
        email: 'Email Address',
        type: 'Type (Customer/Supplier)',
      },
    ],
  ])('of %s %j feed only what they name', (key, headers, expected) => expect(match(key, headers)).toEqual(expected));

  // Both prices left open, for lists whose headings could mean either a price or a total. It is
  // spread into each expectation, so the cases get copies.
  const TO_CHOOSE = { salePrice: '', purchasePrice: '' };
  // Headings are written as one string and split at its commas, so none can contain a comma, while
  // "\n" stands for a line break within a heading. Small differences decide the outcome: with
  // "Stock In" and "Stock Out", "Balance" feeds the stock, but with "Opening Stock", "Purchase"
  // and "Sale" beside it the stock stays open. Likewise "Sale Price" wins over a bare "Price",
  // whereas "Price" and "Retail Price" together leave the sale price open.
  const LISTS: [headings: string, fields: Record<string, string>][] = [
    // Reports of what was bought and sold have no prices.
    ['S#,Item Name,Opening Stock,Purchase,Sale,Closing Stock', { name: 'Item Name', ...TO_CHOOSE, stock: '' }],
    ['Item Name,Opening Stock,Purchase,Sale,Balance', { name: 'Item Name', ...TO_CHOOSE, stock: '' }],
    ['Item Name,Stock In,Stock Out,Balance', { name: 'Item Name', stock: 'Balance' }],
    ['Item Name,Stock (In),Stock (Out),Stock (Balance)', { name: 'Item Name', stock: 'Stock (Balance)' }],
    ['Product,Sale Amount,Sale Qty,Retail Value,Profit', { name: 'Product' }],
    ['Item Name,Purchase,Column D,Sale,Column F', { name: 'Item Name', ...TO_CHOOSE }],
    ['Item Name,Qty,Price,Qty (2),Price (2)', { name: 'Item Name', salePrice: '', stock: '' }],
    [
      'Item,Purchase,Sale,Purchase Price,Sale Price',
      { name: 'Item', purchasePrice: 'Purchase Price', salePrice: 'Sale Price' },
    ],
    [
      'Item,Purchase\nQty,Purchase\nPrice,Sale\nQty,Sale\nPrice',
      { name: 'Item', purchasePrice: 'Purchase\nPrice', salePrice: 'Sale\nPrice' },
    ],
    // Price lists.
    [
      'Item Name,Cost,Retail,In Stock',
      { name: 'Item Name', purchasePrice: 'Cost', salePrice: 'Retail', stock: 'In Stock' },
    ],
    [
      'Product Name,Purchase Rate,Sale Rate,Stock in Hand',
      { name: 'Product Name', purchasePrice: 'Purchase Rate', salePrice: 'Sale Rate', stock: 'Stock in Hand' },
    ],
    [
      'Item,Price (Purchase),Price (Sale)',
      { name: 'Item', purchasePrice: 'Price (Purchase)', salePrice: 'Price (Sale)' },
    ],
    [
      'Item,Cost Price,Selling Price (Rs.)',
      { name: 'Item', purchasePrice: 'Cost Price', salePrice: 'Selling Price (Rs.)' },
    ],
    ['Barcode,Description,Price in Rs', { barcode: 'Barcode', name: 'Description', salePrice: 'Price in Rs' }],
    ['Name,Price,Retail Price,Wholesale Price', { name: 'Name', salePrice: '', wholesalePrice: 'Wholesale Price' }],
    // Several of them may be what customers pay, or what the shop does.
    ['Item,Purchase,Sale,MRP', { name: 'Item', ...TO_CHOOSE, mrp: 'MRP' }],
    ['Item,Cost,Retail (Rs),Trade', { name: 'Item', ...TO_CHOOSE }],
    ['Item,Dealer Price,Retail Price', { name: 'Item', salePrice: '', purchasePrice: 'Dealer Price' }],
    ['Item,Price,Sale', { name: 'Item', salePrice: '' }],
    ['Item,T.P.,Cost,MRP', { name: 'Item', ...TO_CHOOSE, mrp: 'MRP' }],
    ['Item,TP Ctn,RP', { name: 'Item', purchasePrice: 'TP Ctn' }],
    ['Item,TP,Rate,MRP', { name: 'Item', salePrice: '', purchasePrice: 'TP', mrp: 'MRP' }],
    ['Name,Old Price,New Price', { name: 'Name', salePrice: 'New Price' }],
    ['Name,Sale Price,Price', { name: 'Name', salePrice: 'Sale Price' }],
    [
      'Item Name,Unit,Opening Stock,Sale Price',
      { name: 'Item Name', unit: 'Unit', stock: 'Opening Stock', salePrice: 'Sale Price' },
    ],
    ['Stock No,Name,Stock Qty', { name: 'Name', stock: 'Stock Qty' }],
  ];
  // `%j` prints the headings as JSON, which keeps a line break within one visible as "\n" in the
  // test's name.
  it.each(LISTS)('of the list %j overwrite no price or stock with another figure', (headings, fields) =>
    expect(match('products', headings.split(','))).toEqual(fields),
  );

  // The `false` passed to `tableOf` says that the file has no heading line, so its first line has
  // to come back as a row.
  it('are named by letters when the first row is data', () => {
    // JavaScript lists integer-like keys first, so the columns are 5 and then Tea, although Tea is
    // written first. The CSV thus begins with "5,Tea", followed by an empty cell and "Sugar".
    const workbook = readWorkbook(writeCsv([{ Tea: 'Sugar', 5: '' }]), 'list.csv');
    // The empty cell is expected as null and the figure as the text "5". Line numbers count from 1
    // and include the first line, since it is data here.
    expect(tableOf(workbook, false, getDomain('products'))).toEqual({
      headers: ['Column A', 'Column B'],
      rows: [
        ['5', 'Tea'],
        [null, 'Sugar'],
      ],
      lineNumbers: [1, 2],
    });
  });

  it.each<[string, string, FileTable]>([
    [
      'below a title and a date',
      'Karachi Traders,,\n,,\nDate:,5/3/2026,\nItem Name,Price,\nTea,5,',
      { headers: ['Item Name', 'Price'], rows: [['Tea', '5']], lineNumbers: [5] },
    ],
    [
      'over two lines',
      'Item,Price,,Stock\n,Purchase,Sale,\nTea,200,250,24',
      {
        headers: ['Item', 'Price Purchase', 'Price Sale', 'Stock'],
        rows: [['Tea', '200', '250', '24']],
        lineNumbers: [3],
      },
    ],
    [
      'with the price that holds in the second line',
      'Item,Price,\n,Old,New\nTea,200,250',
      { headers: ['Item', 'Price Old', 'Price New'], rows: [['Tea', '200', '250']], lineNumbers: [3] },
    ],
    [
      'with a word over two lines each',
      'Item,Purchase,,Sale,\nName,Qty,Rate,Qty,Rate\nTea,5,200,2,250',
      {
        headers: ['Item Name', 'Purchase Qty', 'Purchase Rate', 'Sale Qty', 'Sale Rate'],
        rows: [['Tea', '5', '200', '2', '250']],
        lineNumbers: [3],
      },
    ],
    [
      'above a first row without figures',
      'Item Name,,Category\nTea,Pcs,Drinks',
      { headers: ['Item Name', 'Column B', 'Category'], rows: [['Tea', 'Pcs', 'Drinks']], lineNumbers: [2] },
    ],
  ])('stand %s', (_where, csv, expected) =>
    expect(tableOf(readWorkbook(csvOf(csv), 'list.csv'), true, getDomain('products'))).toEqual(expected),
  );
});
