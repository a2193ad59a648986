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

/** What the development server may read, and anybody here ask it for. No data folder may be among these. */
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
 * Built files have new names in each build, so they are cached for good. The page that names them isn't kept at all: with "Back",
 * it would show as it was before somebody came in.
 */
export function builtPages(folder: string) {
  const files = sirv(folder, {
    // All screens are one page. The way in which sirv finds that takes hours for an address with many dots.
    onNoMatch(request, response) {
      const [path = ''] = (request.url ?? '').split('?');
      if (path === '/' || basename(path).includes('.')) return void response.writeHead(404).end();
      request.url = '/';
      files(request, response);
    },
    // Looks at the disk for each request, as a build beside a running program replaces the files.
    dev: true,
    setHeaders: (response, path) =>
      void response.setHeader(
        'cache-control',
        path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-store',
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
