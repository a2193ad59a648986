import { answerReportsBy, openTestBooks } from '#data/books/testBooks';
import type { ToastMessage } from '#kit/toasts/notify';
import type { TestShop } from '#shared/erp/write/testShop';
import { createCheckout, type CheckoutServices } from './checkout';

/**
 * A checkout on a shop of its own, with the real books behind it. `prepare` fills the shop before the page reads it.
 * A page that has loaded the history keeps it, so tests `withoutHistory` need a file of their own.
 */
export async function openTill(
  prepare: (shop: TestShop) => void = () => {},
  {
    withoutHistory,
    submitTaxInvoice,
    ...services
  }: Partial<CheckoutServices> & {
    withoutHistory?: true;
    submitTaxInvoice?: Parameters<typeof answerReportsBy>[0];
  } = {},
) {
  const books = await openTestBooks(prepare, withoutHistory);
  answerReportsBy(submitTaxInvoice);
  const toasts: ToastMessage[] = [];
  const printed: Parameters<CheckoutServices['printReceipt']>[0][] = [];
  const printedAgain: Parameters<CheckoutServices['printStoredReceipt']>[] = [];
  const checkout = createCheckout({
    notify: (message) => void toasts.push(message),
    can: () => true,
    focusSearch() {},
    printReceipt: (sale) => void printed.push(sale),
    printStoredReceipt: (...sale) => void printedAgain.push(sale),
    ...services,
  });
  return {
    ...books,
    checkout,
    toasts,
    printed,
    printedAgain,
    /** The rows with something in them, as they are read at a glance. */
    rows: () =>
      checkout
        .getState()
        .draft.rows.filter((row) => row.item)
        .map(({ qty, unit, item, price }) => `${qty} ${unit} ${item} ${price}`),
    keyOf: (itemId: number) => checkout.getState().draft.rows.find((row) => row.itemId === itemId)?.key ?? '',
    /** What keeps the sale from being saved, after the name of its field. */
    fault: () => {
      const { fault } = checkout.getState();
      return fault && `${fault.field}: ${fault.message}`;
    },
    titles: () => toasts.splice(0).map(({ title, body }) => (body ? `${title}: ${body}` : title)),
  };
}
