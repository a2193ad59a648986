import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export const PACKAGE = Buffer.alloc(300_000, 'a new program');

export interface TestFeed {
  address: string;
  publicKey: string;
  /** The response to each path: a text, a file, or a function that writes the response. */
  files: Record<string, Buffer | string | ((response: ServerResponse) => void)>;
  /** Publishes a release; `patch` changes it after it was signed. */
  publish(version: string, patch?: object): void;
  close(): void;
}

/** Starts an update feed on this computer, with a signing key of its own and no release yet. */
export async function startTestFeed(): Promise<TestFeed> {
  const keys = generateKeyPairSync('ed25519');
  const files: TestFeed['files'] = {};
  const server = createServer((request, response) => {
    const file = files[request.url ?? ''];
    if (file === undefined) response.writeHead(404).end();
    else if (typeof file === 'function') file(response);
    else response.end(file);
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    publicKey: keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    files,
    publish(version, patch = {}) {
      const sha256 = createHash('sha256').update(PACKAGE).digest('hex');
      const signature = sign(null, Buffer.from(`${version} ${sha256}`), keys.privateKey).toString('base64');
      files['/tavo-setup.exe'] = PACKAGE;
      files['/latest.json'] = JSON.stringify({
        version,
        file: 'tavo-setup.exe',
        size: PACKAGE.length,
        sha256,
        signature,
        ...patch,
      });
    },
    close: () => void server.close(),
  };
}
