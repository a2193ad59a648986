import { SHOP_OUTLETS } from '#forms/bill/outlets';
import { reprintOf } from '#forms/storedDocuments/reprint';
import { autoPrintStored } from '#services/printing';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import type { LedgerTxnRow } from '#shared/records/documents';
import { PosPage } from './PosPage';

const printStoredReceipt = (sale: LedgerTxnRow): void =>
  void autoPrintStored(receiptOfStored(sale), () => reprintOf(sale));

/** The checkout, which reports and prints its sales with the shop's own services. */
export const CheckoutPage = () => <PosPage {...SHOP_OUTLETS} printStoredReceipt={printStoredReceipt} />;
