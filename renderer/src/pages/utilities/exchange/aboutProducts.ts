// What a list of products can mean in two ways. Each price, the stock and the barcode are for one of a unit. The cell says
// which, or the heading, or the row's unit. Where that is a pack, or a pack is beside it, the page asks once for the column.
import { ITEMS, UNITS, formatNum, packOf, priceRs } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { areSpellings, isBigger, isOfSeveral, piecesIn } from '#shared/rules/unitNames';
import { inverseOf } from '#shared/rules/units';
import { NAMES_AS_STORED, NO_UNIT, WHOLE_NAMES, otherNames } from './aboutNames';
import { BARE_NAMES, TOTALS, UNITS_OF_FIGURES } from './aboutRows';
import { figureIn, isFilled } from './cells';
import type { Cells, ListRow } from './domain';
import {
  FIGURES,
  IN_UNITS,
  ITEM_FINDER,
  STOCK_CHANGE,
  inUnitKey,
  isAsExported,
  isService,
  itemOf,
  newBarcodesIn,
  ownUnitIn,
  unitOfFigure,
  unitsOfFigures,
  unitsOfItem,
} from './products';
import { byName, clear, inShort, question, textBeside, textIn, wordsIn, type Answer, type Question } from './question';
import { gatherBy } from './records';
import { isOfPieces, isSameStock, matchColumns, unitNamedBy } from './table';
import { isPack, ownUnitOf, secondUnitOf, sizeIn, unitCalled } from './units';

/** The question whose answers hold for the next list as well. */
export const PACKS = 'packs of';

export const ABOUT_PRODUCTS: readonly Question[] = [
  TOTALS,
  BARE_NAMES,
  ...UNITS_OF_FIGURES,
  // A supplier's list has the shop's cost below the same "Rate" as the shop's own list what customers pay.
  question({ id: 'rate' }, (rows, { salePrice, purchasePrice }) => {
    const [key, heading = ''] = salePrice ? ['salePrice', salePrice] : ['purchasePrice', purchasePrice];
    const isClear =
      (salePrice && purchasePrice) ||
      /sale|sell|retail|m\.?r\.?p|فروخت/i.test(heading) ||
      // Whoever has chosen it knows.
      FIGURES.slice(salePrice ? 1 : 0, 2).some((one) => !matchColumns([one], { headers: [heading] })[one.key]);
    const priced = isClear ? [] : rows.filter((row) => isFilled(row.cells[key]));
    const text = `The “${heading}” of “${textIn(priced[0], 'name')}” is what`;
    const as = (price: string, { cells }: ListRow): Cells => ({
      [key]: '',
      [price]: cells[key],
      [inUnitKey(price)]: cells[inUnitKey(key)],
    });
    const answers: Answer[] = [
      { id: 'sale', label: 'customers pay', cells: (row) => as('salePrice', row) },
      { id: 'cost', label: 'the shop pays', cells: (row) => as('purchasePrice', row) },
    ];
    return [{ rows: priced, text, answers }];
  }),
  // What "Pack Size" and "Second Unit Holds" are about: the carton of "Price/Ctn". "20 x 500g" says it of that, too.
  question({ id: 'packing' }, (rows, { secondSize: heading = '' }, _list, _answers, headers) => {
    const [ofSize = '', ...others] = [heading, ...headers].map((one) => unitNamedBy(one) ?? '');
    const packing = (row: ListRow): Cells => {
      const [unit, given, listed] = [textIn(row, 'unit'), textIn(row, 'secondUnit'), textIn(row, 'secondSize')];
      const units = (given ? [given] : [ofSize, ...unitsIn(row), ...others]).filter(
        (one) => one && !sizeIn(one, undefined, 'Pcs'),
      );
      const named = units.find((one) => !areSpellings(one, 'Pack')) ?? units[0] ?? '';
      // As the row spells it, or "pkt" and "Pkt" would be two units.
      const secondUnit = unitsIn(row).find((one) => areSpellings(one, named)) ?? named;
      // A carton of diapers in 64's holds more.
      const size = listed || (isOfSeveral(secondUnit) && !/\d['’]?s$/i.test(unit) && piecesIn(unit));
      if (!secondUnit || !size) return {};
      const item = given ? undefined : itemOf(row);
      // The box of an item keeps its price and barcode.
      const isOther = secondUnitOf(item) && !sizeIn(secondUnit, item, '');
      return isOther ? { secondSize: '' } : { secondUnit, secondSize: `${size}` };
    };
    return [clear(rows, packing)];
  }),
  ...WHOLE_NAMES,
  NAMES_AS_STORED,
  // "1 Dozen" is a Dozen. A plain 24 is a pack of 24, unless that is chosen for what the second unit holds, too.
  question({ id: 'units' }, (rows) => [
    clear(rows, ({ cells: { unit = '', secondSize } }) => {
      const isPack = NO_UNIT.test(unit) && !secondSize && (piecesIn(unit) ?? 1) > 1;
      const isSize = secondSize === `${piecesIn(unit)}`;
      return { unit: isPack ? `${unit}'s` : isSize ? '' : unit.replace(NO_UNIT, '') };
    }),
  ]),
  otherNames(ITEM_FINDER, () => ITEMS),
  // A grocer writes "Lays" at 30 and at 50. The batches of a medicine have several prices, too.
  question({ id: 'same name' }, (rows) => {
    // A phone that isn't sold yet may have a cost alone.
    const key = rows.some((row) => figureIn(row.cells.salePrice)) ? 'salePrice' : 'purchasePrice';
    const priceIn = (row?: ListRow): number => figureIn(row?.cells[key]) ?? 0;
    const several = gatherBy(rows.filter(priceIn), ITEM_FINDER).filter(([first, ...others]) =>
      others.some((row) => row.cells.unit === first?.cells.unit && priceIn(row) !== priceIn(first)),
    );
    const withPrice = (row: ListRow): string => `${textIn(row, 'name')} ${priceIn(row)}`;
    const firsts = several.map(([row]) => row?.number);
    const atFirst = ({ number }: ListRow): Cells =>
      firsts.includes(number) ? {} : { salePrice: '', purchasePrice: '' };
    return byName(several.flat()).map(([about, alike]) => {
      const [first = []] = gatherBy(alike, ITEM_FINDER);
      const names = [...new Set(first.map((row) => `“${withPrice(row)}”`))];
      const answers: Answer[] = [
        { id: 'one', label: `one product, at ${priceIn(first[0])}`, cells: atFirst },
        { id: 'each', label: inShort(names), cells: (row) => ({ name: withPrice(row) }) },
      ];
      const text = `“${textIn(first[0], 'name')}” stands in ${first.length} rows, with several prices. These are`;
      return { about, rows: alike, text, answers };
    });
  }),
  // "Dozen, 600, 40" may be 40 dozens, or 40 pieces beside the price of a dozen. A column means one of them throughout.
  question({ id: PACKS }, (rows, mapping) =>
    IN_UNITS.flatMap(({ key, label }) => {
      const { [key]: heading = key } = mapping;
      // Who sells at the MRP has one column for both.
      const fed = IN_UNITS.filter((figure) => (mapping[figure.key] ?? figure.key) === heading);
      // A list with a column for second units has the figures of a row for its unit.
      if (fed[0]?.key !== key || mapping.secondUnit) return [];
      // What the books count in dozens isn't in doubt.
      const isInDoubt = (row: ListRow): boolean => sizeIn(packIn(row), itemOf(row), '') !== 1;
      const said = key === 'barcode' ? withUnclearBarcode(rows) : rows.filter((row) => figureIn(row.cells[key]));
      const inPacks = said.filter((row) => !row.cells[inUnitKey(key)] && isInDoubt(row));
      const answers = [packIn, pieceOf].map((unitFor, place): Answer => ({
        id: place === 0 ? 'pack' : 'piece',
        label: inShort(wordsIn(inPacks, unitFor, Infinity).map(([unit]) => unit)),
        cells: (row) => Object.fromEntries(fed.map((figure) => [inUnitKey(figure.key), unitFor(row)])),
      }));
      const figure = `${label === 'MRP' ? label : label.toLowerCase()} ${textIn(inPacks[0], key)}`;
      const means = { stock: 'counts', barcode: 'is scanned to sell one' }[key as string] ?? 'is for one';
      const text = `The ${figure} of “${textIn(inPacks[0], 'name')}” ${means}`;
      // "Stock (Tablets)" says it.
      return { about: key, rows: inPacks, text, answers: isOfPieces(heading) ? answers.slice(1) : answers };
    }),
  ),
  // No till sells a product without a unit.
  question({ id: 'counted in' }, (rows, mapping) => {
    const without = rows.filter(
      (row) => isFilled(textIn(row, 'name')) && !itemOf(row) && !ownUnitIn([row], undefined) && !isService(row),
    );
    const named = FIGURES.flatMap(({ key }) => unitNamedBy(mapping[key] ?? '') ?? []);
    const [single = ''] = named.filter((one) => !isOfSeveral(one));
    const known = [single, 'Pcs', ...UNITS.map(({ short }) => short), 'Kg', 'Dozen', ...named.filter(isOfSeveral)];
    const units = [...new Set(known.filter(isFilled).map((one) => unitCalled(one)?.short ?? one))];
    const answers = units.map((id) => ({ id, label: id, cells: () => ({ unit: id }) }));
    const text = `Products without a unit, such as “${textIn(without[0], 'name')}”, are counted in`;
    return [{ rows: without, text, answers, usual: units[0] }];
  }),
  question({ id: 'holds', after: 'counted in' }, (rows, { stock = '' }) => {
    const beside = stockBeside(rows, stock);
    const packIn = (ofItem: readonly ListRow[]): string => {
      const { item, sizeOf } = unitsOfItem(ofItem);
      const units = secondUnitOf(item) ? [] : ofItem.flatMap((row) => unitsIn(row, beside));
      return units.find((unit) => !sizeOf(unit)) ?? '';
    };
    return wordsIn(gatherBy(rows, ITEM_FINDER), packIn, Infinity).flatMap(([pack, items]) =>
      byName(items.flat()).map(([name, alike]) => {
        const { own } = unitsOfItem(items.find((ofItem) => ofItem.some((row) => row === alike[0])) ?? []);
        // Nobody knows how many kilos are in a gram.
        const isTurned = isBigger(own, pack);
        const [many, one] = isTurned ? [pack, own] : [own, pack];
        const text = `How many ${many} are in one ${one}${name ? ` of “${name}”` : ', if all have as many'}`;
        const typed = (size: string) => () => ({
          secondUnit: pack,
          secondSize: isTurned ? `${inverseOf(figureIn(size) ?? 0)}` : size,
        });
        return { about: name ?? pack, rows: alike, text, answers: [], typed };
      }),
    );
  }),
  // Many write a kilo of 300 screws as "Kg, Pcs, 300".
  question({ id: 'second unit' }, (rows) => {
    const unclear = rows.filter((row) => {
      const [{ item, own }, second] = [unitsOfItem([row]), textIn(row, 'secondUnit')];
      const isSize = (figureIn(row.cells.secondSize) ?? 0) > 1 && !isAsExported(row, 'secondSize', item);
      return isSize && own && second && isBigger(own, second);
    });
    const { own: unit } = unitsOfItem(unclear.slice(0, 1));
    const [second, size] = [textIn(unclear[0], 'secondUnit'), textIn(unclear[0], 'secondSize')];
    const text = `“${textIn(unclear[0], 'name')}” comes in ${unit} and ${second}, with ${size}. That means`;
    const turned = ({ cells }: ListRow): Cells => ({ secondSize: `${inverseOf(figureIn(cells.secondSize) ?? 1)}` });
    const answers = [
      { id: 'turned', label: `1 ${unit} = ${size} ${second}`, cells: turned },
      { id: 'written', label: `1 ${second} = ${size} ${unit}` },
    ];
    return [{ rows: unclear, text, answers }];
  }),
  // The price of a carton may have risen with that of the bottles in it, or be a price of its own.
  question({ id: `${PACKS} one price`, after: 'holds' }, (rows) => {
    const shareIn = (row: ListRow): number | undefined => {
      const item = itemOf(row);
      if (!item?.salePrice || item.boxPrice) return undefined;
      const size = unitsOfItem([row], item).sizeOf(unitOfFigure(row, 'salePrice')) ?? 0;
      const isOfPack = size > 1 && size === (figureIn(row.cells.secondSize) ?? packOf(item));
      const share = withoutDust((figureIn(row.cells.salePrice) ?? 0) / size);
      return isOfPack && share !== item.salePrice ? share : undefined;
    };
    const priced = rows.filter((row) => figureIn(row.cells.salePrice) && itemOf(row));
    const unclear = gatherBy(priced, ITEM_FINDER).filter((ofItem) => ofItem.every(shareIn));
    const [row = { number: 0, cells: {} }] = unclear.flat();
    const [item, own] = [itemOf(row), pieceOf(row)];
    const listed = `${priceRs(figureIn(row.cells.salePrice))} a ${unitOfFigure(row, 'salePrice')}`;
    const text = `“${item?.name}” sells at ${priceRs(item?.salePrice)} a ${own} in the books, and at ${listed} in the list. One ${own} then sells at`;
    const cells = (one: ListRow): Cells => ({ salePrice: `${shareIn(one)}`, [inUnitKey('salePrice')]: pieceOf(one) });
    const answers = [
      { id: 'share', label: priceRs(shareIn(row)), cells },
      { id: 'own', label: `${priceRs(item?.salePrice)} as before` },
    ];
    return [{ rows: unclear.flat(), text, answers }];
  }),
  question({ id: 'wholesale from' }, (rows) => {
    const unclear = rows.filter(
      (row) =>
        figureIn(row.cells.wholesalePrice) && !isFilled(row.cells.minWholesaleQty) && !itemOf(row)?.minWholesaleQty,
    );
    const from = (qty: string): Answer => ({
      id: qty,
      label: `${qty} or more`,
      cells: () => ({ minWholesaleQty: qty }),
    });
    const none: Answer = { id: 'none', label: 'nobody: leave it out', cells: () => ({ wholesalePrice: '' }) };
    const answers = [from('6'), from('12'), from('24'), none];
    const text = `The wholesale price ${textIn(unclear[0], 'wholesalePrice')} of “${textIn(unclear[0], 'name')}” is for who buys`;
    return [{ rows: unclear, text, answers }];
  }),
  // A list of phones has a row for each.
  question({ id: 'each row', after: 'same name' }, (rows, { stock }) => {
    // A carton may stand beside its piece.
    const isOfOneUnit = ([first, ...others]: readonly ListRow[]): boolean =>
      others.length > 0 && others.every(({ cells }) => cells.unit === first?.cells.unit);
    const several = (stock ? [] : gatherBy(rows, ITEM_FINDER)).find(isOfOneUnit) ?? [];
    // Those that are sold stay in many lists, with a word or a date.
    const partlyFilled = Object.keys(several[0]?.others ?? {}).filter(
      (column) => new Set(rows.map((row) => textBeside(row, column) !== '')).size > 1,
    );
    const answers = ['', ...partlyFilled].map((column): Answer => ({
      id: `without ${column}`,
      label: `one for each row${column && ` without “${column}”`}`,
      cells: (row) => ({ stock: textBeside(row, column) ? '0' : '1' }),
    }));
    answers.push({ id: 'unsaid', label: "another number, which the list doesn't say" });
    const text = `“${textIn(several[0], 'name')}” stands in ${several.length} rows, and no column has a stock. In stock are`;
    return [{ rows: several.length > 0 ? rows : [], text, answers }];
  }),
  // A row for each batch, or for each month. A column for cartons, and one for the single ones beside them.
  question({ id: 'several stocks', after: 'same name' }, (rows, { stock = '' }) => {
    const beside = stockBeside(rows, stock);
    const several = gatherBy(rows, ITEM_FINDER).flatMap((ofItem) => {
      const stocks = ofItem.flatMap((row): [figure: string, unit: string][] => {
        const [others, single] = [countBeside(row, beside), textIn(row, 'stock')];
        const own: [string, string] = [single || '0', unitOfFigure(row, 'stock')];
        return others ? [others, own] : single ? [own] : [];
      });
      return stocks.length > 1 && stocks.some(([figure]) => figureIn(figure)) ? [{ ofItem, stocks }] : [];
    });
    const answers = ['all together', 'the last of them'].map((label, place): Answer => {
      const cells = new Map<number, Cells>();
      for (const { ofItem, stocks } of several) {
        // What has loose pieces is counted in them.
        const { own, sizeOf } = unitsOfItem([...ofItem, ...stocks.map(([, unit]) => ({ number: 0, cells: { unit } }))]);
        const counted = stocks.slice(-place);
        const all = counted.reduce((sum, [figure, unit]) => sum + (figureIn(figure) ?? 0) * (sizeOf(unit) ?? 0), 0);
        // Nobody has said what a carton of something new holds. So its rows are refused.
        const [unclear, unit = own] =
          counted.find(([figure, one]) => figureIn(figure) === undefined || !sizeOf(one)) ?? [];
        for (const [row, { number }] of ofItem.entries())
          cells.set(number, {
            stock: unclear ?? (row === 0 ? `${withoutDust(all)}` : ''),
            [inUnitKey('stock')]: unit,
          });
      }
      return { id: label, label, cells: ({ number }) => cells.get(number) ?? {} };
    });
    const rowsOf = several.flatMap(({ ofItem }) => ofItem);
    const listed = (several[0]?.stocks ?? []).map((one) => one.join(' ').trim());
    const text = `“${textIn(rowsOf[0], 'name')}” has ${inShort(listed)} in the list. In stock are`;
    // Each phone is one.
    return [{ rows: rowsOf, text, answers: stock ? answers : answers.slice(0, 1) }];
  }),
  question({ id: 'stock', after: 'several stocks' }, (rows) => {
    // The till may sell while a long list is imported. So a row says by how much it changes the stock.
    const changeIn = (row: ListRow): number | undefined => {
      const { item, sizeOf } = unitsOfItem([row]);
      const [stock, size] = [figureIn(row.cells.stock), sizeOf(unitOfFigure(row, 'stock'))];
      if (typeof item?.stock !== 'number' || stock === undefined || !size) return undefined;
      return isAsExported(row, 'stock', item) ? 0 : withoutDust(stock * size - item.stock);
    };
    const same = rows.filter((row) => changeIn(row) === 0);
    const other = rows.filter(changeIn);
    const changeBy = (change = 0): Cells => ({ [STOCK_CHANGE]: `${change}` });
    const answers: Answer[] = [
      { id: 'leave', label: 'Leave the stock as it is', cells: () => changeBy(0) },
      { id: 'set', label: "Set it to the list's", cells: (row) => changeBy(changeIn(row)) },
    ];
    const [inBooks = 0, change = 0] = other.slice(0, 1).flatMap((row) => [itemOf(row)?.stock ?? 0, changeIn(row)]);
    const listed = withoutDust(inBooks + change);
    const text = `The list has another stock than the books: ${formatNum(listed)} instead of ${formatNum(inBooks)} for “${textIn(other[0], 'name')}”`;
    return [clear(same, () => changeBy(0)), { rows: other, text, answers }];
  }),
];

/** The pack that a row speaks of: the one whose size it says, its unit, or that of another figure where it has none. */
function packIn(row: ListRow): string {
  const [unit, second] = [textIn(row, 'unit'), textIn(row, 'secondUnit')];
  return second || (unit ? [unit] : unitsOfFigures(row)).find(isPack) || '';
}

/** Whether a unit is that of the single ones in the pack that a row speaks of. */
const isSingle = (unit: string, row: ListRow): boolean => unit !== '' && !isPack(unit) && unit !== packIn(row);

/** Rows whose barcode may be that of a pack, or of a single one in it. An item with a row for single ones has both. */
function withUnclearBarcode(rows: readonly ListRow[]): readonly ListRow[] {
  const coded = rows.filter(({ cells }) => isFilled(cells.barcode));
  const unclear = gatherBy(coded, ITEM_FINDER).filter(
    (ofItem) => !ofItem.some((row) => isSingle(textIn(row, 'unit'), row)),
  );
  return unclear.flat().filter((row) => newBarcodesIn(row, itemOf(row)).length > 0);
}

/** What the single ones in a pack are counted in. */
function pieceOf(row: ListRow): string {
  const piece = [textIn(row, 'unit'), ...unitsOfFigures(row)].find((unit) => isSingle(unit, row)) ?? 'Pcs';
  return (ownUnitOf(itemOf(row)) ?? unitCalled(piece))?.short ?? piece;
}

/** The units that the figures of a row are for, its second one, and that of a stock `beside` its own. */
const unitsIn = (row: ListRow, beside = ''): string[] =>
  [...unitsOfFigures(row), textIn(row, 'secondUnit'), countBeside(row, beside)?.[1] ?? ''].filter(isFilled);

/** The column with the cartons of a stock, beside that with the single ones. */
const stockBeside = ([row]: readonly ListRow[], stock: string): string =>
  Object.keys(row?.others ?? {}).find((other) => isSameStock(stock, other)) ?? '';

/** What a row has in stock beside its own figure: loose pieces, or what that column says. */
function countBeside({ cells, others = {} }: ListRow, beside: string): [figure: string, unit: string] | undefined {
  const [figure = '', unit = ''] =
    cells.looseStock === undefined ? [others[beside], unitNamedBy(beside)] : [cells.looseStock, 'Pcs'];
  return figureIn(figure) ? [figure, unit] : undefined;
}
