import { priceOfOne } from '../rules/amounts';
import { restOf } from '../rules/balances';
import { dbDateToDisplay } from '../rules/dates';
import { HOST_VALS } from '../settings/vals';
import type { CheckKey, ScreenSettings } from '../settings/settings';
import { isolated } from './direction';
import type { PrintDoc, PrintDocItem } from './document';
import { figuresOf, type DocFigures, type LineFigures } from './figures';
import { regularTheme } from './themes';

/** The settings that say how documents print. */
export type PrintingSettings = Pick<ScreenSettings, 'checks' | 'vals' | 'print' | 'taxIntegration'>;

/** A document with its settings and amounts, from which receipts and invoices are made. */
export interface Printout extends TextRules {
  settings: PrintingSettings;
  doc: PrintDoc;
  figures: DocFigures;
  /** The lines to print. A preview shows only the first ones. */
  shownLines: LineFigures[];
  on(key: CheckKey): boolean;
  /** A payment has no lines with goods, nor has a statement, and their papers say nothing of any. */
  hasLines: boolean;
  /** Serial numbers also print when only the document has some. */
  serialOn: boolean;
}

interface TextRules {
  money(amount: number): string;
  /** The price of one unit as on the screen. In a shop that prints whole rupees only what costs less has decimals. */
  price(amount: number): string;
  /** A quantity, with its digits grouped if the shop wants that. */
  grp(qty: number): string;
}

export function printoutOf(settings: PrintingSettings, doc: PrintDoc, mostLines?: number): Printout {
  const on = (key: CheckKey): boolean => settings.checks[key];
  const serialOn = on('pr_dSerial') || doc.items.some(({ serial }) => isGiven(serial));
  const figures = figuresOf(doc);
  const shownLines = figures.lines.slice(0, mostLines);
  const hasLines = doc.items.some(({ entry }) => !entry);
  return { settings, doc, figures, shownLines, on, ...textRules(on), hasLines, serialOn };
}

function textRules(on: Printout['on']): TextRules {
  const useGrouping = on('pr_grouping');
  const digits = on('pr_amtDecimal') ? 2 : 0;
  const amounts = new Intl.NumberFormat('en-IN', {
    useGrouping,
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    signDisplay: 'negative',
  });
  const prices = new Intl.NumberFormat('en-IN', {
    useGrouping,
    minimumFractionDigits: digits,
    maximumFractionDigits: 6,
  });
  const quantities = new Intl.NumberFormat('en-IN', { maximumFractionDigits: 3 });
  const money = (amount: number): string => amounts.format(digits === 0 ? Math.round(amount) : amount);
  return {
    money,
    price: (amount) => (digits === 0 && amount >= 1 ? money(amount) : prices.format(priceOfOne(amount))),
    grp: (qty) => (useGrouping ? quantities.format(qty) : String(qty)),
  };
}

export const isGiven = (detail: string): boolean => detail !== '' && detail !== '—';

export const titleOf = ({ settings: { print }, doc }: Printout): string =>
  doc.title || regularTheme(print.regTheme, print.color).title;

/** The shop's description for the foot of a document. Empty until the shop has typed one. */
export const descriptionOf = ({ settings: { vals }, on }: Printout): string =>
  on('pr_fDescr') ? typedDescription(vals).trim() : '';

/** New settings hold a sample text, which nobody wants on paper. */
export const typedDescription = ({ description }: PrintingSettings['vals']): string =>
  description === HOST_VALS.description ? '' : description;

const DETAILS: readonly [check: CheckKey, label: string, of: (item: PrintDocItem) => string][] = [
  ['pr_dBatch', 'Batch', ({ batch }) => batch],
  ['pr_dExp', 'Exp', ({ exp }) => dbDateToDisplay(exp)],
  ['pr_dMfg', 'Mfg', ({ mfg }) => dbDateToDisplay(mfg)],
  ['pr_dSize', 'Size', ({ size }) => size],
  ['pr_dModel', 'Model', ({ model }) => model],
];

/** The lines that stand below an item's name. */
export function extraFieldsFor({ on, money }: Printout, { item, wholesaleSaving }: LineFigures): string[] {
  const details = DETAILS.filter(([check, , of]) => on(check) && isGiven(of(item))).map(
    ([, label, of]) => `${label} ${isolated(of(item))}`,
  );
  if (wholesaleSaving === undefined) return details;
  const saved = wholesaleSaving > 0 ? ` (Saved ${money(wholesaleSaving)})` : '';
  return [`Wholesale Price Applied${saved}`, ...details];
}

/** One line of the totals. It is hidden when it is switched off or has no amount to show. */
type Total = [label: string, value: string, isShown: boolean];

export const shownTotals = (totals: readonly Total[]): Total[] => totals.filter(([, , isShown]) => isShown);

/** These lines only inform the reader: the sub total already uses the wholesale prices. */
export const wholesaleTotals = ({ figures: { wholesaleSavings, wholesaleTotal }, money }: Printout): Total[] => [
  ['Wholesale Price Applied', `-${money(wholesaleSavings)}`, wholesaleSavings > 0],
  ['Wholesale Total', money(wholesaleTotal), wholesaleTotal > 0],
];

export function paymentTotals({ figures: { received, grandTotal, youSaved }, doc, on, money }: Printout): Total[] {
  const rest = restOf(grandTotal - (received ?? 0), doc.isReturn);
  // A return says only what became of its money.
  const says = (amount = 0): boolean => received !== undefined && !(doc.isReturn && amount === 0);
  const { currentBal = 0 } = doc;
  // A payment's own paper is asked for what is still owed after it.
  const owedLabel = doc.isPayment ? 'Balance' : 'Current Balance';
  // The shop owes what was paid ahead to it. On the papers of purchases it is the other way round.
  const aheadLabel = doc.isPurchase ? 'Receivable' : 'Advance';
  return [
    [doc.paidLabel ?? 'Received', money(received ?? 0), says(received) && on('pr_received')],
    [rest.label, money(rest.amount), says(rest.amount) && !doc.isPayment && on('pr_balance')],
    [
      currentBal < 0 ? aheadLabel : owedLabel,
      money(Math.abs(currentBal)),
      on(doc.isPayment ? 'pr_balance' : 'pr_currentBal') && doc.currentBal !== undefined,
    ],
    ['You Saved', money(youSaved), on('pr_youSaved') && youSaved > 0 && !doc.isPurchase && !doc.isReturn],
  ];
}
