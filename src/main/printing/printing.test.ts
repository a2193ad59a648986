/*
 * Tests the handlers that registerPrintingIpc gives to the bridge, by calling them directly as a
 * page would. The register of printers is a real file in a temporary folder and receipts go over
 * real local sockets, while windows, page printing and saving are mocks. Before each test,
 * beforeEach makes a new folder, clears the calls of the mocks and registers the handlers again,
 * so no test sees the printers of another. The last tests cover the reading of a printer's paper.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { AreaHandlers } from '#bridge/channels';
import { BridgeServer, type Caller } from '#bridge/server';
import type { Pages } from '#platform/pages';
import type { AppWindow } from '#platform/windows';
import type { PrinterInput } from '#shared/printing/printers';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { systemClock } from '../clock/clock';
import { parsePaper } from './defaultPaper';
import { openPrintPages } from './pages';
import { registerPrintingIpc } from './printing';

let dataFolder: string;
let bridge: BridgeServer;
let printing: AreaHandlers<'printing', Caller>;
let companyName: string;
const print = vi.fn<Pages['print']>(async () => undefined);
const paperFromRoll = vi.fn<Pages['paperFromRoll']>(async () => undefined);
const toPdf = vi.fn<Pages['toPdf']>(async () => new Uint8Array([1]));
/**
 * Answers with the path that somebody chose. A test makes it answer null once for a dialog that
 * was cancelled.
 */
const askWhereToSave = vi.fn(async (_caller: Caller, name: string): Promise<string | null> => `/home/${name}`);
const write = vi.fn();
const showPrintDialog = vi.fn(async (_html?: string) => undefined);
const push = vi.fn();
const page = (windowId?: string): Caller => ({ id: '1', windowId, push, onGone: () => undefined });
/**
 * A caller with a window id gets a print dialog from its window. One without stands for a tab of
 * an ordinary browser, which is told by a pushed message to open its own.
 */
const [inWindow, inTab] = [page('1'), page()];

beforeEach(() => {
  // The inner folder doesn't exist yet, so adding the first printer also shows that the folder is
  // created. This is why afterEach removes the parent.
  dataFolder = join(mkdtempSync(join(tmpdir(), 'printing-')), 'new');
  companyName = 'Shop';
  // Forgets the earlier calls but leaves the default answers of the mocks in place. It comes
  // before open(), whose own spies are made anew each time.
  vi.clearAllMocks();
  printing = open();
});
afterEach(() => rmSync(join(dataFolder, '..'), { recursive: true, force: true }));

function open(): AreaHandlers<'printing', Caller> {
  bridge = new BridgeServer(String);
  // The spy has to be there before registerPrintingIpc runs, because the handlers are taken from
  // the second argument of the call that it records.
  const register = vi.spyOn(bridge, 'register');
  // Lets dialogs open, as for a caller whose page is still in use. The test about somebody else
  // signing in turns this to false.
  vi.spyOn(bridge, 'isLoadedFor').mockReturnValue(true);
  registerPrintingIpc(bridge, {
    dataFolder,
    pages: { print, paperFromRoll, toPdf, giveUp: vi.fn(), close: vi.fn() },
    windowOf: ({ windowId }) => (windowId ? ({ showPrintDialog } as Partial<AppWindow> as AppWindow) : undefined),
    askWhereToSave,
    write,
    isStored: async () => true,
    isInBooks: async () => true,
    mayPrint: async () => true,
    // Reads companyName at each call, so a test can change the name after the handlers are
    // registered.
    getSettings: () => ({ ...HOST_DEFAULTS, vals: { ...HOST_DEFAULTS.vals, companyName } }),
  });
  return register.mock.calls[0]?.[1] as AreaHandlers<'printing', Caller>;
}

const stored = (): string => readFileSync(join(dataFolder, 'printers.json'), 'utf8');
/**
 * Nothing is expected to listen at port 1, so this printer counts as offline unless a test gives
 * another address. The spaces in the name are deliberate: they show that it is kept as typed.
 */
const add = (input: Partial<PrinterInput> = {}) =>
  printing.addPrinter(inWindow, { name: ' Till ', connectionType: 'network', address: '127.0.0.1:1', ...input });

describe('the register of printers', () => {
  test('has one default at most, and uses the first printer when there is none', async () => {
    expect(await printing.listPrinters(inWindow)).toEqual([]);
    expect(await printing.getDefaultPrinter(inWindow)).toBeNull();
    const first = await add();
    expect(first).toMatchObject({ name: ' Till ', isDefault: false, status: 'unknown' });
    // No printer is marked here, so the first one is used without its own isDefault being changed.
    expect(await printing.getDefaultPrinter(inWindow)).toEqual(first);
    const second = await add({ isDefault: true });
    const third = await add({ isDefault: true });
    await add();
    // The third took the mark from the second, and adding a fourth without the mark took it from
    // nobody.
    expect((await printing.listPrinters(inWindow)).map(({ isDefault }) => isDefault)).toEqual([
      false,
      false,
      true,
      false,
    ]);
    expect(await printing.removePrinter(inWindow, third.id)).toEqual({ removed: true });
    expect(await printing.removePrinter(inWindow, third.id)).toEqual({ removed: false });
    // The file itself is read, to see that the second printer was stored without the mark it had
    // when it was added.
    expect(JSON.parse(stored())).toContainEqual({ ...second, isDefault: false });
  });

  test('always has one for the receipts: the chosen one, or the next when that is removed', async () => {
    const [first, second, third] = [await add({ isDefault: true }), await add(), await add()];
    const chosen = async () =>
      (await printing.listPrinters(inWindow)).filter(({ isDefault }) => isDefault).map(({ id }) => id);
    await printing.sendReceiptsTo(inWindow, second.id);
    expect(await chosen()).toEqual([second.id]);
    await expect(printing.sendReceiptsTo(inWindow, 'gone')).rejects.toThrow("isn't registered any more");
    await printing.removePrinter(inWindow, second.id);
    // With first, second and third in the list, removing the second passes the receipts to the
    // third. Removing that one, the last in the list, goes round to the first.
    expect(await chosen()).toEqual([third.id]);
    await printing.removePrinter(inWindow, third.id);
    expect(await chosen()).toEqual([first.id]);
  });

  // Each change reads the whole list and has to leave the others' changes in it. If two of them
  // overlapped, the later write would drop what the earlier one had added or removed.
  test('loses nothing when changes come at once', async () => {
    const printers = await Promise.all(Array.from({ length: 10 }, () => add()));
    await Promise.all(printers.slice(5).map(({ id }) => printing.removePrinter(inWindow, id)));
    expect(await printing.listPrinters(inWindow)).toEqual(printers.slice(0, 5));
  });

  test('is the only source of the address that a receipt goes to', async () => {
    const received: string[] = [];
    const listener = createServer((socket) => socket.on('data', (bytes) => received.push(String(bytes))));
    // Port 0 lets the system pick a free port, which is read from the listener afterwards.
    await once(listener.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void listener.close());
    const address = `127.0.0.1:${(listener.address() as AddressInfo).port}`;
    const elsewhere = await add();
    // Sends a printer object with the listener's address but an id of the test's choice. If the
    // handler believed that address, the text would arrive.
    const send = (id: string, text: string) => {
      const redirected = { ...elsewhere, id, address };
      return printing.printReceipt(inWindow, redirected, Buffer.from(text));
    };

    await expect(send('made up', 'unknown')).rejects.toThrow("isn't registered");
    await expect(send(elsewhere.id, 'redirected')).rejects.toThrow();
    await send((await add({ address })).id, 'receipt');
    // Polls because the bytes may reach the listener after the sending is done. The exact list
    // also proves that neither of the refused texts arrived.
    await expect.poll(() => received).toEqual(['receipt']);
  });

  test.each([
    ['another one is chosen', '" Till " no longer gets the receipts', async () => (await add()).id],
    ['somebody else signs in', 'when somebody else signed in', async (id: string) => id],
  ])('gives up the receipts that wait for a printer when %s', async (_when, why, choose) => {
    // The paused socket never reads. Three million bytes are meant to be more than the buffers of
    // the connection hold, so the first receipt gets stuck and the second has to wait behind it.
    const stuck = createServer((socket) => socket.on('error', () => undefined).pause());
    await once(stuck.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void stuck.close());
    const former = await add({ address: `127.0.0.1:${(stuck.address() as AddressInfo).port}`, isDefault: true });
    const send = async () => printing.printReceipt(inWindow, former, Buffer.alloc(3_000_000));
    void send().catch(() => undefined);
    // The expectation is attached before anything is given up, so the rejection has a handler when
    // it comes. It is awaited only at the end.
    const refused = expect(send()).rejects.toThrow(why);
    // This also waits until both are in the queue.
    await printing.sendReceiptsTo(inWindow, await choose(former.id));
    bridge.openShift('next');
    await refused;
  });

  test('notes how a test went, unless the printer has gone', async () => {
    const printer = await add();
    expect(await printing.testConnection(inWindow, printer)).toBe('offline');
    expect(await printing.listPrinters(inWindow)).toEqual([
      { ...printer, status: 'offline', lastCheckedAt: expect.any(String) },
    ]);
    await printing.removePrinter(inWindow, printer.id);
    // A result that comes after the removal is still returned, but it must not bring the printer
    // back into the list.
    expect(await printing.testConnection(inWindow, printer)).toBe('offline');
    expect(await printing.listPrinters(inWindow)).toEqual([]);
  });

  // The first input has two mistakes and shows that the name is checked before the address. The
  // addresses lack a port, have a space, are IPv6 without brackets, have a port of six digits or
  // end in a line break.
  test.each<[Partial<PrinterInput>, string]>([
    [{ name: ' ', address: '' }, 'Printer name is required'],
    [
      { connectionType: 'fax' as 'usb' },
      'Invalid connectionType "fax" — expected one of: usb, network, serial, bluetooth',
    ],
    [{ address: ' ' }, 'Printer address is required'],
    ...['192.168.1.50', '192.168.1.50 :9100', '::1:9100', 'till:123456', 'till:9100\n'].map(
      (address): [Partial<PrinterInput>, string] => [
        { address },
        `Network printer address must be "host:port", got "${address}"`,
      ],
    ),
  ])('refuses %j', async (input, message) => {
    await expect(add(input)).rejects.toThrow(message);
    // The file doesn't exist, so the input was refused before anything was written.
    expect(() => stored()).toThrow('ENOENT');
  });

  test('says so when its file is damaged, and leaves it alone', async () => {
    await add();
    // The first text is cut off and can't be parsed; the second is valid JSON but no list. Adding
    // must fail too, since writing a new list would destroy what could still be rescued from the
    // file.
    for (const damaged of ['[{"id": "1', '{}']) {
      writeFileSync(join(dataFolder, 'printers.json'), damaged);
      await expect(printing.listPrinters(inWindow)).rejects.toThrow('The list of printers is damaged');
      await expect(add()).rejects.toThrow('The list of printers is damaged');
      expect(stored()).toBe(damaged);
    }
  });
});

describe('a page', () => {
  test('goes straight to a real printer, with its paper', async () => {
    // Sizes are in thousandths of a millimetre, so this is A4, 210 by 297 mm.
    const pageSize = { width: 210_000, height: 297_000 };
    expect(
      await printing.printReportHtml(inWindow, '<p>Bill', { deviceName: 'Office', pageSize, landscape: false }),
    ).toEqual({ printed: true });
    expect(print).toHaveBeenCalledWith('<p>Bill', { deviceName: 'Office', pageSize, landscape: false });
    // A failure of the chosen printer reaches the caller and doesn't open the dialog instead.
    print.mockRejectedValueOnce(new Error('No paper'));
    await expect(printing.printReportHtml(inWindow, '<p>Bill', { deviceName: 'Office' })).rejects.toThrow('No paper');
    expect(showPrintDialog).not.toHaveBeenCalled();
  });

  test.each([
    undefined,
    '',
    'Microsoft Print to PDF',
    'HP LaserJet FAX',
    'OneNote (Desktop)',
    'MICROSOFT XPS Document Writer',
  ])('opens the dialog for the printer %j', async (deviceName) => {
    // Without a printer, or with one that makes a file or a fax, somebody has to choose in the
    // dialog. The last name is in capitals to show that case doesn't matter.
    await printing.printReportHtml(inWindow, '<p>Bill', { deviceName });
    expect(showPrintDialog).toHaveBeenLastCalledWith('<p>Bill');
    await printing.printReportHtml(inTab, '<p>Bill', { deviceName, pageSize: 'A5', landscape: true });
    expect(push).toHaveBeenLastCalledWith('printing:dialog', '<p>Bill<style>@page { size: A5 landscape }</style>');
    await printing.printDocument(inWindow, { deviceName });
    expect(showPrintDialog).toHaveBeenLastCalledWith(undefined);
    expect(print).not.toHaveBeenCalled();
  });

  test('is saved as PDF where somebody wants it, and in an ordinary browser by its dialog', async () => {
    const options = { saveAs: 'Bill.pdf', pageSize: 'A5' };
    expect(await printing.printReportHtml(inWindow, '<p>Bill', options)).toMatchObject({ savedAs: '/home/Bill.pdf' });
    expect(toPdf).toHaveBeenCalledWith('<p>Bill', { pageSize: 'A5', landscape: undefined });
    expect(write).toHaveBeenCalledExactlyOnceWith('/home/Bill.pdf', new Uint8Array([1]));
    // Cancelling is no error: the answer has null for the path, and the count of writes stays at
    // one.
    askWhereToSave.mockResolvedValueOnce(null);
    expect(await printing.printReportHtml(inWindow, '<p>Bill', options)).toMatchObject({ savedAs: null });
    expect(write).toHaveBeenCalledOnce();
    expect(showPrintDialog).not.toHaveBeenCalled();
    await printing.printReportHtml(inTab, '<p>Bill', options);
    expect(push).toHaveBeenCalledWith('printing:dialog', expect.stringContaining('<p>Bill'));
  });

  test('from a roll has its length in the dialog too, if it can be measured', async () => {
    // The measured 80,000 by 123,000 thousandths of a millimetre become 80 by 123 mm in the style.
    // When measuring fails, the dialog still opens, with the HTML unchanged.
    paperFromRoll.mockResolvedValueOnce({ width: 80_000, height: 123_000 });
    await printing.printReportHtml(inWindow, '<p>Bill');
    expect(showPrintDialog).toHaveBeenLastCalledWith('<p>Bill<style>@page { size: 80mm 123mm }</style>');
    paperFromRoll.mockRejectedValueOnce(new Error('No browser'));
    await printing.printReportHtml(inWindow, '<p>Bill');
    expect(showPrintDialog).toHaveBeenLastCalledWith('<p>Bill');
  });

  test('opens no dialog before whoever has come in since it was asked for', async () => {
    vi.mocked(bridge.isLoadedFor).mockReturnValue(false);
    await expect(printing.printReportHtml(inWindow, '<p>Bill')).rejects.toThrow('Somebody else has signed in since');
    expect(showPrintDialog).not.toHaveBeenCalled();
  });

  test('on a computer without a browser says what to install', async () => {
    vi.stubEnv('CHROME_PATH', '/nowhere/chrome');
    // Uses the real openPrintPages instead of the mock, with a path at which there is no browser.
    await expect(openPrintPages(dataFolder, systemClock).print('<p>Bill', { deviceName: 'Office' })).rejects.toThrow(
      'Install one of them',
    );
    vi.unstubAllEnvs();
  });

  // An empty name is replaced by "My Business". One of only spaces isn't empty, so it stays as it
  // is, but it has no first letter and gets the monogram T.
  test.each([
    ['Ali & "Sons" <b>', 'A', 'Ali &amp; &quot;Sons&quot; &lt;b&gt;'],
    ['', 'M', 'My Business'],
    ['  ', 'T', '  '],
  ])('for a test names the shop %j', async (name, monogram, shown) => {
    companyName = name;
    await printing.printTestPage(inWindow, 'Office <1>');
    const [html = '', options] = print.mock.lastCall ?? [];
    expect(options).toEqual({ deviceName: 'Office <1>', pageSize: undefined });
    expect(html).toContain(
      `<div class="monogram">${monogram}</div><div><h1>Printer Test Page</h1>${shown} · TAVO</div>`,
    );
    expect(html).toContain('Office &lt;1&gt;');
    await printing.printTestPage(inWindow);
    expect(showPrintDialog.mock.lastCall?.[0]).toContain('System default');
  });
});

// The asterisk marks the current choice. A name such as w227h842 counts in points, 72 to the inch:
// 227 × 25,400 / 72 gives 80,081 thousandths of a millimetre. Without an asterisk there is no
// answer.
test.each([
  ['Letter *A4 A5', 'A4'],
  ['A4 *w227h842', { width: 80_081, height: 297_039 }],
  ['*80x297mm A4', { width: 80_000, height: 297_000 }],
  ['A4 *X72MMY210MM', { width: 72_000, height: 210_000 }],
  ['A4 *Custom.58x200mm', { width: 58_000, height: 200_000 }],
  ['A4 A5', undefined],
])('the paper in a printer is read from "%s"', (choices, paper) => {
  // The lines around the paper have asterisks of their own, which must not be taken for its size.
  expect(
    parsePaper(`ColorModel/Output Mode: *Gray RGB\nPageSize/Media Size: ${choices}\nDuplex/2-Sided: *None`),
  ).toEqual(paper);
});
