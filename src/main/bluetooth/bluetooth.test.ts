/*
 * Checks the adapter state and the scan without any Bluetooth hardware. Scripted command outputs
 * stand in for each operating system, and an event emitter plays the radio.
 */
import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import { createLog } from '../log';
import { getAdapterState, type Run } from './adapterState';
import { scanBleDevices } from './bluetooth';

/** A system whose commands print these texts one after another; one without a text fails. */
const system = (...outputs: (string | undefined)[]): Run => {
  const left = [...outputs];
  // An empty text is still an answer, since `??` passes over only undefined. A missing or used-up
  // text rejects like a failed command.
  return async () => left.shift() ?? Promise.reject(new Error('not found'));
};

// The order of the texts is the order of the commands: in the fourth row the radio script fails,
// and the device list then says "Error", which means off.
test.each([
  ['win32', ['Disabled'], 'off'],
  ['win32', ['NONE', ''], 'unsupported'],
  ['win32', ['NONE', 'Error\r\nOK\r\n'], 'on'],
  ['win32', [undefined, 'Error'], 'off'],
  ['win32', [], 'unknown'],
  ['darwin', ['Bluetooth:\n  State: On'], 'on'],
  ['darwin', ['nothing'], 'unsupported'],
  ['linux', ['Powered: no'], 'off'],
  ['linux', [undefined, 'hci0\n Soft blocked: no\n Hard blocked: no'], 'on'],
  ['linux', ['', 'hci0\n Soft blocked: yes\n Hard blocked: no'], 'off'],
  ['linux', [], 'unknown'],
  ['freebsd', [], 'unsupported'],
] as const)('on %s, commands that print %j mean %s', async (platform, outputs, state) => {
  expect(await getAdapterState(createLog([]), system(...outputs), platform)).toBe(state);
});

test('a scan lists each device once with its last name and strength, and stops listening', async () => {
  const radio = Object.assign(new EventEmitter(), {
    startScanningAsync: async () => {
      // Devices are reported while the scan is still starting, so this also needs the listener to
      // be there beforehand.
      for (const rssi of [-80, -60])
        radio.emit('discover', { id: 'a', advertisement: { localName: rssi === -60 ? 'Printer' : undefined }, rssi });
      radio.emit('discover', { id: 'b', advertisement: {}, rssi: -70 });
    },
    stopScanningAsync: () => Promise.reject(new Error('switched off')),
  });
  await expect(scanBleDevices(radio, 1)).rejects.toThrow('switched off');
  radio.stopScanningAsync = () => Promise.resolve(undefined as never);
  expect(await scanBleDevices(radio, 1)).toEqual([
    { id: 'a', name: 'Printer', rssi: -60 },
    { id: 'b', name: null, rssi: -70 },
  ]);
  // Counts after both scans, so the one whose stop failed must have removed its listener too.
  expect(radio.listenerCount('discover')).toBe(0);
  await expect(scanBleDevices(undefined)).rejects.toThrow('serial ports');
});
