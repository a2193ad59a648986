// What a list of products can mean in two ways.
import { ITEMS, UNITS, formatNum, getUnitShort } from '#data/books';
import { withoutDust } from '#shared/rules/amounts';
import { counted } from '#shared/rules/counted';
import { areSpellings, isBigger, isOfSeveral, piecesIn } from '#shared/rules/unitNames';
import { inverseOf } from '#shared/rules/units';
import { NAMES_AS_STORED, NO_UNIT, WHOLE_NAMES, otherNames } from './aboutNames';
import { BARE_NAMES, TOTALS, UNITS_OF_FIGURES, severalRows } from './aboutRows';
import { figureIn, isFilled } from './cells';
import type { Cells, ListRow } from './domain';
import {
  FIGURES,
  ITEM_FINDER,
  STOCK_CHANGE,
  inUnitKey,
  isAsExported,
  isFarOff,
  isService,
  itemOf,
  ownUnitIn,
  priceOf,
} from './products';
import {
  NOTHING,
  apart,
  clear,
  groupingsOf,
  inShort,
  textBeside,
  textIn,
  wordsIn,
  type Answer,
  type Question,
} from './question';
import { gatherBy } from './records';
import { isOfPieces, isSameStock, unitNamedBy } from './table';
import { isPackOf, ownUnitOf, secondUnitOf, sizeIn, unitCalled, unitIn } from './units';

/** The question whose answers hold for the next list as well. */
export const PACKS = 'packs of';

export const ABOUT_PRODUCTS: readonly Question[] = [
  TOTALS,
  BARE_NAMES,
  ...UNITS_OF_FIGURES,
  {
    // A supplier's list has the shop's cost below the same "Rate" as the shop's own list what customers pay.
    id: 'rate',
    doubts(rows, { salePrice = '', purchasePrice }) {
      const isClear = purchasePrice || /sale|sell|retail|m\.?r\.?p|فروخت/i.test(salePrice);
      const priced = isClear ? [] : rows.filter((row) => isFilled(row.cells.salePrice));
      const text = `${textIn(priced, 'salePrice')} for “${salePrice}” of “${textIn(priced, 'name')}” is what`;
      const asCost = ({ cells }: ListRow): Cells => ({
        salePrice: '',
        purchasePrice: cells.salePrice,
        [inUnitKey('purchasePrice')]: cells[inUnitKey('salePrice')],
      });
      const answers = [
        { id: 'sale', label: 'customers pay' },
        { id: 'cost', label: 'the shop pays', cells: asCost },
      ];
      return [{ rows: priced, text, answers }];
    },
  },
  ...WHOLE_NAMES,
  NAMES_AS_STORED,
  {
    // "1 Dozen" is a Dozen. A plain 24 is a pack of 24, unless that is chosen for what the second unit holds, too.
    id: 'units',
    doubts: (rows) => [
      clear(
        rows.filter((row) => NO_UNIT.test(textIn([row], 'unit'))),
        ({ cells: { unit = '', secondSize } }) => ({
          unit: !secondSize && (piecesIn(unit) ?? 1) > 1 ? `${unit}'s` : unit.trim().replace(NO_UNIT, ''),
        }),
      ),
    ],
  },
  otherNames(ITEM_FINDER, () => ITEMS),
  {
    // A grocer writes "Lays" at 30 and at 50. The batches of a medicine have several prices, too.
    id: 'same name',
    doubts(rows) {
      // A phone that isn't sold yet may have a cost alone.
      const key = rows.some((row) => figureIn(row.cells.salePrice)) ? 'salePrice' : 'purchasePrice';
      const priceIn = (row?: ListRow): number => figureIn(row?.cells[key]) ?? 0;
      const several = gatherBy(rows.filter(priceIn), ITEM_FINDER).filter(([first, ...others]) =>
        others.some((row) => row.cells.unit === first?.cells.unit && priceIn(row) !== priceIn(first)),
      );
      const withPrice = (row: ListRow): string => `${textIn([row], 'name')} ${priceIn(row)}`;
      const firsts = several.map(([row]) => row?.number);
      const atFirst = ({ number }: ListRow): Cells =>
        firsts.includes(number) ? {} : { salePrice: '', purchasePrice: '' };
      const areFarOff = ([first, ...others]: readonly ListRow[]): boolean =>
        others.some((row) => isFarOff(priceIn(first), priceIn(row)));
      const odd = new Set(several.filter(areFarOff).flat());
      return apart(several.flat(), (row) => odd.has(row)).map(([about, alike]) => {
        const [first = []] = gatherBy(alike, ITEM_FINDER);
        const names = [...new Set(first.map((row) => `“${withPrice(row)}”`))];
        const answers: Answer[] = [
          { id: 'one', label: `one product, at ${priceIn(first[0])}`, cells: atFirst },
          { id: 'each', label: inShort(names), cells: (row) => ({ name: withPrice(row) }) },
        ];
        const text = `“${textIn(first, 'name')}” stands in ${first.length} rows, with several prices. These are`;
        return { about, rows: alike, text, answers };
      });
    },
  },
  {
    // No till sells a product without a unit.
    id: 'counted in',
    doubts(rows, mapping) {
      const without = rows.filter(
        (row) => isFilled(textIn([row], 'name')) && !itemOf(row) && !ownUnitIn([row], undefined) && !isService(row),
      );
      const named = FIGURES.flatMap(({ key }) => unitNamedBy(mapping[key] ?? '') ?? []);
      // Beside the price of a pack, a medical store may have its stock in tablets.
      const isOpen =
        named.length > 0 && !unitNamedBy(mapping.stock ?? '') && without.some(({ cells }) => figureIn(cells.stock));
      const [first = '', ...others] = [
        ...named.filter((one) => !isOfSeveral(one)).slice(0, 1),
        'Pcs',
        'Kg',
        'Dozen',
        ...named.filter(isOfSeveral),
      ].map((one) => unitCalled(one)?.short ?? one);
      const units = [...new Set([first, ...UNITS.map(({ short }) => short), ...others])].filter((one) => isFilled(one));
      // A list may have them below a heading such as "Sold By".
      const columns = groupingsOf(without).filter(([, words]) =>
        words.every((word) => word === NOTHING || areSpellings(word, word)),
      );
      const answers: Answer[] = [
        ...columns.map(([column, words]) => ({
          id: `in ${column}`,
          label: `what “${column}” says: ${inShort(words)}`,
          cells: (row: ListRow) => ({ unit: textBeside(row, column) || first }),
        })),
        ...units.map((id) => ({ id, label: id, cells: (row: ListRow) => ({ ...allFor(row, id), unit: id }) })),
      ];
      const text = `Products without a unit, such as “${textIn(without, 'name')}”, are counted in`;
      return [{ rows: without, text, answers, usual: isOpen || columns.length > 1 ? undefined : answers[0]?.id }];
    },
  },
  {
    // Many write a kilo of 300 screws as "Kg, Pcs, 300".
    id: 'second unit',
    doubts(rows) {
      const unitsIn = (row: ListRow) => [ownUnitIn([row], itemOf(row)), textIn([row], 'secondUnit')] as const;
      const unclear = rows.filter((row) => {
        if ((figureIn(row.cells.secondSize) ?? 0) <= 1 || isAsExported(row, 'secondSize', itemOf(row))) return false;
        const [own, second] = unitsIn(row).flatMap((name) => (name ? { full: name, short: name } : []));
        return own && second && isBigger(own, second);
      });
      const [unit, second] = unclear.slice(0, 1).flatMap(unitsIn);
      const size = textIn(unclear, 'secondSize');
      const text = `“${textIn(unclear, 'name')}” comes in ${unit} and ${second}, with ${size}. That means`;
      const answers = [
        {
          id: 'turned',
          label: `1 ${unit} = ${size} ${second}`,
          cells: ({ cells }: ListRow) => ({ secondSize: `${inverseOf(figureIn(cells.secondSize) ?? 1)}` }),
        },
        { id: 'written', label: `1 ${second} = ${size} ${unit}` },
      ];
      return [{ rows: unclear, text, answers }];
    },
  },
  {
    // "Dozen, 600, 40" may be 40 dozens, or 40 pieces beside the price of a dozen. The next list means the same.
    id: PACKS,
    doubts: (rows, mapping) =>
      FIGURES.flatMap(({ key, label }) => {
        const unsaid = rows.filter(({ cells }) => figureIn(cells[key]) && !cells[inUnitKey(key)]);
        return wordsIn(unsaid, (row) => kindOfPack(row, key), Infinity).map(([kind, inPacks]) => {
          const answerFor = (id: string, unitFor: typeof packIn): Answer => ({
            id,
            label: inPacks[0] ? unitFor(inPacks[0], key) : '',
            cells: (row) => ({ [inUnitKey(key)]: unitFor(row, key) }),
          });
          const [pack, piece] = [answerFor('pack', packIn), answerFor('piece', pieceOf)];
          // "Pack Price" and "Stock (Tablets)" say it.
          const { [key]: heading = '' } = mapping;
          const answers = isOfPieces(heading) ? [piece] : unitNamedBy(heading) ? [pack] : [pack, piece];
          const figure = `${label.toLowerCase()} ${textIn(inPacks, key)}`;
          const text = `“${textIn(inPacks, 'name')}”: the ${figure} ${key === 'stock' ? 'counts' : 'is for one'}`;
          return { about: `${kind} ${key}`, rows: inPacks, text, answers };
        });
      }).toSorted((one, other) => one.about.localeCompare(other.about)),
  },
  {
    // What is priced by the dozen and counted by the piece is counted in pieces.
    id: 'by the piece',
    doubts(rows) {
      const isForPiece = (row: ListRow, key: string): boolean =>
        sizeIn(row.cells[inUnitKey(key)] ?? textIn([row], 'unit'), itemOf(row), pieceOf(row)) === 1;
      const ofPacks = rows.filter(
        (row) => isPack(row) && FIGURES.some(({ key }) => figureIn(row.cells[key]) && isForPiece(row, key)),
      );
      const inPieces = (row: ListRow): Cells => {
        const [item, unit, own] = [itemOf(row), textIn([row], 'unit'), pieceOf(row)];
        const size = sizeIn(unit, item, own, row.cells) ?? piecesIn(unit);
        // What the shop sells by the piece has no price for a dozen beside it.
        const prices = ['salePrice', 'mrp', 'wholesalePrice'].flatMap((key) => {
          const price = size && !isForPiece(row, 'salePrice') && figureIn(row.cells[key]);
          return price
            ? [
                [key, `${withoutDust(price / size)}`],
                [inUnitKey(key), own],
              ]
            : [];
        });
        return {
          ...allFor(row, unit),
          unit: own,
          ...(size && !item && { secondUnit: unit, secondSize: `${size}` }),
          ...Object.fromEntries(prices),
        };
      };
      return [clear(ofPacks, inPieces)];
    },
  },
  {
    id: 'stock beside',
    doubts(rows, { stock = '' }) {
      const own = unitNamedBy(stock);
      const isBeside = (other: string): boolean =>
        isSameStock(stock, other) && !!unitNamedBy(other) && unitNamedBy(other) !== own;
      const heading = Object.keys(rows[0]?.others ?? {}).find(isBeside) ?? '';
      const unit = unitNamedBy(heading);
      const withPacks = rows.filter(({ others }) => heading && figureIn(others?.[heading]));
      const inAll = (row: ListRow): Cells => {
        const [packs = '', single = ''] = [row.others?.[heading], row.cells.stock];
        const [inPacks, beside] = [stockIn(packs, unit, [row]), stockIn(isFilled(single) ? single : '0', own, [row])];
        // Nobody has said what a carton of something new holds. So its row is refused.
        if (inPacks === undefined) return { stock: packs, [inUnitKey('stock')]: unit };
        if (beside === undefined) return {};
        return { stock: `${withoutDust(inPacks + beside)}`, [inUnitKey('stock')]: ownUnitIn([row], itemOf(row)) };
      };
      const [packs, single] = [`${withPacks[0]?.others?.[heading]} ${unit}`, textIn(withPacks, 'stock') || '0'];
      const text = `“${textIn(withPacks, 'name')}” has ${packs} in one column and ${single} in another. In stock are`;
      const answers = [
        { id: 'all', label: 'both together', cells: inAll },
        { id: 'one', label: `${single}, which is the same stock in another unit` },
      ];
      return [{ rows: withPacks, text, answers }];
    },
  },
  {
    id: 'wholesale from',
    doubts(rows) {
      const unclear = rows.filter(
        (row) =>
          figureIn(row.cells.wholesalePrice) && !isFilled(row.cells.minWholesaleQty) && !itemOf(row)?.minWholesaleQty,
      );
      const answers: Answer[] = ['6', '12', '24'].map((from) => ({
        id: from,
        label: `${from} or more`,
        cells: () => ({ minWholesaleQty: from }),
      }));
      answers.push({ id: 'none', label: 'nobody: leave it out', cells: () => ({ wholesalePrice: '' }) });
      const text = `The wholesale price ${textIn(unclear, 'wholesalePrice')} of “${textIn(unclear, 'name')}” is for who buys`;
      return [{ rows: unclear, text, answers }];
    },
  },
  {
    // A list of phones has a row for each, with its IMEI.
    id: 'each row',
    after: 'same name',
    doubts(rows, { stock }, _list, given) {
      const named = rows.filter((row) => isFilled(textIn([row], 'name')));
      const gathered = stock ? [] : gatherBy(named, ITEM_FINDER);
      // A carton may stand beside its piece.
      const isOfOneUnit = (ofItem: readonly ListRow[]): boolean =>
        new Set(ofItem.map(({ cells }) => cells.unit)).size === 1;
      const hasImei = ([row]: readonly ListRow[]): boolean =>
        Object.values(row?.others ?? {}).some((text = '') => /^\d{15}$/.test(text));
      const several =
        gathered.find((ofItem) => ofItem.length > 1 && isOfOneUnit(ofItem)) ?? gathered.find(hasImei) ?? [];
      // Phones that are sold stay in many lists, with a word or a date.
      const partlyFilled = Object.keys(several[0]?.others ?? {}).filter(
        (column) =>
          !Object.values(given).includes(column) &&
          new Set(named.map((row) => textBeside(row, column) !== '')).size > 1,
      );
      const answers: Answer[] = ['', ...partlyFilled].map((column) => {
        const without = (ofItem: readonly ListRow[]): number => ofItem.filter((row) => !textBeside(row, column)).length;
        const counts = new Map(gathered.map((ofItem) => [ofItem[0]?.number, `${without(ofItem)}`]));
        return {
          id: column ? `without ${column}` : 'each',
          label: `${without(several)}, one for each row${column && ` without “${column}”`}`,
          cells: ({ number }) => ({ stock: counts.get(number) }),
        };
      });
      answers.push({ id: 'unsaid', label: "another number, which the list doesn't say" });
      const text = `“${textIn(several, 'name')}” stands in ${counted(several.length, 'row')}, and no column has a stock. In stock are`;
      return [{ rows: several.length > 0 ? rows : [], text, answers }];
    },
  },
  severalRows(
    'stock',
    (rows) => gatherBy(rows, ITEM_FINDER),
    (row, ofItem) => stockIn(row.cells.stock, stockUnitIn(row), ofItem),
    (stock, ofItem) => ({ stock: `${stock}`, [inUnitKey('stock')]: ownUnitIn(ofItem, ofItem[0] && itemOf(ofItem[0])) }),
  ),
  {
    id: 'stock',
    doubts(rows) {
      // The till may sell while a long list is imported. So a row says by how much it changes the stock.
      const changes = new Map<number, number>();
      const listed = rows.filter((row) => {
        const { stock: inBooks = null } = itemOf(row) ?? {};
        const stock = stockIn(row.cells.stock, stockUnitIn(row), [row]);
        if (inBooks === null || stock === undefined) return false;
        changes.set(row.number, isAsExported(row, 'stock', itemOf(row)) ? 0 : withoutDust(stock - inBooks));
        return true;
      });
      const changeIn = ({ number }: ListRow): number => changes.get(number) ?? 0;
      const other = listed.filter(changeIn);
      const [inBooks = 0, change = 0] = other.slice(0, 1).flatMap((row) => [itemOf(row)?.stock ?? 0, changeIn(row)]);
      const answers = [
        { id: 'leave', label: 'Leave the stock as it is', cells: () => ({ stock: '' }) },
        {
          id: 'set',
          label: "Set it to the list's",
          cells: (row: ListRow) => ({ stock: '', [STOCK_CHANGE]: `${changeIn(row)}` }),
        },
      ];
      const text = `The list has another stock than the books: ${formatNum(withoutDust(inBooks + change))} instead of ${formatNum(inBooks)} for “${textIn(other, 'name')}”`;
      return [
        clear(
          listed.filter((row) => !changeIn(row)),
          () => ({ stock: '' }),
        ),
        { rows: other, text, answers },
      ];
    },
  },
];

/** Says of each figure of a row that it is for a unit, where the row doesn't. */
const allFor = ({ cells }: ListRow, unit: string): Cells =>
  Object.fromEntries(FIGURES.map(({ key }) => [inUnitKey(key), cells[inUnitKey(key)] ?? unit]));

/** What the single ones in a pack are counted in. */
const pieceOf = (row: ListRow): string => ownUnitOf(itemOf(row))?.short ?? unitCalled('Pcs')?.short ?? 'Pcs';

/** Whether a row is for a pack, beside which the shop may count and price single ones. */
function isPack(row: ListRow): boolean {
  const { name, unit = '', secondUnit } = row.cells;
  const item = itemOf(row);
  return (
    isFilled(name) &&
    (isOfSeveral(unit) || (piecesIn(unit) ?? 1) > 1) &&
    // A list with a column for second units says which one is which. "Pcs/Ctn" says only how many a carton holds.
    (secondUnit === undefined || areSpellings(secondUnit, unit)) &&
    !(item && unitIn(unit, item)?.size === 1)
  );
}

/** The pack that a figure may be for. The books know what a pack costs, so a price is in doubt if it is nearer to the other one. */
function packIn(row: ListRow, key: (typeof FIGURES)[number]['key']): string {
  const [item, price = 0, unit] = [itemOf(row), figureIn(row.cells[key]), textIn([row], 'unit')];
  const [pack, named] = [secondUnitOf(item), isPack(row) ? unit : ''];
  if (!item || !pack || key === 'stock' || !isPackOf(item, pack) || !item[key]) return named;
  const isOfPack = price ** 2 > item[key] * priceOf(item, key, pack);
  if (unitIn(unit, item)?.size === 1) return isOfPack ? getUnitShort(pack.unitId) : '';
  return isOfPack ? '' : named;
}

/** What a medical store means by its 10's, it means by its 20's. A price that can't be for the same unit as others is apart. */
function kindOfPack(row: ListRow, key: (typeof FIGURES)[number]['key']): string {
  const pack = packIn(row, key);
  const [cost = 0, price = cost] = [figureIn(row.cells.purchasePrice), figureIn(row.cells.salePrice)];
  const isApart = cost > price || (key !== 'stock' && secondUnitOf(itemOf(row)));
  return pack && (piecesIn(pack) ? "10's" : pack) + (isApart ? ' apart' : '');
}

const stockUnitIn = ({ cells }: ListRow): string | undefined => cells[inUnitKey('stock')] ?? cells.unit;

/** A stock in the unit that its item is counted in; nothing where that can't be told. */
function stockIn(text = '', unit = '', ofItem: readonly ListRow[]): number | undefined {
  const item = ofItem[0] && itemOf(ofItem[0]);
  const [figure, size] = [figureIn(text), sizeIn(unit, item, ownUnitIn(ofItem, item), ofItem[0]?.cells)];
  return figure === undefined || !size ? undefined : withoutDust(figure * size);
}
