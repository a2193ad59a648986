import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { fileURLToPath } from 'node:url';
import { CLOUD_PATH } from '#bridge/services';
import type { Deployment } from '#shared/deployment/deployment';
import { builtPages } from '../webServer/pages';
import { passThrough } from '../webServer/passThrough';
import { contentPolicyFor } from '../webServer/webServer';

/** The sign-in button is a script of Google's with a frame of its own. */
const GOOGLE_BUTTON = 'https://accounts.google.com/gsi/';

interface BrowserBuildOptions {
  /** 0 takes any free port. What a browser stores belongs to the address, and so to the port. */
  port: number;
  /** Where the cloud service is. The pages reach it under their own address. */
  cloud: string;
  deployment: Omit<Deployment, 'apiBaseUrl'>;
  framed?: string[];
  /** The folder of the browser build. */
  folder?: string;
}

interface BrowserBuildServer {
  origin: string;
  close(): Promise<void>;
}

/** Serves the browser build on this computer, and only to its own pages. */
export async function startBrowserBuildServer({
  port,
  cloud,
  deployment,
  framed = [],
  folder = fileURLToPath(new URL('../../../dist/web', import.meta.url)),
}: BrowserBuildOptions): Promise<BrowserBuildServer> {
  const pages = builtPages(folder);
  const told: Deployment = { ...deployment, apiBaseUrl: CLOUD_PATH };
  const google = deployment.googleWebClientId ? [GOOGLE_BUTTON] : [];
  const policy = [
    contentPolicyFor([...framed, ...google], true),
    ["script-src 'self' 'wasm-unsafe-eval'", ...google].join(' '),
    ["connect-src 'self'", ...google].join(' '),
  ].join('; ');

  const server = createServer((request, response) => {
    // Another site that is open in the same browser gets nothing.
    const { host, origin: asker = origin } = request.headers;
    if (`http://${host}` !== origin || asker !== origin) return void response.writeHead(403).end();
    response.setHeader('x-content-type-options', 'nosniff');
    // A browser names no origin when another site's page asks for a picture or a script.
    response.setHeader('cross-origin-resource-policy', 'same-origin');
    // Google's button works only when it is told the page's origin.
    response.setHeader('referrer-policy', google.length > 0 ? 'strict-origin-when-cross-origin' : 'no-referrer');
    response.setHeader('content-security-policy', policy);
    if (passThrough(cloud, request, response)) return;
    if (request.url === '/deployment.json')
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(told));
    else pages(request, response);
  });
  const origin = await listen(server, port);
  return {
    origin,
    close: async () => {
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
    },
  };
}

const listen = (server: Server, port: number): Promise<string> =>
  new Promise((done, fail) => {
    server.once('error', fail);
    server.listen(port, '127.0.0.1', () => done(`http://127.0.0.1:${(server.address() as AddressInfo).port}`));
  });
