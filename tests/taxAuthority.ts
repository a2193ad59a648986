import { createServer, type Server, type ServerResponse } from 'node:http';

/**
 * Starts a tax authority's program, which answers only calls to the name that its own manual gives. It waits for the
 * port, which another test may still use.
 */
export async function listen(port: number, answer: (response: ServerResponse) => void): Promise<Server> {
  const server = createServer((request, response) => {
    if (request.headers.host === `localhost:${port}`) request.resume().on('end', () => answer(response));
    else response.writeHead(404).end();
  });
  for (;;) {
    const problem = await new Promise<Error | undefined>((done) =>
      server.once('error', done).listen(port, '127.0.0.1', () => done(undefined)),
    );
    if (!problem) return server;
    await new Promise((pass) => setTimeout(pass, 500));
  }
}
