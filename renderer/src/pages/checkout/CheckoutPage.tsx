import { printAtTill } from '#forms/bill/printReceipt';
import { printSaleAgain } from '#forms/storedDocuments/printMissing';
import { PosPage } from './PosPage';

/** The checkout with the shop's own printer. */
export const CheckoutPage = () => (
  <PosPage printReceipt={printAtTill} printStoredReceipt={(...sale) => void printSaleAgain(...sale)} />
);
