/** Switches and texts that no code reads. Older files, backups and other devices hold them, so new settings do too. */

export const UNUSED_HOST_CHECKS = {
  it_lowstock: true,
  it_itemTax: false,
  it_itemDiscount: false,
  it_wholesale: false,

  ai_serial: false,
  ai_batch: false,
  ai_exp: false,
  ai_mfg: false,
};

/**
 * The first two start switched on and the rest off. A key that code begins to read brings along
 * whatever older files hold under it, which may differ from the default here.
 */
export const UNUSED_SCREEN_CHECKS = {
  txn_invoiceNo: true,
  txn_roundOff: true,
  txn_addTime: false,
  txn_cashSaleDefault: false,
  txn_billingName: false,
  txn_customerPO: false,
  txn_taxInclusiveExclusive: false,
  txn_displayPurchasePrice: false,
  txn_last5Sale: false,
  txn_last5Purchase: false,
  txn_freeItemQty: false,
  txn_count: false,
  txn_wiseTax: false,
  txn_wiseDiscount: false,
  txn_quickEntry: false,
  txn_noInvoicePreview: false,
  txn_passcode: false,
  txn_discountDuringPayments: false,
  txn_linkPayments: false,
  txn_dueDatesPaymentTerms: false,
  txn_showProfitOnSale: false,
  txn_termsConditions: false,
};

/**
 * Each value is text, even the number in `roundTo`, which needs converting before any arithmetic.
 * The prefixes hold the word "None", which is true in a condition, unlike an empty text.
 */
export const UNUSED_SCREEN_VALS = {
  roundNearest: 'Nearest',
  roundTo: '1',
  billingType: 'full',
  prefixSale: 'None',
  prefixCreditNote: 'None',
  prefixSaleOrder: 'None',
  prefixPurchaseOrder: 'None',
  prefixEstimate: 'None',
  prefixProformaInvoice: 'None',
  prefixDeliveryChallan: 'None',
  prefixPaymentIn: 'None',
};
