import { num } from '../erp/values';
import type { CheckKey, ScreenSettings } from '../settings/settings';
import { n2w } from './amountInWords';
import { isolated } from './direction';
import type { PrintDoc, PrintDocItem } from './document';
import { reckon, type DocFigures, type LineFigures } from './figures';
import type { CellAlign, Entry, HeaderModel, PrintModel, RegCell, RegularModel, ThermalItem, ThermalModel, TotalLine, TotalsModel } from './modelFields';
import { REG_PAGES, TH_WIDTHS, own, regularTheme, thermalTheme } from './themes';

export type * from './modelFields';

/** Addresses of pictures that can be shown as they are. */
export interface PrintImages {
  logoDataUrl?: string | null;
  signatureDataUrl?: string | null;
  taxQrDataUrl?: string | null;
}

/** The settings that say how documents print. */
export type PrintingSettings = Pick<ScreenSettings, 'checks' | 'vals' | 'print' | 'taxIntegration'>;

/** Makes a document ready to print. The same four inputs always give the same model. */
export function build(settings: PrintingSettings, doc: PrintDoc, images: PrintImages = {}, { copyLabel }: { copyLabel?: string } = {}): PrintModel {
  if (!doc) throw new Error('printModel.build() requires a doc — pass sampleDoc() explicitly for previews');
  const figures = reckon(doc);
  const on = (key: CheckKey): boolean => settings.checks[key] === true;
  const print: Print = { settings, doc, figures, on, ...textRules(on), serialOn: on('pr_dSerial') || doc.items.some(({ serial }) => isGiven(serial)) };
  return { ...headerOf(print, images), copyLabel: copyLabel ?? null, ...totalsOf(print, images), ...thermalOf(print), ...regularOf(print) };
}

interface Print extends TextRules {
  settings: PrintingSettings;
  doc: PrintDoc;
  figures: DocFigures;
  on(key: CheckKey): boolean;
  serialOn: boolean;
}

interface TextRules {
  money(amount: number): string;
  /** A quantity, with its digits grouped as the shop has it. */
  grp(qty: number): string;
}

function textRules(on: Print['on']): TextRules {
  const useGrouping = on('pr_grouping');
  const digits = on('pr_amtDecimal') ? 2 : 0;
  const amounts = new Intl.NumberFormat('en-IN', { useGrouping, minimumFractionDigits: digits, maximumFractionDigits: digits, signDisplay: 'negative' });
  const quantities = new Intl.NumberFormat('en-IN', { maximumFractionDigits: 3 });
  return {
    money: (amount) => amounts.format(digits === 0 ? Math.round(amount) : amount),
    grp: (qty) => (useGrouping ? quantities.format(qty) : String(qty)),
  };
}

const isGiven = (detail: string): boolean => detail !== '' && detail !== '—';

function headerOf({ settings: { vals, print }, doc, on }: Print, images: PrintImages): Omit<HeaderModel, 'copyLabel'> {
  const companyName = vals.companyName || 'My Business';
  return {
    sample: {
      ...{ invNo: doc.invNo, date: doc.date, time: doc.time, due: doc.due },
      ...{ phone: vals.companyPhone ?? '', email: vals.companyEmail ?? '', address: vals.companyAddress ?? '' },
      ...{ billAddr: doc.billAddr ?? '', partyPhone: doc.partyPhone ?? '', shipTo: doc.shipTo ?? '', shipAddr: doc.shipAddr ?? '' },
    },
    companyName,
    logoInitial: (Array.from(companyName.trim())[0] ?? 'T').toUpperCase(),
    logoUrl: images.logoDataUrl || null,
    signatureUrl: images.signatureDataUrl || null,
    signatureText: vals.signatureText || 'Authorized Signatory',
    companyTinStr: on('pr_companyTin') ? vals.companyTin : '',
    partyName: doc.partyName || vals.partyName,
    partyGstinStr: (on('pr_partyGstin') && doc.partyGstin) || '',
    ...{ showLogo: on('pr_companyLogo'), showCompanyName: on('pr_companyName'), showAddress: on('pr_address') },
    ...{ showEmail: on('pr_email'), showPhone: on('pr_phone'), showTime: on('pr_dateTime') },
    dateTimeStr: on('pr_dateTime') && doc.time ? `${doc.date} ${isolated(doc.time)}` : doc.date,
    previewColor: print.color,
    previewSoft: `${print.color}22`,
    printerScale: (Number(print.printerScale) || 100) / 100,
  };
}

function totalsOf({ settings: { vals, taxIntegration }, doc, figures, on, money }: Print, images: PrintImages): TotalsModel {
  const bankLines = [
    { h: 'Bank Name', v: vals.bankName },
    { h: 'Account No.', v: vals.bankAccountNo },
    { h: 'IFSC Code', v: vals.bankIfsc },
  ].filter(({ v }) => on('pr_bankDetails') && v !== '');
  const taxAuthorityType = taxIntegration.status === 'active' ? taxIntegration.integrationType : '';
  const taxQrDataUrl = images.taxQrDataUrl || null;
  return {
    amtWords: `Rupees ${n2w(figures.grandTotal, vals.amountWords === 'International')} only`,
    grandTotalFmt: money(figures.grandTotal),
    regTaxBreakup: taxByRate(figures.lines).map(({ rate, taxable, tax }) => ({ rate, taxableFmt: money(taxable), taxFmt: money(tax) })),
    ...{ showBankDetails: bankLines.length > 0, bankLines, showAck: on('pr_fAck'), showFSignature: on('pr_fSignature') },
    ...{ taxAuthorityType, taxInvoiceNo: doc.authorityInvoiceNumber ?? '', taxQrDataUrl },
    showTaxQr: taxAuthorityType !== '' && taxQrDataUrl !== null,
  };
}

function taxByRate(lines: readonly LineFigures[]): { rate: number; taxable: number; tax: number }[] {
  const rates = new Map<number, { rate: number; taxable: number; tax: number }>();
  for (const { item, taxable, tax } of lines) {
    if (item.taxP <= 0) continue;
    const so = rates.get(item.taxP);
    rates.set(item.taxP, { rate: item.taxP, taxable: taxable + (so?.taxable ?? 0), tax: tax + (so?.tax ?? 0) });
  }
  return [...rates.values()].sort((a, b) => a.rate - b.rate);
}

function thermalOf(print: Print): ThermalModel {
  const { settings, doc, figures, on, grp, serialOn } = print;
  const theme = thermalTheme(settings.print.thermalTheme);
  const thFooter = footerLines(print);
  return {
    thWidth: own(TH_WIDTHS, settings.print.pageSize) ?? '300px',
    ...{ thDiv: `2px ${theme.div} #000`, thBand: theme.band, thHdrColor: theme.hdrColor, thGrid: theme.grid ?? false },
    thCenterAlign: theme.center ? 'center' : 'left',
    thTitle: titleOf(print),
    thItems: figures.lines.map((line, place) => thermalItem(print, line, place)),
    thSerialOn: serialOn,
    thTotals: thermalTotals(print),
    ...{ thFooter, thHasFooter: thFooter.length > 0 },
    thExtraArr: Array.from({ length: Math.min(8, Math.max(0, Math.trunc(num(settings.vals.extraLines)))) }, (_, k) => ({ k })),
    thTotalQtyOn: on('pr_totalQty'),
    thTotalQtyStr: `Total Items: ${doc.items.length}   Qty: ${grp(figures.qty)}`,
  };
}

function thermalItem(print: Print, line: LineFigures, place: number): ThermalItem {
  const { on, money, grp, serialOn } = print;
  const { name, qty, unit, mrp, price, discP, taxP, descr } = line.item;
  const serial = serialOn && isGiven(line.item.serial) ? line.item.serial : '';
  const meta = [
    on('pr_units') && unit ? `${grp(qty)} ${isolated(unit)}` : grp(qty),
    serial && `SrNo ${isolated(serial)}`,
    on('pr_mrp') && `MRP ${money(mrp)}`,
    money(price),
  ];
  const extraLines = extraFieldsFor(print, line);
  return {
    ...{ idx: String(place + 1), showIdx: on('pr_sNo'), name, meta: meta.filter(Boolean).join('   ') },
    ...{ amount: money(line.amount), qty: grp(qty), rate: money(price), serial },
    taxStr: on('pr_taxDetails') && taxP > 0 ? `Tax ${taxP}% (Rs ${money(line.tax)})` : '',
    discStr: on('pr_taxDetails') && discP > 0 ? `Disc ${discP}% (Rs ${money(line.disc)})` : '',
    ...{ showDescr: on('pr_descr') && descr !== '', descr, hasExtra: extraLines.length > 0, extraLines },
  };
}

const DETAILS: readonly [check: CheckKey, label: string, of: (item: PrintDocItem) => string][] = [
  ['pr_dBatch', 'Batch', ({ batch }) => batch],
  ['pr_dExp', 'Exp', ({ exp }) => exp],
  ['pr_dMfg', 'Mfg', ({ mfg }) => mfg],
  ['pr_dSize', 'Size', ({ size }) => size],
  ['pr_dModel', 'Model', ({ model }) => model],
];

function extraFieldsFor({ on, money }: Print, { item, wholesaleSaving }: LineFigures): string[] {
  const saved = wholesaleSaving ? ` (Saved ${money(wholesaleSaving)})` : '';
  const details = DETAILS.filter(([check, , of]) => on(check) && isGiven(of(item))).map(([, label, of]) => `${label} ${isolated(of(item))}`);
  return wholesaleSaving === undefined ? details : [`Wholesale Price Applied${saved}`, ...details];
}

type Total = [label: string, value: string, shown: boolean];

function thermalTotals({ figures, on, money, ...print }: Print): TotalLine[] {
  const taxDetails = on('pr_taxDetails');
  const lines: Total[] = [
    ['Sub Total', money(figures.subTotal), true],
    ...wholesaleTotals(figures, money),
    ['Discount', `-${money(figures.discount)}`, taxDetails && figures.discount > 0],
    ['Tax', money(figures.tax), taxDetails],
    ['Total', money(figures.grandTotal), true],
    ...paymentTotals({ figures, on, money, ...print }),
  ];
  const weight = on('pr_textStyling') ? '700' : '400';
  return shown(lines).map(([label, value]) => (label === 'Total' ? { label, value, bold: true, wt: '700' } : { label, value, wt: weight }));
}

function regularSummary({ figures, on, money, grp, ...print }: Print): TotalLine[] {
  const lines: Total[] = [
    ['Total Qty', grp(figures.qty), on('pr_totalQty')],
    ['Sub Total', money(figures.subTotal), true],
    ...wholesaleTotals(figures, money),
    ['Discount', money(figures.discount), figures.discount > 0],
    ['Tax', money(figures.tax), on('pr_taxDetails')],
    ['Total', money(figures.grandTotal), true],
    ...paymentTotals({ figures, on, money, grp, ...print }),
  ];
  return shown(lines).map(([label, value]) => (label === 'Total' ? { label, value, strong: true, wt: '700' } : { label, value, wt: '400' }));
}

const shown = (lines: readonly Total[]): Total[] => lines.filter(([, , isShown]) => isShown);

/** Notes for the reader: the sub total is at the charged prices already. */
const wholesaleTotals = ({ wholesaleSavings, wholesaleTotal }: DocFigures, money: Print['money']): Total[] => [
  ['Wholesale Price Applied', `-${money(wholesaleSavings)}`, wholesaleSavings > 0],
  ['Wholesale Total', money(wholesaleTotal), wholesaleTotal > 0],
];

const paymentTotals = ({ figures: { received, ...figures }, doc, on, money }: Print): Total[] => [
  ['Received', money(received ?? 0), received !== undefined && on('pr_received')],
  ['Balance', money(figures.grandTotal - (received ?? 0)), received !== undefined && on('pr_balance')],
  ['Current Balance', money(doc.currentBal ?? 0), on('pr_currentBal')],
  ['You Saved', money(figures.youSaved), on('pr_youSaved') && figures.youSaved > 0],
];

function footerLines({ settings: { vals }, doc, on }: Print): string[] {
  const bank = on('pr_bankDetails');
  const lines: [shown: unknown, text: string][] = [
    [on('pr_fDescr'), `Description: ${isolated(vals.description)}`],
    [on('pr_fTerms'), vals.terms],
    [doc.notes, `Notes: ${isolated(doc.notes ?? '')}`],
    [bank && vals.bankName, `Bank: ${isolated(vals.bankName)}`],
    [bank && vals.bankAccountNo, `A/C No: ${isolated(vals.bankAccountNo)}`],
    [bank && vals.bankIfsc, `IFSC: ${isolated(vals.bankIfsc)}`],
    [on('pr_fPayMode'), `Payment Mode: ${doc.payMode || 'Cash'}`],
    [on('pr_fReceived'), 'Received by: ____________'],
    [on('pr_fDelivered'), 'Delivered by: ____________'],
    [on('pr_fAck'), 'Acknowledgement: ____________'],
  ];
  return lines.filter(([isShown]) => isShown).map(([, text]) => text);
}

const titleOf = ({ settings: { print }, doc }: Print): string => doc.title || regularTheme(print.regTheme, print.color).title;

function regularOf(print: Print): RegularModel {
  const { settings, doc, figures, on } = print;
  const { vals, print: look } = settings;
  const { band, accent, border, grid = false, serif = false, double = false } = regularTheme(look.regTheme, look.color);
  const heading = accent ? look.color : '#242424';
  const columns = COLUMNS.filter((column) => column.shown?.(print) ?? true);
  const entries = (list: [shown: unknown, h: string, v: string][]): Entry[] => list.filter(([isShown]) => isShown).map(([, h, v]) => ({ h, v }));
  return {
    regTitle: titleOf(print),
    regUseBands: band,
    regTitleBg: band ? look.color : '#fff',
    regTitleColor: band ? '#fff' : heading,
    regColHeadBg: band ? look.color : accent ? `${look.color}22` : '#F1F1F1',
    regColHeadColor: band ? '#fff' : heading,
    ...{ regBorder: border, regGrid: grid, regSerif: serif, regDouble: double },
    regGridCols: columns.map(({ width }) => `${width}fr`).join(' '),
    regHeaderCells: columns.map(({ label, align }) => ({ label, align })),
    regBodyRows: figures.lines.map((line, place) => ({
      cells: columns.map(({ align, cell }) => ({ v: '', sub: '', descr: '', extraLines: [], align, ...cell(line, print, place) })),
    })),
    regItemsTotal: columns.map(({ align, total }) => ({ v: total?.(print) ?? '', align })),
    regSummary: regularSummary(print),
    regPayModeDescr: entries([
      [on('pr_fPayMode'), 'Payment Mode', doc.payMode || 'Cash'],
      [on('pr_fDescr'), 'Description', vals.description],
    ]),
    regFooterText: entries([
      [on('pr_fTerms'), 'Terms & Conditions', vals.terms],
      [doc.notes, 'Notes', doc.notes ?? ''],
      [on('pr_fReceived'), 'Received by', '________________'],
      [on('pr_fDelivered'), 'Delivered by', '________________'],
    ]),
    regPageMax: `${(own(REG_PAGES, look.regPageSize) ?? REG_PAGES.A4).w}px`,
  };
}

/** A column of the regular invoice's items. */
interface RegColumn {
  label: string;
  /** Its share of the page's width. */
  width: number;
  align: CellAlign;
  /** Absent means always. */
  shown?(print: Print): boolean;
  cell(line: LineFigures, print: Print, place: number): Partial<RegCell>;
  total?(print: Print): string;
}

const percent = (rate: number): string => (rate > 0 ? `${rate}%` : '');

const COLUMNS: readonly RegColumn[] = [
  { label: '#', width: 0.4, align: 'center', shown: ({ on }) => on('pr_sNo'), cell: (_line, _print, place) => ({ v: String(place + 1) }) },
  {
    ...{ label: 'Item name', width: 4, align: 'left' },
    cell: (line, print) => ({ v: line.item.name, descr: print.on('pr_descr') ? line.item.descr : '', extraLines: extraFieldsFor(print, line) }),
    total: () => 'Total',
  },
  { label: 'HSN', width: 0.85, align: 'left', cell: ({ item }) => ({ v: item.hsn }) },
  {
    ...{ label: 'Qty', width: 0.65, align: 'right' },
    cell: ({ item }, { grp }) => ({ v: grp(item.qty) }),
    total: ({ figures, grp }) => grp(figures.qty),
  },
  {
    ...{ label: 'Serial No', width: 0.95, align: 'left', shown: ({ serialOn }) => serialOn },
    cell: ({ item }) => ({ v: isGiven(item.serial) ? item.serial : '—' }),
  },
  { label: 'Unit', width: 0.65, align: 'left', shown: ({ on }) => on('pr_units'), cell: ({ item }) => ({ v: item.unit }) },
  { label: 'MRP', width: 0.85, align: 'right', shown: ({ on }) => on('pr_mrp'), cell: ({ item }, { money }) => ({ v: money(item.mrp) }) },
  { label: 'Price/unit', width: 1.1, align: 'right', cell: ({ item }, { money }) => ({ v: money(item.price) }) },
  {
    ...{ label: 'Discount', width: 1.1, align: 'right' },
    cell: ({ item, disc }, { money }) => ({ v: money(disc), sub: percent(item.discP) }),
    total: ({ figures, money }) => money(figures.discount),
  },
  {
    ...{ label: 'GST', width: 1, align: 'right', shown: ({ on }) => on('pr_taxDetails') },
    cell: ({ item, tax }, { money }) => ({ v: money(tax), sub: percent(item.taxP) }),
    total: ({ figures, money }) => money(figures.tax),
  },
  {
    ...{ label: 'Amount', width: 1.15, align: 'right' },
    cell: ({ amount }, { money }) => ({ v: money(amount) }),
    total: ({ figures, money }) => money(figures.amount),
  },
];
