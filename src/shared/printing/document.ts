/** One document to print. `toPrintDoc.ts` makes it from a bill or a stored document. */
export interface PrintDoc {
  /** Without one the regular theme's title is printed. */
  title: string | null;
  invNo: string;
  date: string;
  time: string;
  due: string;
  /** Without one the name in the print settings is printed, which only previews want. */
  partyName: string | null;
  billAddr?: string;
  partyPhone?: string;
  shipTo?: string;
  shipAddr?: string;
  items: readonly PrintDocItem[];
  /** The share of the total that was received, normally 0 to 1. Without it the document says nothing about payment. */
  receivedRatio?: number;
  /** What the money on it is called; "Received" when absent. */
  paidLabel?: string;
  /** It is the paper of a payment alone, and settles no bill by itself. */
  isPayment?: boolean;
  /** Goods went back. What wasn't paid for them in money was taken off the party's account. */
  isReturn?: boolean;
  /** The shop bought, and its party sold. */
  isPurchase?: boolean;
  /** What is owed altogether by whoever buys, or pays; below 0 it is an advance. Missing where it is about no account. */
  currentBal?: number;
  /** Rounds the total to whole rupees. */
  roundOff?: boolean;
  /** The total as it was charged or stored. It is printed as it stands, whatever the lines add up to. */
  total?: number;
  /** The number that the tax authority gave the sale. */
  authorityInvoiceNumber?: string;
  notes?: string;
  partyGstin?: string;
  payMode?: string;
}

/** A detail that is empty or "—" isn't printed. */
export interface PrintDocItem {
  name: string;
  /** Tariff code. */
  hsn: string;
  qty: number;
  unit: string;
  /** The maximum retail price, if the item has one. */
  mrp?: number;
  /** The price charged for one unit, before the line's discount and without tax. */
  price: number;
  /** Percent of the gross amount. */
  discP: number;
  /** Percent of the discounted amount. */
  taxP: number;
  batch: string;
  exp: string;
  mfg: string;
  size: string;
  model: string;
  serial: string;
  descr: string;
  wholesale?: boolean;
  /** On a statement: the day of the entry, and the balance after it. */
  entry?: { date: string; balance: number };
  /** The listed price of a line that was charged at the wholesale price. */
  normalPrice?: number | null;
}

/** Two goods with everything that a line can show. */
const SAMPLE_ITEMS: readonly PrintDocItem[] = [
  {
    name: 'Dark Chocolate Cake',
    hsn: '1905',
    qty: 2,
    unit: 'Box',
    mrp: 110,
    price: 100,
    discP: 5,
    taxP: 5,
    batch: 'B-2231',
    exp: '08/26',
    mfg: '02/26',
    size: '500g',
    model: 'BC-500',
    serial: 'SN-0091',
    descr: 'Rich dark cocoa sponge',
  },
  {
    name: 'Milk Chocolate Pack',
    hsn: '1806',
    qty: 3,
    unit: 'Pac',
    mrp: 160,
    price: 150,
    discP: 0,
    taxP: 18,
    batch: 'C-8890',
    exp: '11/26',
    mfg: '05/26',
    size: '150g',
    model: 'DM-150',
    serial: 'SN-0102',
    descr: 'Milk chocolate pack',
  },
];

/** The invoice in the previews of the print settings. */
export const sampleDoc = (): PrintDoc => ({
  title: null,
  invNo: 'INV-101',
  date: '04/07/2026',
  time: '12:30 PM',
  due: '19/07/2026',
  partyName: null,
  billAddr: '12 Canal Road, Lahore',
  partyPhone: '+923001112233',
  shipTo: 'Sample Store',
  shipAddr: '4 Mall Road, Lahore',
  items: SAMPLE_ITEMS,
  receivedRatio: 0.6,
  currentBal: 800,
  authorityInvoiceNumber: 'SAMPLE-0000000001',
});
