/*
 * Sends sample arguments along the way that a call takes and checks what is left of them at the
 * host. The helper packs them, turns them into JSON and back, unpacks them, and has the forms of
 * the channel read them. The first test compares the values that come out, the second the sentence
 * with which a call is refused.
 */
import { expect, test } from 'vitest';
import type { ArgsOf } from './channels';
import { packArgs, unpackArgs } from './protocol';
import { MAKES_NO_SENSE, readSent, type CallChannel } from './sentValues';

/** As the host reads what a page sends. */
const arrived = (channel: CallChannel, ...sent: unknown[]): unknown[] =>
  readSent(channel, unpackArgs(JSON.parse(JSON.stringify(packArgs(sent))) as unknown[]));

const LETTER = 'x'.repeat(50_000);

// The result has one place for each form of the channel, so `files:pick` without arguments gives
// `[undefined]` and `window:close` gives `[]`. JSON makes null of NaN, unpacking makes undefined
// of that, and `orNull` brings null back for `secrets:set`. `toEqual` takes a key that is
// undefined for a missing one, as with `apiKey`.
test.each<[what: string, channel: CallChannel, sent: unknown[], read: unknown[]]>([
  ['nothing at all', 'files:pick', [], [undefined]],
  ['null for what may be missing', 'printing:printTestPage', [null], [undefined]],
  ['null where it says something', 'secrets:set', ['a', null], ['a', null]],
  [
    'null within a record',
    'sync:start',
    [{ token: 't', apiKey: null, cloudBooks: null }],
    [{ token: 't', cloudBooks: null }],
  ],
  [
    'a number that could not be read',
    'erp:write',
    [{ kind: 'deleteItem', id: 1 }, NaN, 'w'],
    [{ kind: 'deleteItem', id: 1 }, undefined, 'w'],
  ],
  [
    'a setting that could not be read',
    'settings:set',
    [{ print: { printerScale: NaN, color: 'red' } }],
    [{ print: { color: 'red' } }],
  ],
  [
    'no word of when the last backup was made',
    'backup:setSettings',
    [{ autoEnabled: true, lastBackupAt: '2027-01-01T09:00:00.000Z', lastBackupResult: 'success' }],
    [{ autoEnabled: true }],
  ],
  ['bytes', 'backup:receive', [null, Uint8Array.of(1)], [null, Uint8Array.of(1)]],
  ['a long letter', 'email:send', [{ to: 'a', subject: 'b', text: LETTER }], [{ to: 'a', subject: 'b', text: LETTER }]],
  [
    'more keys than the host reads',
    'printing:printReceipt',
    [{ id: '1', paper: 80 }, Uint8Array.of(1)],
    [{ id: '1' }, Uint8Array.of(1), undefined],
  ],
  [
    'a field of another write',
    'erp:write',
    [{ kind: 'deleteItem', id: 1, draft: {} }],
    [{ kind: 'deleteItem', id: 1 }, undefined, undefined],
  ],
  ['the event of a click', 'window:close', [{ type: 'click' }], []],
])('takes %s', (_what, channel, sent, read) => expect(arrived(channel, ...sent)).toEqual(read));

test('takes no text that is far too long for its place, and tells whoever may have typed it to shorten it', () => {
  const sale: ArgsOf<'erp:write'>[0] = { kind: 'deleteItem', id: 1 };
  const role = { localId: 'r', name: 'Helper', description: LETTER, permissions: '{}' };
  // `toThrow` looks for a part of the sentence. The write id has 1000 letters where 100 may be,
  // and that limit has no sentence of its own, hence the general one. The link has over 60,000
  // where 50,000 may be.
  for (const [refusal, channel, ...sent] of [
    [MAKES_NO_SENSE, 'erp:write', sale, 1, 'x'.repeat(1000)],
    ['Shorten it', 'customRoles:upsert', role],
    ['Shorten it', 'share:openExternal', `https://wa.me/?text=${'%20'.repeat(20_000)}`],
    ['too long for a receipt printer', 'printing:printReceipt', { id: '1' }, new Uint8Array(3_000_000)],
    ['Shorten it', 'printing:addPrinter', { name: LETTER, connectionType: 'usb', address: '' }],
  ] as const)
    expect(() => arrived(channel, ...sent)).toThrow(refusal);
});
