import { createPrivateKey, createPublicKey, generateKeyPairSync, sign, verify } from 'node:crypto';
import { hostname } from 'node:os';
import { text, type Endpoint } from './endpoint';
import type { CloudStore } from './store';

/**
 * The service proves who it is with a key pair, another one at each port. Whoever has two shops may start the other one's in its
 * place, and a program that has taken its port could pass all on to its next one.
 */
export const IDENTITY_SCHEMA = 'CREATE TABLE IF NOT EXISTS identity (private_key TEXT NOT NULL, port INTEGER);';

const PATH = '/api/identity';

export const IDENTITY_ENDPOINTS: Endpoint[] = [
  {
    method: 'GET',
    path: PATH,
    needs: 'anybody',
    run({ store, query, port }) {
      const key = createPrivateKey(privateKeyOf(store, port));
      return {
        key: createPublicKey(key).export({ type: 'spki', format: 'pem' }),
        signature: sign(null, signedFor(text(query.get('question'))), key).toString('base64'),
        // A till may reach the service through a tunnel, and has to know whether its books go with this computer.
        computer: hostname(),
      };
    },
  },
];

export const identityPath = (question: string): string => `${PATH}?question=${question}`;

/** Whether the answer to this question comes from the owner of the key. */
export function isSigned(question: string, key: string, signature: string): boolean {
  try {
    return verify(null, signedFor(question), createPublicKey(key), Buffer.from(signature, 'base64'));
  } catch {
    return false;
  }
}

const signedFor = (question: string): Buffer => Buffer.from(`TAVO service ${question}`);

function privateKeyOf(store: CloudStore, port: number): string {
  // Earlier versions had one key, by which the tills know the service at the port that it has.
  store.prepare('UPDATE identity SET port = ? WHERE port IS NULL').run(port);
  const stored = store.prepare<[number], string>('SELECT private_key FROM identity WHERE port = ?').pluck().get(port);
  if (stored) return stored;
  const { privateKey } = generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
  store.prepare('INSERT INTO identity VALUES (?, ?)').run(privateKey, port);
  return privateKey;
}
