/**
 * Every switch of the settings with its default. The settings' types take their keys from here. To add one, choose its
 * group:
 *
 * - `TXN_ENTRY` for how a bill is entered. The drawer "Invoice Settings" (`TxnSettingsPane.tsx`) shows these switches at
 *   the checkout and in the document editor. The compiler asks for the new switch's row there.
 * - `TOGGLES` for a rule of the whole shop that is off by default. The compiler asks for its row in `SETTINGS_TOGGLES`,
 *   which puts it on the settings page and into the settings search.
 * - `SCREEN_CHECKS` for all others, with the prefix that says what it is about (see `HOST_CHECKS`). It needs a row in the
 *   `switches.ts` of that subject's settings page, which also has the words by which it is found.
 *
 * Read a switch as `getSettings().toggles.txn_backdate`, or in a component with `useSettings()`. It is always a boolean:
 * the store fills in the default of every switch that the stored settings lack. In the host's `HostSettings` it may be
 * missing.
 *
 * When no code uses a switch any more, move it to `unused.ts`: stored settings still hold it.
 */

/** How a bill is entered at the checkout and in the document editor. */
export const TXN_ENTRY = {
  smartBarcodeSearch: true,
  focusBarcodeAfterAdd: true,
  soundOnScan: true,
  showItemImages: true,
  confirmBeforeDeleteRow: false,
  autoPrintOnSave: true,
  showLowStockDialog: true,
  itemWiseTax: false,
  itemWiseDiscount: false,
};

/** What a figure means that is entered alone. The till asks that when it first matters, so until then they are missing. */
export const FIGURE_ANSWERS = {
  /** Whether it counts the next item. If not, it counts the one before it. */
  quantityFirst: true,
  /** Whether it is the item that has it for its code. */
  shortCodes: true,
  /** Whether it is the money, where the key for that follows. */
  moneyFirst: true,
};

/** Rules for the whole shop. Stored settings hold only those that were ever turned on or off. */
export const TOGGLES = {
  gen_sound: false,
  gen_confirm: false,
  gen_analyticsOptOut: false,
  txn_negative_stock: false,
  txn_auto_round: false,
  txn_backdate: false,
  txn_due_date: false,
  currency_enable: false,
};

/** The checks that a new settings file holds from the start. The prefix says what a check is about. */
export const HOST_CHECKS = {
  // `it_`: which fields and features items have, and where their prices come from.
  it_enableItem: true,
  it_barcode: false,
  it_stock: true,
  it_itemsUnit: true,
  it_defaultUnit: false,
  it_itemCategory: true,
  it_barcodeField: true,
  it_itemImage: true,
  it_boxManagement: true,
  it_partyRate: false,
  it_description: false,
  it_updateSale: false,

  // `ai_`: additional fields of an item, such as its MRP, its serial numbers and its dates.
  ai_mrp: false,
  ai_model: false,
  ai_size: false,

  // `pt_`: features of customers and suppliers, such as groups and payment reminders.
  pt_grouping: false,
  pt_shipping: false,
  pt_status: false,
  pt_reminder: true,

  // `pf_`: the four additional fields of a party, and whether each is printed.
  pf_1: false,
  pf_2: false,
  pf_3: false,
  pf_4: false,
  pf_1_print: false,
  pf_2_print: false,
  pf_3_print: false,
  pf_4_print: false,

  // `tm_`: messages about transactions: for which documents they are sent, to whom, and what they say.
  tm_toParty: true,
  tm_update: false,
  tm_self: false,
  tm_balance: false,
  tm_weblink: true,
  tm_sales: true,
  tm_purchase: true,
  tm_salesReturn: true,
  tm_purchaseReturn: true,
  tm_paymentIn: true,
  tm_paymentOut: true,
  tm_saleOrder: true,
  tm_purchaseOrder: false,
  tm_estimate: false,
  tm_proforma: false,
  tm_challan: false,
  tm_cancelled: true,

  // `pr_`: what is shown on printed documents, and what the printer does after printing.
  pr_thermalDefault: true,
  pr_regDefault: false,
  pr_repeatHeader: true,
  pr_textStyling: true,
  pr_autoCut: false,
  pr_cashDrawer: false,
  pr_companyName: true,
  pr_companyLogo: true,
  pr_address: true,
  pr_email: true,
  pr_phone: true,
  pr_sNo: true,
  pr_units: true,
  pr_mrp: true,
  pr_descr: true,
  pr_dBatch: true,
  pr_dExp: true,
  pr_dMfg: true,
  pr_dSize: true,
  pr_dModel: true,
  pr_dSerial: false,
  pr_dateTime: true,
  pr_totalQty: true,
  pr_amtDecimal: true,
  pr_received: true,
  pr_balance: true,
  pr_currentBal: false,
  pr_taxDetails: true,
  pr_youSaved: true,
  pr_grouping: true,
  pr_fDescr: true,
  pr_fTerms: true,
  pr_fReceived: false,
  pr_fDelivered: false,
  pr_fSignature: false,
  pr_fPayMode: false,
  pr_fAck: false,
};

/** The checks that reach the settings file when a screen first writes them. */
export const SCREEN_CHECKS = {
  it_manufacturingTab: false,
  it_customField1: false,
  it_customField2: false,
  it_customField3: false,

  ai_mrpCalcSalePrice: false,
  ai_mrpBatchTracking: false,
  ai_wholesalePricing: false,
  ai_serialTracking: false,
  ai_expiryTracking: false,
  ai_mfgTracking: false,

  pr_companyTin: false,
  pr_partyGstin: false,
  pr_bankDetails: false,
};
