/*
 * Opens a test shop, fills it through real writes, and describes for each kind of write a set of
 * fields that its checks should accept. The records come first, because the described writes refer
 * to them by the ids collected on the way. Those writes are only returned, not run. Several of
 * them name the same row, one to change it and another to delete it, so whoever runs more than one
 * in the same shop has to mind their order. `Required` makes the compiler ask for optional fields
 * too, but only at the level where it stands.
 */
import type { LedgerLine } from '../../records/documents';
import type { ItemInput } from '../../records/items';
import { BANK, BOX, CUSTOMER, DOZEN, PIECE, RENT, SOAP, TEA, draftOf, openTestShop } from '../write/testShop';
import type { ErpWriteKind, ErpWriteOp, WriteFields } from '../writeOp';

/**
 * Day first: the tenth of March.
 */
const date = '10/03/2025';
/**
 * The account has to go with the method, since the checks refuse money that goes through a bank
 * without saying which. `as const` keeps 'bank' as that one word instead of any string.
 */
const byBank = { paymentMethod: 'bank', bankAccountId: BANK } as const;

/** A shop with one of everything, and for each kind of write a sound one that fills every field. */
export async function openBusyShop() {
  const shop = openTestShop();
  // Runs a write and takes the highest rowid of `table` for the new row. That holds only while
  // nothing else is added in between, so each call is awaited before the next. A write may store
  // rows in several tables, and `table` says which one's id is wanted.
  const add = async (op: ErpWriteOp, table: string) => {
    await shop.write(op);
    return shop.number(`SELECT max(rowid) FROM ${table}`);
  };
  // The figures agree with each other and with `document`: 2 × 100 is 200, less 10% (20) leaves
  // 180, and 10% tax on that is 18, which makes 198. Change one and the others have to follow.
  const line: Required<LedgerLine> = {
    itemId: SOAP,
    qty: 2,
    unitId: BOX,
    price: 100,
    soldQty: 1,
    soldUnit: 'Box',
    batchNo: 'B',
    serialNo: 'S',
    expDate: '03/27',
    mfgDate: '03/25',
    taxId: 'gst',
    taxRate: 10,
    taxAmt: 18,
    discountPct: 10,
    discountAmt: 20,
    storedLine: 0,
  };
  // Takes the four charges off the line and keeps the rest, for the draft of a document that is
  // stored without them.
  const { taxRate: _rate, taxAmt: _tax, discountPct: _off, discountAmt: _less, ...offered } = line;
  // Has no `docKey`, so that drafts of both families can spread it and add their own. The total is
  // 200 − 20 + 18 = 198.
  const document = {
    ref: 'NEW-1',
    date,
    partyId: CUSTOMER,
    items: [line],
    note: 'Soon',
    ...byBank,
    subtotal: 200,
    discount: 20,
    tax: 18,
    taxRate: 10,
    total: 198,
    balance: 98,
  };
  // The later key wins in a spread, so the proforma and the purchase order below reuse this draft
  // and replace only what differs.
  const order = { ...document, ref: 'SO-1', docKey: 'sale-order' } as const;
  // With a total other than 0 and a bank as its method, this form needs the account that `byBank`
  // brings.
  const expenseForm = { categoryId: RENT, date, ref: 'EXP-1', item: 'March', total: 50, ...byBank };
  // Without `as const`, 'in' would widen to a string and no longer fit the type of the direction.
  const chequeFields = { date, ref: '77', amount: 5, direction: 'in', partyId: CUSTOMER } as const;
  const cashFields = { amount: 9, direction: 'in', desc: 'Float' } as const;
  const loanFields = { name: 'Uncle', amount: 900, ref: 'LN-1' };
  // Used twice: it posts the entry whose id `removeMoneyTxn` names, and it is the sound write of
  // its own kind.
  const bankFields = { accountId: BANK, amount: 7, direction: 'out', ref: 'F-1' } as const;
  // The order of these properties matters, as they are evaluated from top to bottom and some only
  // read the highest id so far. `paymentOfSale` has to come before the cheque, which adds to
  // `payments` too, and `cashAccount` before the loan, which adds to `accounts`. Read before the
  // loan is made, `loanEntry` would give the bank entry instead. No write here makes a unit
  // conversion, so that id belongs to one the shop came with.
  const ids = {
    sale: await add(
      { kind: 'postLedgerTxn', draft: draftOf('sale-invoices', { ref: 'INV-1', taxAuthorityPending: true }) },
      'sales',
    ),
    paymentOfSale: shop.number('SELECT max(id) FROM payments'),
    cashAccount: shop.number('SELECT max(a_id) FROM accounts'),
    proforma: await add({ kind: 'postNonLedgerDoc', draft: { ...order, docKey: 'proforma' } }, 'sales'),
    purchase: await add({ kind: 'postLedgerTxn', draft: draftOf('purchase-bills') }, 'purchases'),
    deposit: await add({ kind: 'postLedgerTxn', draft: draftOf('payment-in') }, 'deposits'),
    quote: await add({ kind: 'postNonLedgerDoc', draft: order }, 'quotes'),
    purchaseOrder: await add(
      { kind: 'postNonLedgerDoc', draft: { ...order, ref: 'PO-1', docKey: 'purchase-order' } },
      'quotes',
    ),
    category: await add({ kind: 'createCategory', name: 'Gifts' }, 'categories'),
    brand: await add({ kind: 'createBrand', name: 'Acme' }, 'brands'),
    conversion: shop.number('SELECT max(id) FROM unit_conversions'),
    expense: await add({ kind: 'createExpense', form: expenseForm }, 'expenses'),
    cheque: await add({ kind: 'createCheque', ...chequeFields }, 'payments'),
    bankEntry: await add({ kind: 'postBankTxn', ...bankFields }, 'bank_go'),
    loan: await add({ kind: 'createLoanAccount', ...loanFields }, 'accounts'),
    loanEntry: shop.number('SELECT max(id) FROM bank_go'),
  };

  // `Required` asks for every field of the form. The category, brand, units and material are rows
  // that exist in this shop, as the look-up demands. The batch holds 5, the same as the stock, and
  // the rate is not 0, which the check would turn into null.
  const item: Required<ItemInput> = {
    name: 'Gift box',
    kind: 'product',
    categoryId: ids.category,
    brandId: ids.brand,
    stock: 5,
    image: 'box.png',
    unitId: PIECE,
    saleUnitId: PIECE,
    purchaseUnitId: BOX,
    secondaryUnitId: BOX,
    conversionRate: 0.5,
    salePrice: 90,
    purchasePrice: 70,
    packQty: 10,
    boxPrice: 800,
    packCost: 600,
    mrp: 100,
    mrpDiscPercent: 5,
    isWholesaleEnabled: true,
    wholesalePrice: 80,
    minWholesaleQty: 5,
    expiryDate: '03/27',
    mfgDate: '03/25',
    barcode: '1',
    itemCode: 'GB',
    altBarcodes: ['2'],
    boxBarcode: '3',
    barcodeSymbology: 'ean13',
    pctCode: '9',
    modelNumber: 'M',
    size: 'L',
    description: 'Nice',
    custom: { field1: 'a', field2: 'b', field3: 'c' },
    bom: [{ lineType: 'material', rawMaterialId: TEA, label: '', qty: 2, pricePerUnit: 10, cost: 20 }],
    batches: [{ batchNo: 'B', qty: 5 }],
    serials: [{ serialNo: 'S' }],
  };
  // Each value differs from the one in `item`, so an edit that sends both changes all of them: the
  // stock goes from 4 to 5, the sale price from 80 to 90. The spreads only group the fields.
  const opened = {
    ...{ stock: 4, batches: [{ batchNo: 'B', qty: 4 }], serials: [], itemCode: 'GA', altBarcodes: ['4'] },
    ...{ salePrice: 80, purchasePrice: 60, packQty: 8, boxPrice: 640, packCost: 480, mrp: 90, mrpDiscPercent: 4 },
    ...{ wholesalePrice: 70, minWholesaleQty: 6 },
  };
  // Serves as the form of a new party and as the changes of an existing one.
  const party = { name: 'Dawood', phone: '1', email: 'd@x.pk', gstin: '2', openingBalance: 5, address: 'Lahore' };
  // A new account takes these fields directly, while an edit wraps them in `changes`.
  const account = { name: 'Meezan', accountNo: '12', opening: 100 };

  // The mapped type asks for one entry for each kind of write, so a new kind doesn't compile until
  // it has one here. `countedAt` is taken from the clock because the check refuses a count that is
  // 24 hours old, and a fixed number would soon fail. The loan payment names its method and
  // account, since its rule asks for both.
  const sound: { [Kind in ErpWriteKind]: Required<WriteFields[Kind]> } = {
    postLedgerTxn: {
      draft: {
        docKey: 'sale-invoices',
        type: 'Sale Invoice',
        ...document,
        allowNegativeStock: true,
        taxAuthorityPending: false,
        onlyInStock: false,
      },
      source: { table: 'sales', pk: ids.sale },
      converts: { table: 'sales', pk: ids.proforma },
      isImported: false,
    },
    removeLedgerTxn: { source: { table: 'sales', pk: ids.sale } },
    postNonLedgerDoc: {
      // Estimates and orders are stored without the charges of their rows.
      draft: { docKey: 'proforma', ...document, items: [offered] },
      source: { table: 'sales', pk: ids.proforma },
      converts: { table: 'quotes', pk: ids.quote },
      isImported: false,
    },
    removeNonLedgerDoc: { source: { table: 'sales', pk: ids.proforma } },
    setSaleTaxAuthorityStatus: { saleRef: 'INV-1', status: 'synced', invoiceNo: 'F-1', error: '' },
    closeFiscalYear: { periodStart: '01/01/2024', periodEnd: '31/12/2024' },
    createParty: { form: party },
    updateParty: { id: CUSTOMER, changes: party },
    deleteParty: { id: CUSTOMER },
    createItem: { form: item },
    updateItem: { id: SOAP, changes: item, opened, countedAt: Date.now() },
    deleteItem: { id: SOAP },
    adjustStock: { itemId: SOAP, delta: 3, reason: 'Found' },
    setItemFigures: {
      items: [{ id: SOAP, salePrice: 12, purchasePrice: 9, stock: 97, countedAt: Date.now(), reason: 'Counted' }],
    },
    setItemCategory: { itemId: SOAP, categoryId: ids.category },
    setItemPrice: { itemId: SOAP, price: 12, boxPrice: 140 },
    setItemBrand: { itemId: SOAP, brandId: ids.brand },
    createCategory: { name: 'Toys' },
    updateCategory: { id: ids.category, name: 'Toys' },
    deleteCategory: { id: ids.category },
    createUnit: { full: 'Crate', short: 'crt' },
    updateUnit: { id: BOX, changes: { full: 'Crate', short: 'crt' } },
    createUnitConversion: { bigUnitId: DOZEN, smallUnitId: PIECE, factor: 12 },
    deleteUnitConversion: { id: ids.conversion },
    createBrand: { name: 'Lux' },
    updateBrand: { id: ids.brand, name: 'Lux' },
    deleteBrand: { id: ids.brand },
    createExpense: { form: expenseForm },
    updateExpense: { id: ids.expense, changes: { categoryId: RENT, date, item: 'April', total: 60 } },
    deleteExpense: { id: ids.expense },
    createExpenseCategory: { name: 'Tea' },
    updateExpenseCategory: { id: RENT, name: 'Tea' },
    clearExpenseCategory: { id: RENT },
    deleteExpenseCategory: { id: RENT, cascade: true },
    createDeposit: {
      form: {
        date,
        companyId: CUSTOMER,
        amount: 5,
        ...byBank,
        chequeNo: '1',
        note: 'Advance',
        type: 0,
        location: 'Shop',
        ccNo: '4111',
        ccHolder: 'Asif',
        ccMonth: '03',
        ccYear: '27',
        ccType: 'Debit',
      },
    },
    deleteDeposit: { id: ids.deposit },
    createBankAccount: account,
    updateBankAccount: { id: BANK, changes: account },
    deleteBankAccount: { id: BANK },
    postBankTxn: bankFields,
    postCashTxn: cashFields,
    removeMoneyTxn: { id: ids.bankEntry },
    moneyTransfer: { bankAccountId: BANK, direction: 'bankToCash', amount: 5 },
    createLoanAccount: loanFields,
    postLoanTxn: {
      loanId: ids.loan,
      loanKind: 'payment',
      txnType: 'Payment',
      amount: 5,
      ref: 'PMT-1',
      date,
      settlementMethod: 'bank',
      settlementAccountId: BANK,
    },
    removeLoanTxn: { id: ids.loanEntry },
    createCheque: chequeFields,
    settleCheque: { id: ids.cheque, result: 'cleared', destination: 'bank', bankAccountId: BANK },
    removeCheque: { id: ids.cheque },
  };
  // The three belong together: the ids and the fields name rows of this very shop and may mean
  // other rows, or none, in another.
  return { shop, ids, sound };
}
