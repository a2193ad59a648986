import { TILL_OUTLETS } from '#forms/bill/outlets';
import { printSaleAgain } from '#forms/storedDocuments/printMissing';
import { PosPage } from './PosPage';

/** The checkout, which reports and prints its sales with the shop's own services. */
export const CheckoutPage = () => (
  <PosPage {...TILL_OUTLETS} printStoredReceipt={(...sale) => void printSaleAgain(...sale)} />
);
