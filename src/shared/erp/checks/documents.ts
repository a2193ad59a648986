/*
 * Describes what a document sent for storing may hold, and lists the rows that must exist for it.
 * A row schema goes into the fields shared by all documents, and these go into one draft for the
 * ledger and one for the rest. A source, the table and id of a stored document, marks an edit or a
 * removal. Once a draft is parsed, rowsNamedByDraft turns it and its source into look-ups, without
 * running any query itself; checkWrite.ts runs such lists one by one.
 */
import { z } from 'zod';
import type { SqlStatement } from '../../db/executor';
import {
  LEDGER_DOC_KEYS,
  NON_LEDGER_DOC_KEYS,
  type LedgerDraft,
  type LedgerLine,
  type LedgerSource,
  type NonLedgerDraft,
  type ReceiptToPrint,
} from '../../records/documents';
import { LARGEST_NUMBER, costOf } from '../../rules/amounts';
import { DOC_KINDS, isPayment } from '../../rules/documentKinds';
import { DEPOSIT_LEG_TYPE, MONEY_LEG_TYPE } from '../codes';
import { unitsOfItems } from './items';
import { OTHER_DOCUMENT, mustExist, bankMustExist, type NamedRows, type Sort } from './namedRows';
import {
  LONGEST_NOTE,
  aboveZero,
  amount,
  choice,
  date,
  flag,
  id,
  idOrNone,
  idOrZero,
  list,
  optionalId,
  optionalText,
  paymentMethod,
  percentOff,
  record,
  signed,
  storedText,
  text,
  unreadable,
  type Fields,
} from './values';

/**
 * Two rules look at the row as a whole. A quantity and a price of 10,000,000 are each allowed, but
 * their product of 1e14 is above the limit. And since a price a hair below zero can pass as a
 * rounding error, the sign of the cost is what counts: 12,000,000 pieces at -0.005 are refused.
 */
const line = record('row', {
  itemId: idOrZero('item'),
  qty: aboveZero('quantity'),
  unitId: idOrNone('unit'),
  price: amount('price'),
  soldQty: aboveZero('quantity').optional(),
  soldUnit: optionalText('unit'),
  batchNo: optionalText('batch number'),
  serialNo: optionalText('serial number'),
  expDate: optionalText('expiry date'),
  mfgDate: optionalText('manufacturing date'),
  taxId: optionalText('tax'),
  taxRate: amount('tax rate').optional(),
  taxAmt: amount('tax').optional(),
  discountPct: percentOff('discount').optional(),
  discountAmt: amount('discount').optional(),
  storedLine: idOrZero('row').max(LARGEST_NUMBER, unreadable('row')).optional(),
} satisfies Fields<LedgerLine>)
  .refine(
    ({ qty, price }) => qty * price <= LARGEST_NUMBER,
    'The amount is too large. Check the quantity and the price.',
  )
  .refine(({ qty, price }) => costOf(qty, price) >= 0, 'The price can’t be negative. Enter zero or more.');

/** Nothing else is stored, and nobody can sell, until all rows of a document are. */
const MOST_ROWS = 2000;

/** Checked in this order: rows before sums, so that the refusal of a wrong sum names the row that caused it. */
const everyDocument = {
  ref: text('document’s number'),
  date: date('date'),
  partyId: idOrNone('party'),
  keepsParty: flag('choice of the party'),
  items: list('list of items', line).max(MOST_ROWS, 'This document has too many rows. Enter the rest as another one.'),
  total: amount('total'),
  subtotal: amount('subtotal').optional(),
  discount: amount('discount').optional(),
  tax: amount('tax').optional(),
  taxRate: amount('tax rate').optional(),
  balance: amount('balance').optional(),
  note: optionalText('description', LONGEST_NOTE),
  bankAccountId: optionalId('bank account'),
  receipt: record('receipt', { received: z.number(unreadable('receipt')) } satisfies Fields<ReceiptToPrint>).optional(),
};

/** A payment needs no number of its own: it is shown under one made from its id. */
const hasNumber = ({ docKey, ref }: Pick<LedgerDraft | NonLedgerDraft, 'docKey' | 'ref'>): boolean =>
  isPayment(docKey) || ref.trim() !== '';
/**
 * Both drafts share this sentence. A number made only of spaces counts as none.
 */
const NO_NUMBER = 'Enter the document’s number.';

/**
 * The signed balance must stand after the spread, because it replaces the shared one, which can’t
 * be negative. The title has to be sent as a text, but what is stored is the one that belongs to
 * docKey.
 */
export const ledgerDraft = record('document', {
  docKey: choice('kind of document', LEDGER_DOC_KEYS),
  type: text('document’s title'),
  ...everyDocument,
  balance: signed('balance').optional(),
  partyPhone: optionalText('phone number'),
  paymentMethod,
  allowNegativeStock: flag('setting for negative stock'),
  onlyInStock: flag('check of the stock'),
  keepsStock: flag('choice for the stock'),
  keepsBalance: flag('choice for the balance'),
  taxAuthorityPending: flag('setting for the tax authority'),
  isFromTill: flag('place of the sale'),
} satisfies Fields<LedgerDraft>)
  .refine(hasNumber, NO_NUMBER)
  // The cash book names its entry by it, and a page could call a return what it likes.
  .transform((draft) => ({ ...draft, type: DOC_KINDS[draft.docKey].txnTitle }));

/**
 * The balance keeps the shared rule here and can’t be negative, and the payment method may be left
 * out.
 */
export const nonLedgerDraft = record('document', {
  docKey: choice('kind of document', NON_LEDGER_DOC_KEYS),
  ...everyDocument,
  paymentMethod: paymentMethod.optional(),
} satisfies Fields<NonLedgerDraft>).refine(hasNumber, NO_NUMBER);

type Table = LedgerSource['table'];

/**
 * A table outside the list is refused as another kind of document before any query runs. Whether
 * the id belongs to a fitting row is settled later, by the sort.
 */
const sourceIn = (tables: readonly Table[]) =>
  record('document', {
    table: z.enum(tables, OTHER_DOCUMENT),
    pk: id('document'),
    said: storedText('document').optional(),
  } satisfies Fields<LedgerSource>);

export const ledgerSource = sourceIn(['sales', 'purchases', 'deposits']);
/**
 * Sales are in this list and in the one above, since their table holds proformas too. The table’s
 * name alone can’t tell the two apart.
 */
export const nonLedgerSource = sourceIn(['sales', 'quotes']);
export const storedDocument = sourceIn(['sales', 'purchases', 'deposits', 'quotes']);

/**
 * As a full Record, this makes the compiler ask for a sort as soon as a source may name a new
 * table.
 */
type SortsByTable = Record<Table, Sort>;

/** The sort of document that each table holds. The sales share theirs with the proformas. */
export const LEDGER_SORTS: SortsByTable = {
  sales: 'sale',
  purchases: 'purchase',
  deposits: 'payment',
  quotes: 'quote',
};
/**
 * With this map the id of a real sale is refused where a proforma is meant, and with the one above
 * the reverse.
 */
export const NON_LEDGER_SORTS: SortsByTable = { ...LEDGER_SORTS, sales: 'proforma' };

/** The rows that a draft names, but for its items. An edit may keep a deleted party, unit or account. */
export function rowsNamedByDraft(
  draft: LedgerDraft | NonLedgerDraft,
  source: LedgerSource | undefined,
  sorts: SortsByTable,
): NamedRows[] {
  const itemIds = draft.items.map((line) => line.itemId);
  const unitIds = draft.items.map((line) => line.unitId);
  // Gives the query for what the stored document already names, as an excuse for rows deleted
  // since. The list is empty for a new document, and where the table has no such query: quotes
  // have none for accounts, deposits none for units.
  const stored = (what: 'party' | 'units' | 'account'): SqlStatement[] => {
    const sql = source && NAMED_BY[source.table][what];
    return source && sql ? [{ sql, params: [source.pk] }] : [];
  };
  // The order decides which refusal is seen, as the look-ups run one after another. The source
  // comes first, so a wrong one is reported before its party, units or account are compared with
  // anything.
  return [
    ...(source ? [mustExist(sorts[source.table], [source.pk])] : []),
    mustExist('party', [draft.partyId], ...stored('party')),
    // An item whose unit is gone must still sell.
    mustExist('unit', unitIds, unitsOfItems(itemIds), ...stored('units')),
    bankMustExist(draft.paymentMethod, draft.bankAccountId, ...stored('account')),
  ];
}

/**
 * The column’s name is built into the text, which the parameter’s type limits to two known names;
 * the document’s id is bound to the question mark.
 */
const accountsOf = (document: 'sale_id' | 'purchase_id'): string =>
  `SELECT a_id AS id FROM bank_go WHERE type = ${MONEY_LEG_TYPE} AND item_id IN (SELECT id FROM payments WHERE ${document} = ?)`;

/**
 * Each query takes the document’s id as its one parameter and answers in a column called id. For
 * quotes, a customer of 0 or null gives way to the supplier: 0 and 7 give 7. Deposits find their
 * account directly, not by way of payments.
 */
const NAMED_BY: Record<Table, { party: string; units?: string; account?: string }> = {
  sales: {
    party: 'SELECT customer_id AS id FROM sales WHERE id = ?',
    units: 'SELECT product_unit_id AS id FROM sale_items WHERE sale_id = ?',
    account: accountsOf('sale_id'),
  },
  purchases: {
    party: 'SELECT supplier_id AS id FROM purchases WHERE id = ?',
    units: 'SELECT product_unit_id AS id FROM purchase_items WHERE purchase_id = ?',
    account: accountsOf('purchase_id'),
  },
  quotes: {
    party: 'SELECT coalesce(nullif(customer_id, 0), supplier_id) AS id FROM quotes WHERE id = ?',
    units: 'SELECT product_unit_id AS id FROM quote_items WHERE quote_id = ?',
  },
  deposits: {
    party: 'SELECT company_id AS id FROM deposits WHERE id = ?',
    account: `SELECT a_id AS id FROM bank_go WHERE type = ${DEPOSIT_LEG_TYPE} AND item_id = ?`,
  },
};
