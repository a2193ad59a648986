import { createHash, generateKeyPairSync, sign } from 'node:crypto';

type Content = Uint8Array | string;

/** A value as certificates write it: its kind, its length, and what it consists of. */
function value(kind: number, ...parts: Content[]): Buffer {
  const content = Buffer.concat(parts.map((part) => Buffer.from(part)));
  const { length } = content;
  const digits = length < 256 ? [length] : [length >> 8, length & 255];
  return Buffer.concat([Buffer.from([kind, ...(length < 128 ? [] : [0x80 + digits.length]), ...digits]), content]);
}

const list = (...parts: Buffer[]): Buffer => value(0x30, ...parts);
const objectId = (hex: string): Buffer => value(0x06, Buffer.from(hex, 'hex'));
const time = (digits: string): Buffer => value(0x18, `${digits}Z`);

/**
 * A certificate that this program makes for itself at each start, with its key. `pin` is how a browser is told that it belongs
 * to the program: nobody else has the key, so nobody else can answer in its place. A browser is content with any certificate
 * that is sent along, so others must never be shown this one: the server hangs up on them before.
 */
export function newCertificate(): { cert: string; key: string; pin: string } {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const ofKey = publicKey.export({ type: 'spki', format: 'der' });
  const ecdsaWithSha256 = list(objectId('2a8648ce3d040302'));
  const name = list(value(0x31, list(objectId('550403'), value(0x0c, 'TAVO'))));
  // The clock of a shop's computer may be years off.
  const lifetime = list(time('20000101000000'), time('99991231235959'));
  const number = value(0x02, Buffer.from([1]));
  const said = list(number, ecdsaWithSha256, name, lifetime, name, ofKey);
  const signed = list(said, ecdsaWithSha256, value(0x03, Buffer.from([0]), sign('sha256', said, privateKey)));
  return {
    cert: `-----BEGIN CERTIFICATE-----\n${signed.toString('base64')}\n-----END CERTIFICATE-----\n`,
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
    pin: createHash('sha256').update(ofKey).digest('base64'),
  };
}
