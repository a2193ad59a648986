import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { basename } from 'node:path';
import type { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import sirv from 'sirv';

interface Pages {
  pages(request: IncomingMessage, response: ServerResponse): void;
  onServer?: (server: Server) => void;
  contentPolicy?: string;
}

/**
 * The folders that the development server may read from. Anybody on this computer can ask it for files, so a data
 * folder inside the project must not be among them.
 */
const SOURCES = ['.', '../src', '../node_modules'];

/** The screens' files: as they were built, or fresh from their sources while somebody works on them. */
export async function servePages(isDevelopment: boolean): Promise<Pages> {
  if (!isDevelopment) {
    const built = builtPages(fileURLToPath(new URL('../renderer', import.meta.url)));
    return { pages: (request, response) => void built(request, response) };
  }
  const { createServer } = await import('vite');
  let attach: (server: Server) => void = () => undefined;
  const server = new Promise<Server>((done) => (attach = done));
  const starting = server.then((httpServer) =>
    createServer({
      server: { middlewareMode: true, hmr: { server: httpServer }, fs: { allow: SOURCES } },
      clearScreen: false,
    }),
  );
  return {
    pages: (request, response) => void starting.then((vite) => vite.middlewares(request, response)),
    onServer: attach,
    // The development server puts scripts of its own into the page.
    contentPolicy: '',
  };
}

/**
 * Built files get new names with each build, so they can be cached for good. The page itself can't: after an update it
 * would ask for files that are gone.
 */
export function builtPages(folder: string) {
  const files = sirv(folder, {
    // All screens are one page. sirv could find that by itself, but the way in which it tells their addresses from those of
    // files takes hours for an address with many dots.
    onNoMatch(request, response) {
      const [path = ''] = (request.url ?? '').split('?');
      if (path === '/' || basename(path).includes('.')) return void response.writeHead(404).end();
      request.url = '/';
      files(request, response);
    },
    // Makes sirv look at the disk for each request. A build beside a running program replaces the files, and a list
    // made at the start would be wrong.
    dev: true,
    setHeaders: (response, path) =>
      void response.setHeader(
        'cache-control',
        path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
      ),
  });
  return (request: IncomingMessage, response: ServerResponse) => {
    // No screen asks for a piece of a file, and a piece that ends before it begins would end the whole program.
    delete request.headers.range;
    // sirv leaves a file open whose reader has gone.
    response.once('pipe', (file: Readable) => {
      const { socket } = request;
      const end = (): void => void file.destroy();
      if (socket.destroyed) return end();
      socket.once('close', end);
      file.once('close', () => socket.off('close', end));
    });
    files(request, response);
  };
}
