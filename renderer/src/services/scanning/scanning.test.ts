import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ToastMessage } from '#kit/toasts/notify';
import { createCameraScan, listenForKeyboardWedgeScans } from './index';
import { isProductNumber, looksScanned } from './takers';

const camera = vi.hoisted(() => ({ open: vi.fn(), stop: vi.fn() }));
vi.mock('@zxing/browser', () => ({
  BarcodeFormat: { 4: 'CODE_128' },
  BrowserMultiFormatReader: class {
    decodeFromVideoDevice = camera.open;
  },
}));

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { mediaDevices: {} });
});
afterEach(() => vi.unstubAllGlobals());

describe('a scanner that types', () => {
  /** Presses keys, each so many milliseconds after the one before. */
  const press = (keys: readonly string[], gap: number, lastGap = gap) => {
    let time = performance.now();
    for (const [place, key] of keys.entries()) {
      time += place === keys.length - 1 ? lastGap : gap;
      window.dispatchEvent(
        Object.defineProperties(new Event('keydown'), {
          key: { value: key.replace('Ctrl+', '') },
          ctrlKey: { value: key.startsWith('Ctrl+') },
          timeStamp: { value: time },
        }),
      );
    }
  };
  it.each<[string, string[], number, number, string[]]>([
    ['a fast code', [...'8964000123456', 'Enter'], 10, 10, ['8964000123456']],
    ['capital letters', ['Shift', 'A', 'Shift', 'B', '1', 'Enter'], 10, 10, ['AB1']],
    ['a person’s typing', [...'8964000123456', 'Enter'], 200, 200, []],
    ['a late Enter', [...'8964000123456', 'Enter'], 10, 51, []],
    ['two characters', ['1', '2', 'Enter'], 10, 10, []],
    [
      'a quick shortcut and steps between fields',
      ['Ctrl+d', '1', '0', '0', 'Tab', 'Enter', 'Ctrl+d', '1', '0', 'Enter'],
      10,
      10,
      [],
    ],
    ['two codes in a row', [...'111', 'Enter', ...'222', 'Enter'], 10, 10, ['111', '222']],
  ])('%s', (_name, keys, gap, lastGap, codes) => {
    const heard: string[] = [];
    const end = listenForKeyboardWedgeScans((code) => heard.push(code));
    press(keys, gap, lastGap);
    end();
    press(keys, gap, lastGap);
    expect(heard).toEqual(codes);
  });
});

it('knows product numbers by their last digit', () => {
  const numbers = ['4006381333931', '4006381333932', '036000291452', '96385074', '03001234567', '150', 'ABCDEFGH'];
  expect(numbers.filter(isProductNumber)).toEqual(['4006381333931', '036000291452', '96385074']);
});

it('tells the codes of any label from the words of a name', () => {
  const texts = ['8964000123', 'AB-1234', 'Marker', '500ml', 'Rice 5 kg', 'PREMIUM-GIZMO'];
  expect(texts.filter(looksScanned)).toEqual(['8964000123', 'AB-1234']);
});

describe('a camera', () => {
  const video = {} as HTMLVideoElement;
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
    camera.open.mockReset().mockResolvedValue({ stop: camera.stop });
    camera.stop.mockReset();
  });

  it('reads one code for each start, and lets go of the camera', async () => {
    const { codes, scan } = open();
    await scan.scanWithCamera();
    scan.attach(video);
    await vi.waitFor(() => expect(camera.open).toHaveBeenCalledOnce());
    const [, , onFrame] = camera.open.mock.calls[0] ?? [];
    for (const frame of [undefined, seen('123'), seen('123')]) onFrame(frame);
    scan.attach(null);
    await vi.waitFor(() => expect(camera.stop).toHaveBeenCalledOnce());
    expect([codes, scan.isOpen()]).toEqual([['123'], false]);
  });

  it('lets go of a camera that opens after the cashier cancelled', async () => {
    const { codes, scan } = open();
    await scan.scanWithCamera();
    scan.attach(video);
    scan.stopScanner();
    await vi.waitFor(() => expect(camera.stop).toHaveBeenCalledOnce());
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
      checkPermissions: async () => ({ camera: 'prompt' }),
      requestPermissions: vi.fn(async () => ({ camera: 'denied' })),
      scan: async () => ({ barcodes: [{ rawValue: '55', format: 'EAN' }] }),
    };
    vi.stubGlobal('isPhoneShell', true);
    vi.stubGlobal('phonePlugins', { BarcodeScanner: scanner });
    const { codes, toasts, scan } = open();
    await scan.scanWithCamera();
    expect(toasts).toMatchObject([{ title: 'Camera access denied', body: 'Camera permission denied' }]);
    scanner.requestPermissions.mockResolvedValue({ camera: 'granted' });
    await scan.scanWithCamera();
    expect(codes).toEqual(['55']);
  });
});
