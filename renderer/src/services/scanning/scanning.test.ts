/*
 * Tests typed codes, product numbers and the camera scan with no scanner, camera or waiting. Key
 * presses are events on a bare event target with made-up times, and the camera library is replaced
 * by two spies, so a test decides when the camera opens, fails or sees a code. Globals and spies
 * are set anew for each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ToastMessage } from '#kit/toasts/notify';
import { isProductNumber } from '#shared/rules/productNumbers';
import { createCameraScan, listenForKeyboardWedgeScans } from './index';

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be hoisted with it.
 */
const camera = vi.hoisted(() => ({ open: vi.fn(), stop: vi.fn() }));
vi.mock('@zxing/browser', () => ({
  BarcodeFormat: { 4: 'CODE_128' },
  BrowserMultiFormatReader: class {
    decodeFromVideoDevice = camera.open;
  },
}));

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget());
  // An empty object will do, as the scan only asks whether `mediaDevices` is there.
  vi.stubGlobal('navigator', { mediaDevices: {} });
});
afterEach(() => vi.unstubAllGlobals());

describe('a scanner that types', () => {
  /** Presses keys. After each number, the next one comes so many milliseconds after the one before. */
  const press = (keys: readonly (string | number)[]) => {
    // The times are counted up and never waited for. With '3', 300, '1', 10, '0' the keys come 10,
    // 310 and 320 ms after the start.
    let [time, gap] = [performance.now(), 10];
    for (const key of keys) {
      if (typeof key === 'number') gap = key;
      else {
        time += gap;
        window.dispatchEvent(
          Object.defineProperties(new Event('keydown'), {
            key: { value: key.replace('Ctrl+', '') },
            ctrlKey: { value: key.startsWith('Ctrl+') },
            timeStamp: { value: time },
          }),
        );
      }
    }
  };
  const EAN = '8964000123456';
  // Each row has a name, the keys, and one string for each call of the listener. A space within a
  // string parts several readings of one call: '3', a pause of 300 ms and then 1002 gives both
  // 1002 and 31002.
  it.each<[string, (string | number)[], string[]]>([
    ['a fast code', [...EAN, 'Enter'], [EAN]],
    ['a slow scanner', [40, ...'1250', 'Enter'], ['1250']],
    ['capital letters', ['Shift', 'A', 'Shift', 'B', '1', 'Enter'], ['AB1']],
    ['a person’s typing', [200, ...EAN, 'Enter'], []],
    ['a quick hand', [35, ...'125', 'Enter', ...'125', 200, 'Enter'], []],
    ['a key for three zeros', [...'5', 200, '0', 5, '0', '0', 200, 'Enter'], []],
    ['a late Enter', [...EAN, 300, 'Enter'], [EAN]],
    ['two characters', ['1', '2', 'Enter'], []],
    ['a quantity before it', ['3', 300, '1', 10, ...'002', 'Enter'], ['1002 31002']],
    ['a pause between fast keys', [...'89640', 90, '0', 10, ...'0000016', 'Enter'], ['8964000000016']],
    ['pauses near its end', [...'89640', 90, '0', 10, '1', 90, '2', 'Enter'], ['89640012']],
    [
      'a quick shortcut and steps between fields',
      ['Ctrl+d', '1', '0', '0', 'Tab', 'Enter', 'Ctrl+d', '1', '0', 'Enter'],
      [],
    ],
    ['a correction', [...'1002', 'Backspace', 'Enter'], []],
    ['two codes in a row', [...'111', 'Enter', ...'222', 'Enter'], ['111', '222']],
  ])('%s', (_name, keys, codes) => {
    const heard: string[] = [];
    const end = listenForKeyboardWedgeScans((scans) => heard.push(scans.map(({ code }) => code).join(' ')));
    press(keys);
    // The same keys are pressed again after the end, and must add nothing to what was heard.
    end();
    press(keys);
    expect(heard).toEqual(codes);
  });
});

it('knows product numbers by their last digit', () => {
  // The first two differ only in the check digit. Weighing their first twelve digits by 1 and 3 in
  // turn gives 89, so a last digit of 1 completes the ten and 2 doesn't.
  const numbers = ['4006381333931', '4006381333932', '036000291452', '96385074', '03001234567', '150', 'ABCDEFGH'];
  expect(numbers.filter(isProductNumber)).toEqual(['4006381333931', '036000291452', '96385074']);
});

describe('a camera', () => {
  const video = {} as HTMLVideoElement;
  // Has just the two methods that the camera code calls on a result; 4 is the one format that the
  // mocked library can name.
  const seen = (text: string) => ({ getText: () => text, getBarcodeFormat: () => 4 });
  const open = () => {
    const [codes, toasts]: [string[], ToastMessage[]] = [[], []];
    return {
      codes,
      toasts,
      scan: createCameraScan(
        (code) => codes.push(code),
        (toast) => toasts.push(toast),
      ),
    };
  };
  beforeEach(() => {
    // The spies are shared by the whole file, so calls and a rejection from one test would
    // otherwise reach the next.
    camera.open.mockReset().mockResolvedValue({ stop: camera.stop });
    camera.stop.mockReset();
  });

  it('reads one code for each start, and lets go of the camera', async () => {
    const { codes, scan } = open();
    await scan.scanWithCamera();
    scan.attach(video);
    // `attach` doesn't wait for the reader, which is loaded first, so the call comes a little
    // later.
    await vi.waitFor(() => expect(camera.open).toHaveBeenCalledOnce());
    const [, , onFrame] = camera.open.mock.calls[0] ?? [];
    // A frame without a code is passed over, the first 123 ends the reading, and the second finds
    // it ended.
    for (const frame of [undefined, seen('123'), seen('123')]) onFrame(frame);
    // What React does when the overlay goes. The reading has ended by then, so the camera must not
    // be stopped a second time.
    scan.attach(null);
    await vi.waitFor(() => expect(camera.stop).toHaveBeenCalledOnce());
    expect([codes, scan.isOpen()]).toEqual([['123'], false]);
  });

  it('lets go of a camera that opens after the cashier cancelled', async () => {
    const { codes, scan } = open();
    await scan.scanWithCamera();
    scan.attach(video);
    // Nothing can be stopped yet, so this only marks the reading as ended; the camera is stopped
    // as soon as it has opened.
    scan.stopScanner();
    await vi.waitFor(() => expect(camera.stop).toHaveBeenCalledOnce());
    // Even a frame that still arrives after that gives no code.
    camera.open.mock.calls[0]?.[2](seen('123'));
    expect(codes).toEqual([]);
  });

  it('says what is missing', async () => {
    const { toasts, scan } = open();
    camera.open.mockRejectedValue(new Error('NotAllowedError'));
    await scan.scanWithCamera();
    scan.attach(video);
    await vi.waitFor(() =>
      expect(toasts).toMatchObject([
        { title: 'Camera access denied', body: 'Allow camera permission to scan barcodes' },
      ]),
    );
    expect(scan.isOpen()).toBe(false);
    vi.stubGlobal('navigator', {});
    await scan.scanWithCamera();
    expect([toasts.at(-1)?.title, scan.isOpen()]).toEqual(['Camera unavailable', false]);
  });

  it('is the phone’s own on a phone', async () => {
    const scanner = {
      // Anything but "granted" makes the scan ask for permission, so the answer to the request
      // decides here.
      checkPermissions: async () => ({ camera: 'prompt' }),
      requestPermissions: vi.fn(async () => ({ camera: 'denied' })),
      scan: async () => ({ barcodes: [{ rawValue: '55', format: 'EAN' }] }),
    };
    vi.stubGlobal('isPhoneShell', true);
    vi.stubGlobal('phonePlugins', { BarcodeScanner: scanner });
    const { codes, toasts, scan } = open();
    await scan.scanWithCamera();
    // The reason thrown by the phone's scan is shown, not the general sentence about the camera.
    expect(toasts).toMatchObject([{ title: 'Camera access denied', body: 'Camera permission denied' }]);
    scanner.requestPermissions.mockResolvedValue({ camera: 'granted' });
    await scan.scanWithCamera();
    expect(codes).toEqual(['55']);
  });
});
