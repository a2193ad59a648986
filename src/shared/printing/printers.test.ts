/*
 * Follows a typed printer address through tidying and then checking, as both steps together decide
 * what is accepted.
 */
import { expect, test } from 'vitest';
import { addressProblem, typedAddress, type ConnectionType } from './printers';

// A network address without a port gets 9100, and Urdu digits become Latin ones.
test.each<[ConnectionType, string, string | undefined]>([
  ['network', '192.168.1.50', '192.168.1.50:9100'],
  ['network', ' 192.168.1.50:9101 ', '192.168.1.50:9101'],
  ['network', '192.168.1.50 9100', undefined],
  ['network', '۱۹۲.۱۶۸.۱.۵۰', '192.168.1.50:9100'],
  ['network', '192,168,1,50', undefined],
  ['network', '\\\\office\\epson', undefined],
  ['network', '', undefined],
  ['serial', 'COM3 ', 'COM3'],
])('a %s printer typed as "%s" is at %s', (connectionType, address, expected) => {
  const typed = { name: 'Till', connectionType, address: typedAddress({ name: 'Till', connectionType, address }) };
  // A refused address counts as undefined, whatever tidying made of it.
  expect(addressProblem(typed) ? undefined : typed.address).toBe(expected);
});
