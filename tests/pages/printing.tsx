// The dialogs and previews of printing, on a page whose host keeps every job: `page.html?show=dialog`, `share` or
// `preview`.
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { AppearanceProvider } from '#app/theme/AppearanceProvider';
import { ensureInit, setPrint } from '#data/settings/settingsStore';
import { ToastHost } from '#kit';
import { FitPreview, PrintDialog, PrintPreview, ShareDialog, type GenericDoc } from '#services/printing';
import { playHost } from './host';

declare global {
  var jobs: unknown[];
  var setPrintSettings: typeof setPrint;
}

const show = new URLSearchParams(location.search).get('show');
// The list must exist before a job comes in, because the functions of the host below push to it by
// its global name.
globalThis.jobs = [];
globalThis.setPrintSettings = setPrint;

playHost({
  share: { openExternal: async (url: string) => void jobs.push(url) },
  printing: {
    listPrinters: async () => [
      { id: '1', name: 'Till', connectionType: 'network', address: '127.0.0.1:9100', isDefault: true },
    ],
    listSystemPrinters: async () => [{ name: 'Laser', displayName: 'Laser', isDefault: false, status: 0 }],
    // Notes only whether more than 100 bytes came, so that a change in the layout of the receipt
    // does not break the tests.
    printReceipt: async (printer: { name: string }, bytes: Uint8Array) =>
      void jobs.push([printer.name, bytes.length > 100]),
    // A job that names no device is noted as dialog. The word Basmati in the HTML shows that the
    // items of the sale below got into the page.
    printReportHtml: async (html: string, { deviceName = 'dialog' }) => {
      jobs.push([deviceName, html.includes('Basmati')]);
      return { printed: true };
    },
  },
});

/**
 * The numbers agree with each other: 2 × 500 is 1,000, and 18 % tax makes it 1,180. With a balance
 * of 180, the receipt has to work out 1,000 as received. The second item has no price at all.
 */
const sale: GenericDoc = {
  docLabel: 'Sale Invoice',
  party: 'محمد علی',
  phone: '0300 1112233',
  number: 'INV-7',
  date: '01/02/2026',
  total: 1180,
  balance: 180,
  items: [
    { name: 'Basmati rice', qty: 2, unit: 'Kg', price: 500, amount: 1180, taxP: 18 },
    { name: 'باسمتی چاول 5 کلو', qty: 1, unit: 'درجن', amount: 0 },
  ],
};

function Shown() {
  const [open, setOpen] = useState(false);
  if (show === 'preview') {
    // The test of the previews measures against this size, so the two have to change together.
    return (
      <div id="frame" style={{ width: 500, height: 400 }}>
        <FitPreview>
          <PrintPreview onReceiptPrinter={false} />
        </FitPreview>
      </div>
    );
  }
  return (
    <>
      <button onClick={() => setOpen(true)}>Open</button>
      {show === 'share' ? (
        <ShareDialog
          open={open}
          onOpenChange={setOpen}
          subject="invoice"
          phone="0300 1112233"
          url="https://example.com/7"
        />
      ) : (
        <PrintDialog open={open} onOpenChange={setOpen} doc={sale} />
      )}
    </>
  );
}

// Nothing is rendered before the settings are initialised, and the host has to be in place by
// then.
await ensureInit();
createRoot(document.getElementById('root')!).render(
  <AppearanceProvider>
    <Shown />
    <ToastHost />
  </AppearanceProvider>,
);
