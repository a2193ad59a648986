/*
 * Runs the printing code against a host that lives in memory, and checks what reaches it and what
 * the user is told. Before each test a fresh host is put on globalThis.api; it notes every job it
 * accepts, while a listener notes the toasts. A test sets up printers and settings, prints, then
 * compares the two lists, where order matters because jobs and toasts are added as they happen.
 * The tests of a browser and of a phone take the host away again, so that the code falls back to
 * what the page itself can do.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { HostApi } from '#bridge/channels';
import { getSettings, setSettings } from '#data/settings/settingsStore';
import type { PhoneBluetooth } from '#device/phonePlugins';
import { overhearToasts } from '#kit/toasts/notify';
import { sampleDoc } from '#shared/printing/document';
import { printed } from '#shared/printing/escpos/testPrinter';
import { receiptOfStored } from '#shared/printing/dueReceipts';
import type { PageOptions, RegistryPrinter, SystemPrinter } from '#shared/printing/printers';
import type { TxnDocInput } from '#shared/printing/toPrintDoc';
import { setDeployment } from '../cloud/client';
import { autoPrint, autoPrintStored } from './automaticReceipt';
import { copiesOf, printCopies, printerChoices } from './copies';
import { printImagesOf } from './printImages';
import { SHARE_CHANNELS, share } from './sharing';
import { addPrinter, getEffectiveDefaultPrinter, printHtml, printReceipt } from './printingService';

/**
 * The name doubles as the id, and whatever a test passes in more wins over the defaults. Nothing
 * connects to the address, because the host is a fake.
 */
const registered = (name: string, more: Partial<RegistryPrinter> = {}): RegistryPrinter => ({
  id: name,
  name,
  connectionType: 'network',
  address: '127.0.0.1:9100',
  isDefault: false,
  status: 'unknown',
  createdAt: '',
  ...more,
});
const system = (name: string, isDefault = false): SystemPrinter => ({ name, displayName: name, isDefault, status: 0 });

/**
 * What the fake host answers. It is read again at each call, so a test can change it between two
 * prints. A promise as the system's list stands for a system that doesn't answer.
 */
let host: {
  registry: RegistryPrinter[];
  system: SystemPrinter[] | Promise<never>;
  fails?: Error;
  listsMissing?: boolean;
};
/** The print jobs that reached the host: the printer, and the page or the bytes. */
let jobs: ({ to: string | undefined; html?: string; bytes?: Uint8Array } & PageOptions)[];
let toasts: string[];
let stop: () => void;

beforeEach(() => {
  host = { registry: [], system: [] };
  jobs = [];
  toasts = [];
  // Title and body are joined as "title: body", the form that the expected toasts below are
  // written in.
  stop = overhearToasts(({ title, body }) => void toasts.push(body ? `${title}: ${body}` : title));
  // Fails before it notes the job, so jobs holds just what was accepted.
  const take = async (job: (typeof jobs)[number]) => {
    if (host.fails) throw host.fails;
    jobs.push(job);
    return { printed: true };
  };
  const printing = {
    listPrinters: async () => host.registry,
    listSystemPrinters: async () => host.system,
    noteDue: async () => undefined,
    giveUp: async () => host.listsMissing ?? false,
    printReceipt: (printer: RegistryPrinter, bytes: Uint8Array) => take({ to: printer.name, bytes }),
    printReportHtml: (html: string, { deviceName: to, ...options }: PageOptions) => take({ to, html, ...options }),
  };
  globalThis.api = { printing } as unknown as HostApi;
  // The settings outlive a test, and only these two are reset here. A test that changes any other
  // must put it back itself, as those below do with onTestFinished.
  setSettings({ hardware: { defaultPrinterName: null }, checks: { pr_regDefault: false } });
});
afterEach(() => {
  // The listener adds to whichever list toasts holds at the time, so one left over from an earlier
  // test would note every later toast twice.
  stop();
  globalThis.api = undefined;
});

describe('the default printer', () => {
  it.each([
    ['the one chosen in the settings', 'Office', 'Office'],
    ["the system's", null, 'Laser'],
  ])('is %s', async (_which, defaultPrinterName, expected) => {
    // The default comes second, so that simply taking the first printer would not pass.
    host.system = [system('Fax'), system('Laser', true)];
    setSettings({ hardware: { defaultPrinterName } });
    expect(await getEffectiveDefaultPrinter()).toBe(expected);
    // The system has no printer named Office, so in the first case no choice is marked as default
    // and the fallback supplies the name. In the second case Laser itself must be marked.
    expect(printerChoices([], host.system).find(({ isDefault }) => isDefault)?.name ?? 'Office').toBe(expected);
  });

  it('takes a page unless the caller wants a PDF', async () => {
    host.system = [system('Laser', true)];
    await printHtml('page');
    // With null as the device, the page is saved under its own title. The entities are decoded,
    // and the slash, which can't stand in a file name, becomes a dash: "1/2" turns into "1-2".
    await printHtml('<title>Ali &amp; Son&#39;s 1/2</title>page', { deviceName: null });
    expect(jobs.map(({ to, saveAs }) => to ?? saveAs)).toEqual(['Laser', "Ali & Son's 1-2.pdf"]);
  });
});

describe('a receipt that prints by itself', () => {
  const bill: TxnDocInput = {
    docLabel: 'Sale Invoice',
    number: 1234,
    party: '',
    discountPct: '',
    received: '100',
    grandTotal: 100,
    rows: [{ item: 'Green tea', qty: 1, unit: 'Pcs', price: 100 }],
  };

  // The receipt is named by its key and number, and the document itself comes from a callback, as
  // autoPrint expects. Unless told otherwise, the sale counts as made at the till.
  const print = (printed = bill, isFromTill = true) =>
    autoPrint(
      { ...receiptOfStored({ docKey: 'sale-invoices', ref: String(printed.number) }), isFromTill },
      async () => printed,
    );

  it('goes as a page to a printer of the system', async () => {
    host.system = [system('Till', true)];
    await print();
    expect(jobs).toMatchObject([{ to: 'Till', html: expect.stringContaining('Green tea') }]);
    expect(toasts).toEqual(['Sent to printer: Sale Invoice 1234 · Till']);
  });

  it("goes as a receipt to a registered printer, even if the system doesn't list its own", async () => {
    host.registry = [registered('Till', { isDefault: true })];
    // This list never arrives. If printing on the registered printer waited for it, the test would
    // run into its time limit.
    host.system = new Promise<never>(() => undefined);
    await print();
    expect(jobs).toEqual([{ to: 'Till', bytes: expect.any(Uint8Array) }]);
  });

  it("stays on the till's receipt printer when the office prints its invoices on pages", async () => {
    setSettings({ checks: { pr_regDefault: true } });
    Object.assign(host, { registry: [registered('Till', { isDefault: true })], system: [system('Laser', true)] });
    await print();
    await print(bill, false);
    // A job with bytes has no html, so 'undefined' marks a receipt and 'string' a page. The same
    // bill takes both ways, depending on isFromTill alone.
    expect(jobs.map(({ to, html }) => [to, typeof html])).toEqual([
      ['Till', 'undefined'],
      ['Laser', 'string'],
    ]);
  });

  it('comes in as many copies as the settings say, with the lines at the end', async () => {
    host.registry = [registered('Till', { isDefault: true })];
    // Counts the entries on the paper that the test printer makes out of the bytes.
    const lengthOf = (job = jobs[0]) => printed(job?.bytes ?? new Uint8Array()).paper.length;
    await print();
    const { copies, extraLines } = getSettings().vals;
    setSettings({ vals: { copies: '2', extraLines: '3' } });
    onTestFinished(() => void setSettings({ vals: { copies, extraLines } }));
    await print();
    // In the second callback, job is the index: 0 for the single copy printed first, then 1 and 2.
    // If the first is L entries long, the other two must be L + 4: the 3 extra lines, and one
    // entry more that "job && 1" takes off.
    expect(jobs.map(lengthOf).map((length, job) => length - lengthOf(jobs[0]) - (job && 1))).toEqual([0, 3, 3]);
  });

  it('opens the cash drawer behind the last copy of a sale at the till, if the shop wants that', async () => {
    host.registry = [registered('Till', { isDefault: true })];
    setSettings({ checks: { pr_cashDrawer: true }, vals: { copies: '2' } });
    onTestFinished(() => void setSettings({ checks: { pr_cashDrawer: false }, vals: { copies: '1' } }));
    await print();
    await print(bill, false);
    await autoPrintStored(
      { ...receiptOfStored({ docKey: 'sale-invoices', ref: '1234' }), isFromTill: true },
      async () => ({}),
    );
    // Three calls with two copies each make six jobs. Only the second, the last copy of the sale
    // at the till, may end with the drawer's signs. The sale from elsewhere and the stored receipt
    // end with the cut, although the latter has isFromTill set too.
    const ends = jobs.map(({ bytes = new Uint8Array() }) => printed(bytes).paper.slice(-2).join(''));
    expect(ends).toEqual(['✂', '⏏⏏', '✂', '✂', '✂', '✂']);
  });

  it('is saved as PDF where there is no printer, if somebody asked for it', async () => {
    const receipt = receiptOfStored({ docKey: 'sale-invoices', ref: 'INV-1' });
    // The host has no printers here. autoPrintStored then makes a PDF and answers true, whereas
    // autoPrint in the same situation skips the receipt and says so.
    expect(await autoPrintStored(receipt, async () => ({ docLabel: 'Sale Invoice' }))).toBe(true);
    expect(jobs).toMatchObject([{ to: undefined, html: expect.stringContaining('Sale Invoice') }]);
  });

  it("carries the tax authority's number also on such a printer, if the sale got one", async () => {
    host.registry = [registered('Till', { isDefault: true })];
    setSettings({ taxIntegration: { status: 'active', integrationType: 'FBR' } });
    onTestFinished(() => void setSettings({ taxIntegration: { status: 'not_active', integrationType: '' } }));
    await print({ ...bill, authorityInvoiceNumber: '7700123' });
    await print();
    // The jobs come in the order of the prints: first the sale with a number, then the one
    // without.
    const [accepted, refused] = jobs.map(({ bytes = new Uint8Array() }) => printed(bytes).paper.join('\n'));
    expect(accepted).toContain('FBR Invoice No: 7700123');
    expect(refused).not.toContain('FBR');
  });

  it('says what is missing, and why it failed', async () => {
    await print();
    Object.assign(host, { system: [system('Till', true)], fails: new Error('The printer is off. Turn it on.') });
    await print();
    host.fails = new Error('Printer "Till" is not reachable');
    await print();
    // One toast for each print so far. The error that already says what to do is shown as it is;
    // the one that only states the problem gets advice added.
    expect(toasts).toEqual([
      'Auto-print skipped: No default printer is set — pick one in Hardware settings to enable auto-print',
      'Auto-print failed: Sale Invoice 1234: The printer is off. Turn it on.',
      'Auto-print failed: Sale Invoice 1234: Printer "Till" is not reachable. Check that the printer is on and connected, then print it again.',
    ]);
    // The host tells all windows, and offers to print it again.
    host.listsMissing = true;
    // The printer still fails, but giveUp now answers true, which means that the host tells of the
    // receipt itself. The count therefore stays at 3.
    await print();
    expect(toasts).toHaveLength(3);
  });

  it('says only after the first sale that a browser prints nothing by itself', async () => {
    globalThis.api = undefined;
    // With nothing stored, the page's own registry is an empty list.
    vi.stubGlobal('localStorage', { getItem: () => null });
    onTestFinished(() => void vi.unstubAllGlobals());
    await print();
    await print();
    expect(toasts).toEqual([expect.stringContaining('A browser prints nothing by itself.')]);
  });

  it("doesn't blame the printer when an update has replaced the window's files", async () => {
    host.system = [system('Till', true)];
    // Unlike vi.mock, doMock isn't moved above the imports. The copies imported at the top stay
    // real, and the error strikes when the module is next imported while printing.
    vi.doMock('./copies', () => {
      throw new TypeError('Failed to fetch dynamically imported module');
    });
    onTestFinished(() => vi.doUnmock('./copies'));
    await print();
    expect(toasts).toEqual([expect.stringMatching(/Load this window anew, then print the receipt again\.$/)]);
  });
});

/** Answers the list of the pictures that are asked for. */
function withoutInternet(answer = (): Promise<never> => Promise.reject(new Error('No internet'))): string[] {
  // The caller gets this list while it is still empty. It fills as pictures are decoded, so it has
  // to be read after the printing.
  const asked: string[] = [];
  class Unreachable {
    src = '';
    decode(): Promise<never> {
      asked.push(this.src);
      return answer();
    }
  }
  vi.stubGlobal('Image', Unreachable);
  onTestFinished(() => void vi.unstubAllGlobals());
  return asked;
}

it('reads pictures that the cloud keeps through the host, and others where they are', async () => {
  const asked = withoutInternet();
  const fetched = vi.fn(async (_path: string) => new Response('dots'));
  vi.stubGlobal('fetch', fetched);
  // The logo's path has no host and is resolved against this address, which makes it a picture of
  // the cloud. The signature lies on another site and is loaded directly.
  setDeployment({ apiBaseUrl: 'https://cloud.test', apiKey: '' });
  await printImagesOf({
    ...getSettings(),
    print: { ...getSettings().print, companyLogo: '/uploads/logo.png', signature: 'https://shop.test/name.png' },
  });
  setDeployment({ apiBaseUrl: '', apiKey: '' });
  expect(fetched.mock.calls.map(([path]) => path)).toEqual(['/service/cloud/uploads/logo.png']);
  // The two pictures load side by side, so they are sorted to get a fixed order: "blob:" comes
  // before "https:". The blob is the logo, after it came through the host.
  expect(asked.sort()).toEqual([expect.stringMatching(/^blob:/), 'https://shop.test/name.png']);
});

it("doesn't wait for ever for a logo whose site says nothing", async () => {
  // The clock must be replaced before the loading starts, or the time limit would run on the real
  // one.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  withoutInternet(() => new Promise(() => undefined));
  const images = printImagesOf({
    ...getSettings(),
    print: { ...getSettings().print, companyLogo: 'https://shop.test/logo.png' },
  });
  // As long as TIMEOUT_MS in printImages.ts. The picture never settles, so only that timer ends
  // the wait. If the limit grows, this has to grow with it.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await images).toEqual({ logoDataUrl: null, signatureDataUrl: null });
});

describe('copies', () => {
  it('go one after the other, each with its label, until one fails', async () => {
    const laser = { name: 'Laser', isDefault: true };
    setSettings({ checks: { pr_regDefault: true } });
    await printCopies({ ...sampleDoc(), title: 'Purchase Bill' }, laser, 3);
    const labels = ['Original for Recipient', 'Duplicate for Transporter', 'Office Copy'];
    // Finds the label on each page, so equal lists prove both the number of copies and their
    // order.
    expect(jobs.map(({ html }) => labels.find((label) => html?.includes(label)))).toEqual(labels);
    expect(jobs[0]?.pageSize).toBe('A4');
    // Each copy would fail now. The single toast, about copy 1 of 2, shows that the second wasn't
    // tried.
    host.fails = new Error('Out of paper');
    await printCopies(sampleDoc(), undefined, 2);
    expect(toasts).toEqual([
      'Sent to printer: Purchase Bill INV-101 · 3 copies',
      'Out of paper: Document INV-101 · copy 1 of 2',
    ]);
  });

  // Runs once for a page and once for a receipt, since the two read the logo in different ways.
  it.each([undefined, registered('Till')])(
    'ask for the logo once, and print without it when it does not come',
    async (registryPrinter) => {
      const asked = withoutInternet();
      setSettings({ print: { companyLogo: 'https://shop.test/logo.png' } });
      onTestFinished(() => void setSettings({ print: { companyLogo: '' } }));
      await printCopies(sampleDoc(), { name: 'Till', isDefault: true, registryPrinter }, 3);
      expect(jobs).toHaveLength(3);
      // Three copies but one request: a failed logo isn't asked for again with the next copy.
      expect(asked).toEqual(['https://shop.test/logo.png']);
    },
  );

  it('go to a registered printer rather than to one of the system with its name', () => {
    const till = registered('Till', { isDefault: true });
    expect(printerChoices([till], [system('Till'), system('Laser')])).toEqual([
      { name: 'Till', isDefault: true, registryPrinter: till },
      { name: 'Laser', isDefault: false },
    ]);
  });

  it('are not offered a receipt printer when they print as pages', () => {
    setSettings({ checks: { pr_regDefault: true } });
    const [till, kitchen] = [registered('Till', { isDefault: true }), registered('Kitchen')];
    // The registered Kitchen is left out like the Till. The Kitchen in the result is the system's
    // printer of that name.
    const names = printerChoices([till, kitchen], [system('Laser', true), system('Kitchen')]).map(({ name }) => name);
    expect(names).toEqual(['Laser', 'Kitchen']);
  });

  // Fractions are cut off, the result stays between 1 and 20, and what isn't a number counts as 1.
  it.each([
    ['3', 3],
    ['2.9', 2],
    ['0', 1],
    ['many', 1],
    [500, 20],
    [null, 1],
  ])('of %j are %d', (typed, count) => {
    expect(copiesOf(typed)).toBe(count);
  });
});

it('a browser registers no receipt printer, because it could not print on it', async () => {
  globalThis.api = undefined;
  const printer = { name: 'Till', connectionType: 'network', address: '127.0.0.1:9100' } as const;
  // The refusal comes from bluetoothFor, which runs before the registry is read or written, so
  // this test needs no local storage.
  await expect(addPrinter(printer)).rejects.toThrow('need the desktop app');
});

describe('a phone', () => {
  it('sends a receipt to a Bluetooth printer in small pieces, and always disconnects', async () => {
    const calls: string[] = [];
    const pieces: number[] = [];
    let fails = false;
    globalThis.api = undefined;
    globalThis.isPhoneShell = true;
    const BluetoothLe: PhoneBluetooth = {
      initialize: async () => void calls.push('initialize'),
      connect: async (id) => void calls.push(`connect ${id}`),
      async write(_id, service, characteristic, value) {
        if (fails) throw new Error('Out of reach');
        // The printer brings no UUIDs of its own, so the default ones must arrive here.
        expect([service.slice(0, 8), characteristic.slice(0, 8)]).toEqual(['000018f0', '00002af1']);
        pieces.push(value.byteLength);
      },
      disconnect: async (id) => void calls.push(`disconnect ${id}`),
    };
    globalThis.phonePlugins = { BluetoothLe };
    const printer = registered('Pocket', { connectionType: 'bluetooth', address: 'AA:BB' });
    try {
      await printReceipt(printer, sampleDoc());
      // The last piece holds what is left and may be shorter, so it isn't compared.
      expect(new Set(pieces.slice(0, -1))).toEqual(new Set([20]));
      fails = true;
      await expect(printReceipt(printer, sampleDoc())).rejects.toThrow('Out of reach');
      // One delivery that worked and one that failed must leave the same trace. Without the last
      // disconnect, the printer would stay bound to this phone.
      expect(calls).toEqual(Array(2).fill(['initialize', 'connect AA:BB', 'disconnect AA:BB']).flat());
      await expect(printReceipt(registered('Till'), sampleDoc())).rejects.toThrow(
        'A phone prints receipts only on Bluetooth printers.',
      );
    } finally {
      // The afterEach above resets just the host. Left in place, these would make the following
      // tests run as on a phone.
      globalThis.isPhoneShell = undefined;
      globalThis.phonePlugins = undefined;
    }
  });
});

it.each([
  ['Copy Link', 'The browser refused to copy it. Allow this page to use the clipboard, then try again.'],
  ['More Apps', 'Share failed'],
])('tells in words of its own that the browser refuses "%s"', async (name, told) => {
  // Stands in for both the clipboard and the share menu. The browser's own message must not show
  // up in the toast.
  const refuse = () =>
    Promise.reject(new DOMException("Failed to execute 'writeText' on 'Clipboard'", 'NotAllowedError'));
  vi.stubGlobal('navigator', { clipboard: { writeText: refuse }, share: refuse });
  onTestFinished(() => void vi.unstubAllGlobals());
  const channel = SHARE_CHANNELS.find((one) => one.name === name);
  await share(channel!, { subject: 'Sale Invoice' });
  expect(toasts).toEqual([told]);
});
