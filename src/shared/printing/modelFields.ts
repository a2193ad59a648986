/** A document ready to print: its amounts are formatted and its options decided, so templates only place them. */
export interface PrintModel extends HeaderModel, TotalsModel, ThermalModel, RegularModel {}

export type CellAlign = 'left' | 'center' | 'right';

/** A heading with its text. */
export interface Entry {
  h: string;
  v: string;
}

export interface TotalLine {
  label: string;
  value: string;
  /** The total of a thermal receipt. */
  bold?: boolean;
  /** The total of a regular invoice. */
  strong?: boolean;
  /** Font weight. */
  wt: '400' | '700';
}

export interface ThermalItem {
  idx: string;
  showIdx: boolean;
  name: string;
  /** Quantity, unit, serial number, MRP and price in one line. */
  meta: string;
  /** It is an entry of a statement, whose `meta` has its date and the balance after it. */
  isEntry: boolean;
  amount: string;
  qty: string;
  rate: string;
  /** Empty where the shop prints no units. */
  unit: string;
  serial: string;
  taxStr: string;
  discStr: string;
  showDescr: boolean;
  descr: string;
  hasExtra: boolean;
  extraLines: string[];
}

export interface RegCell {
  v: string;
  /** A second, smaller text. */
  sub: string;
  align: CellAlign;
  descr: string;
  extraLines: string[];
}

export interface HeaderModel {
  sample: Record<
    | 'invNo'
    | 'date'
    | 'time'
    | 'due'
    | 'phone'
    | 'email'
    | 'address'
    | 'billAddr'
    | 'partyPhone'
    | 'shipTo'
    | 'shipAddr',
    string
  >;
  companyName: string;
  logoInitial: string;
  logoUrl: string | null;
  signatureUrl: string | null;
  signatureText: string;
  companyTinStr: string;
  partyName: string;
  partyGstinStr: string;
  showLogo: boolean;
  showCompanyName: boolean;
  showAddress: boolean;
  showEmail: boolean;
  showPhone: boolean;
  showTime: boolean;
  dateTimeStr: string;
  copyLabel: string | null;
  previewColor: string;
  previewSoft: string;
  /** 1 prints at natural size. */
  printerScale: number;
}

export interface TotalsModel {
  amtWords: string;
  grandTotalFmt: string;
  /** One for each tax rate above 0, lowest first. */
  regTaxBreakup: { rate: number; taxableFmt: string; taxFmt: string }[];
  showBankDetails: boolean;
  bankLines: Entry[];
  showAck: boolean;
  showFSignature: boolean;
  taxAuthorityType: string;
  taxInvoiceNo: string;
  taxQrDataUrl: string | null;
  showTaxQr: boolean;
}

export interface ThermalModel {
  thWidth: string;
  /** The line that separates the sections, as the value of a CSS border. */
  thDiv: string;
  thBand: boolean;
  thHdrColor: string;
  thGrid: boolean;
  thCenterAlign: 'center' | 'left';
  thTitle: string;
  thItems: ThermalItem[];
  thSerialOn: boolean;
  thTotals: TotalLine[];
  thFooter: string[];
  thHasFooter: boolean;
  thExtraArr: { k: number }[];
  thTotalQtyOn: boolean;
  thTotalQtyStr: string;
  /** The last line. */
  thThanks: string;
}

export interface RegularModel {
  regTitle: string;
  regUseBands: boolean;
  regTitleBg: string;
  regTitleColor: string;
  regColHeadBg: string;
  regColHeadColor: string;
  regBorder: string;
  regGrid: boolean;
  regSerif: boolean;
  regDouble: boolean;
  regGridCols: string;
  regHeaderCells: { label: string; align: CellAlign; least?: string }[];
  regBodyRows: { cells: RegCell[] }[];
  regItemsTotal: { v: string; align: CellAlign }[];
  regSummary: TotalLine[];
  regPayModeDescr: Entry[];
  regFooterText: Entry[];
  regPageMax: string;
}
