/*
 * Builds the smallest till on which scans can go wrong, around the real checkout core. Two items
 * are put into the books first, then the checkout is created, and the component draws its draft
 * and writes edited prices back. Titles and the output element exist for the tests to read.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { applyHydration } from '#data/books';
import { testItem } from '#data/books/testRows';
import { createCheckout } from '#pages/checkout/core';
import { TAKES_SCANS } from '#services/scanning';
import type { ItemRow } from '#shared/records/items';

/**
 * The id is the last digit of the barcode, so item 1 gets 8964000001. Ids above 9 would make the
 * code longer.
 */
const item = (id: number, name: string): ItemRow =>
  testItem({ id, name, salePrice: 10, stock: 50, barcode: `896400000${id}` });
applyHydration({ items: [item(1, 'Soap'), item(2, 'Tea')] });

const checkout = createCheckout({
  notify() {},
  can: () => true,
  focusSearch() {},
  printReceipt() {},
  printStoredReceipt() {},
});

/**
 * The parts of a checkout in which a scan could type into the wrong place: price boxes, a form with a text field, and a
 * field for codes.
 */
function Till() {
  // Whatever start returns becomes the cleanup of the effect when the component goes away.
  useEffect(() => checkout.start(), []);
  const { draft } = useSyncExternalStore(checkout.subscribe, checkout.getState);
  const [form, setForm] = useState('7');
  const [code, setCode] = useState('');
  const [submitted, setSubmitted] = useState(0);
  // Counts submissions, so that an Enter that slips through to the form can be noticed. Without
  // preventDefault the browser would load the page anew and lose the cart.
  return (
    <form onSubmit={(event) => (event.preventDefault(), setSubmitted(submitted + 1))}>
      {draft.rows.map(({ key, item, qty, price, priceEdited }) => (
        <p key={key} title={`${qty} ${item} ${price}${priceEdited ? ' typed' : ''}`}>
          <input
            aria-label={`Price of ${item}`}
            value={price}
            onChange={(event) => checkout.setRow(key, { price: event.target.value })}
          />
        </p>
      ))}
      <input aria-label="Form" type="number" value={form} onChange={(event) => setForm(event.target.value)} />
      <input aria-label="Code" {...TAKES_SCANS} value={code} onChange={(event) => setCode(event.target.value)} />
      <output>{submitted}</output>
    </form>
  );
}

createRoot(document.body).render(<Till />);
