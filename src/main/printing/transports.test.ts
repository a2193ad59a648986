/*
 * Sends a receipt down real channels and compares what arrives at the other end byte by byte: TCP
 * servers on the loopback address, pseudo terminals that socat makes, and a print system started
 * for the test. Where the system's answer about its devices matters, scripts put in front of PATH
 * give it instead. Servers are collected in one list and closed after each test, and the changed
 * environment is restored then too, so a helper's effect lasts for one test. Tests whose tools the
 * machine lacks are skipped.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { listSystemPrinters, printPdf } from '#platform/printers';
import { findProgram } from '#platform/programs';
import { addForAWhile, pretendPrinters } from '#platform/testPrinters';
import type { ConnectionType, RegistryPrinter } from '#shared/printing/printers';
import { printReceipt, testConnection } from './printerRegistry';
import { printRawBytesToOsPrinter } from './rawJobs';
import { hasCups, startCups } from './testCups';
import { listPluggedIn } from './usb';

const printerAt = (connectionType: ConnectionType, address: string): RegistryPrinter => ({
  id: '1',
  name: 'Till',
  connectionType,
  address,
  isDefault: false,
  status: 'unknown',
  createdAt: '',
});

/**
 * Every byte value, also those that a terminal or a text channel would change, and more than any buffer takes at once.
 */
const receipt = Uint8Array.from({ length: 300_000 }, (_, index) => (index * 7 + (index >> 8)) & 0xff);

const servers: Server[] = [];
/** Starts a printer on the network; `serve` says what it does with a connection. */
async function listen(serve: (socket: Socket) => void): Promise<number> {
  // With `allowHalfOpen`, the end of the sender's bytes doesn't close this side: `serve` decides
  // when, or whether, the printer closes.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // A reset by the sender raises an error event, which would be thrown if nobody listened.
    socket.on('error', () => undefined);
    serve(socket);
  }).listen(0, '127.0.0.1');
  servers.push(server);
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}
/** Takes jobs whole and closes when the sender is done. */
async function listenForJobs(): Promise<{ port: number; next(): Promise<Buffer> }> {
  const jobs: Buffer[] = [];
  const port = await listen((socket) => {
    const parts: Buffer[] = [];
    socket.on('data', (part: Buffer) => parts.push(part));
    socket.on('end', () => {
      if (parts.length > 0) jobs.push(Buffer.concat(parts));
      socket.end();
    });
  });
  return {
    port,
    // Asked again until a job has come, for 15 seconds at most. `shift` takes the job away, so the
    // next call gets the one after it.
    next: () => vi.waitFor(() => jobs.shift() ?? Promise.reject(new Error('No job has come')), { timeout: 15_000 }),
  };
}
afterEach(() => {
  for (const server of servers.splice(0)) server.close();
  vi.unstubAllEnvs();
});

/** Puts programs in the place of the system's own, each of which only says something. */
function pretend(said: Record<string, string>): void {
  const folder = mkdtempSync(join(tmpdir(), 'tools-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The quotes around END keep the shell from replacing anything in the text, such as a `$`.
  for (const [tool, text] of Object.entries(said))
    writeFileSync(join(folder, tool), `#!/bin/sh\ncat <<'END'\n${text}\nEND\n`, { mode: 0o755 });
  // The rest of PATH stays behind the folder, because the scripts themselves need `cat`. A second
  // call in one test goes in front of the first.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
}
/** Lets the system list a device as a serial port. */
const list = (path: string): void => pretend({ udevadm: `P: /devices/usb1/ttyUSB7\nN: ttyUSB7\nE: DEVNAME=${path}\n` });

describe('a network printer', () => {
  test('gets every byte, even if it sends something back', async () => {
    const { port, next } = await listenForJobs();
    expect(await printReceipt(printerAt('network', `127.0.0.1:${port}`), receipt)).toEqual({ printed: true });
    expect(receipt).toEqual(new Uint8Array(await next()));

    const talking = await listen((socket) => {
      // Bytes that the sender leaves unread can turn its close into a reset, which may cost the
      // end of the receipt.
      socket.write(Buffer.alloc(200_000));
      socket.resume().on('end', () => socket.end());
    });
    expect(await printReceipt(printerAt('network', `127.0.0.1:${talking}`), receipt)).toEqual({ printed: true });
  });

  test('that is off, silent or hangs up is told apart from one that prints', async () => {
    // Accepts the connection but reads nothing and never closes, so the print can end only by
    // giving up.
    const silent = await listen((socket) => socket.pause());
    const rude = await listen((socket) => socket.resetAndDestroy());
    const off = await listen(() => undefined);
    // The last server in the list is the one just opened. Closing it leaves a port number where
    // nobody listens.
    servers.pop()?.close();
    const refused = (port: number, reason: RegExp): Promise<void> =>
      expect(printReceipt(printerAt('network', `127.0.0.1:${port}`), receipt)).rejects.toThrow(reason);
    // All four start together, so the wait for the silent one runs beside the others. Port 99999
    // is above 65535, the highest there is, and has to give the same message as a printer that is
    // off.
    await Promise.all([
      refused(silent, /"Till" takes no more of the receipt/),
      ...[rude, off, 99999].map((port) => refused(port, /"Till" doesn't take .* Check that it is on/)),
    ]);
    // Online means no more than that the connection is taken: this printer has just refused a
    // receipt.
    expect(await testConnection(printerAt('network', `127.0.0.1:${silent}`))).toBe('online');
    for (const port of [off, 99999])
      expect(await testConnection(printerAt('network', `127.0.0.1:${port}`))).toBe('offline');
  });
});

describe.skipIf(!findProgram('socat') || process.platform !== 'linux')('a printer on a serial port', () => {
  const folder = mkdtempSync(join(tmpdir(), 'serial-'));
  const till = join(folder, 'till');
  afterAll(() => rmSync(folder, { recursive: true, force: true }));

  test.each(['usb', 'serial', 'bluetooth'] as const)('gets every byte (%s)', async (type) => {
    // Bytes go one way, from the terminal to the output. `raw` and `echo=0` keep the terminal from
    // changing or returning them, and with `wait-slave` socat waits until somebody opens the port.
    const cable = spawn('socat', ['-u', `pty,raw,echo=0,wait-slave,link=${till}`, '-']);
    const arrived: Buffer[] = [];
    cable.stdout.on('data', (part: Buffer) => arrived.push(part));
    // Listened for before anything is printed, since the cable can end before the print has
    // returned.
    const unplugged = once(cable, 'close');
    await vi.waitFor(() => expect(existsSync(till)).toBe(true), { timeout: 10_000 });
    const printer = printerAt(type, readlinkSync(till));
    // The port exists but isn't listed yet. Opening and closing it here would already end the
    // cable, and the receipt below would not arrive.
    await expect(printReceipt(printer, receipt)).rejects.toThrow('that this is its port');
    list(printer.address);
    expect(await printReceipt(printer, receipt)).toEqual({ printed: true });
    // The far end closes once the port has.
    await unplugged;
    expect(Buffer.concat(arrived).equals(receipt)).toBe(true);
  });

  /** A port whose far end stays open between receipts. */
  async function plugIn(name: string) {
    const port = join(folder, name);
    const cable = spawn('socat', ['-d', '-d', '-u', `pty,raw,echo=0,link=${port}`, '-']);
    onTestFinished(() => void cable.kill('SIGKILL'));
    // The port is there before the cable is set up, and what is sent in between can get lost.
    let said = '';
    cable.stderr.on('data', (text) => (said += text));
    await vi.waitFor(() => expect(said).toContain('starting data transfer'), { timeout: 10_000 });
    const address = readlinkSync(port);
    list(address);
    return { printer: printerAt('serial', address), paper: cable.stdout };
  }

  test('takes receipts that come at once one after the other', async () => {
    const { printer, paper } = await plugIn('busy');
    const arrived: Buffer[] = [];
    paper.on('data', (part: Buffer) => arrived.push(part));
    // None waits for the one before, so the order has to come from the printing code itself.
    await Promise.all(['first ', 'second ', 'third'].map((text) => printReceipt(printer, Buffer.from(text))));
    await vi.waitFor(() => expect(Buffer.concat(arrived).toString()).toMatch(/third$/), { timeout: 10_000 });
    expect(Buffer.concat(arrived).toString()).toBe('first second third');
  });

  test('that stops taking bytes makes the print fail with a reason', async () => {
    const { printer, paper } = await plugIn('stuck');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    // Nobody reads the paper, so the buffers on the way fill up long before five million bytes.
    // The expectation is attached now, because the print may fail before the last line awaits it.
    const refused = expect(printReceipt(printer, new Uint8Array(5_000_000))).rejects.toThrow('that it has paper');
    // The first bytes at the far end show that the print is under way before its timers are made
    // to run out.
    await once(paper, 'readable');
    vi.runOnlyPendingTimers();
    await refused;
  });

  test('that is unplugged says what to check', async () => {
    list('/dev/gone');
    await expect(printReceipt(printerAt('serial', '/dev/gone'), receipt)).rejects.toThrow(
      /"Till" doesn't take .* Check that it is on and connected/,
    );
  });

  test('is online while the system lists its port by exactly that name', async () => {
    list('/dev/ttyUSB7');
    expect(await testConnection(printerAt('usb', '/dev/ttyUSB7'))).toBe('online');
    expect(await testConnection(printerAt('bluetooth', '/dev/ttyusb7'))).toBe('offline');
  });
});

test('a connection of another kind is refused', async () => {
  const printer = printerAt('telepathy' as ConnectionType, 'x');
  await expect(testConnection(printer)).rejects.toThrow('Unsupported printer connectionType "telepathy"');
  await expect(printReceipt(printer, receipt)).rejects.toThrow('Unsupported printer connectionType "telepathy"');
});

test.skipIf(process.platform === 'win32')('of the printers on USB, those that are plugged in are listed', async () => {
  await pretendPrinters([
    { name: 'Laser', device: 'socket://10.0.0.9' },
    { name: 'POS-80', device: 'usb://EPSON/TM-T20?serial=1' },
  ]);
  pretend({ udevadm: 'P: /devices/usb1/ttyUSB7\nN: ttyUSB7\nE: DEVNAME=/dev/ttyUSB7\nE: ID_VENDOR_ID=0416\n' });
  const addresses = (await listPluggedIn()).map(({ address }) => address);
  // Queues come before ports. Laser is left out because its device is a network address, and the
  // port is expected on Linux alone.
  expect(addresses).toEqual(['POS-80', ...(process.platform === 'linux' ? ['/dev/ttyUSB7'] : [])]);
  expect(await testConnection(printerAt('usb', 'POS-80'))).toBe('online');
  expect(await testConnection(printerAt('usb', 'Laser'))).toBe('offline');
});

describe("the system's own queue", () => {
  test.skipIf(!hasCups)('passes every byte on to its printer (needs CUPS)', async () => {
    const { port, next } = await listenForJobs();
    const cups = await startCups({ Till: port });
    try {
      // The print commands read this variable, and so talk to the test's print system and not to
      // the computer's own.
      vi.stubEnv('CUPS_SERVER', cups.server);
      expect(await listSystemPrinters()).toEqual([{ name: 'Till', displayName: 'Till', isDefault: false, status: 0 }]);
      // On USB, a printer is known by its queue or by its port.
      await printReceipt(printerAt('usb', 'Till'), receipt);
      expect((await next()).equals(receipt)).toBe(true);
      await printPdf(Buffer.from('%PDF-1.4 page'), 'Till', { width: 80_000, height: 120_000 });
      expect((await next()).toString()).toBe('%PDF-1.4 page');
      // Any user of the computer may add one, and send on to his own program what it gets.
      await addForAWhile(cups.server, 'Office', `socket://127.0.0.1:${port}`);
      await expect(printRawBytesToOsPrinter('Office', receipt)).rejects.toThrow(`"Office" isn't set up`);
      // As the system leaves it after a failure. It would keep the job, and nobody would hear that nothing prints.
      await cups.pause('Till');
      await expect(printReceipt(printerAt('usb', 'Till'), receipt)).rejects.toThrow('paused the printer "Till"');
      await expect(printPdf(Buffer.from('%PDF-1.4 page'), 'Till')).rejects.toThrow('paused the printer "Till"');
      // One that goes just then.
      await pretendPrinters([{ name: 'Nobody; touch x' }]);
      // A shell would end the command at the semicolon and run the rest as a second one. The name
      // has to come back whole, followed by lp's own words.
      await expect(printRawBytesToOsPrinter('Nobody; touch x', receipt)).rejects.toThrow(
        /^Raw print to "Nobody; touch x" failed: lp: .+/,
      );
    } finally {
      await cups.stop();
    }
  });

  test('says why nothing prints', async () => {
    await expect(printRawBytesToOsPrinter('', receipt)).rejects.toThrow(
      'printRawBytesToOsPrinter() requires an OS printer name',
    );
    vi.stubEnv('PATH', '/nowhere');
    await expect(printRawBytesToOsPrinter('Till', receipt)).rejects.toThrow('no printing system');
  });
});
