import { createServer, type Server, type ServerResponse } from 'node:http';

/** Starts a tax authority's program. It waits for the port, which another test may still use. */
export async function listen(port: number, answer: (response: ServerResponse) => void): Promise<Server> {
  const server = createServer((request, response) => void request.resume().on('end', () => answer(response)));
  for (;;) {
    const problem = await new Promise<Error | undefined>((done) =>
      server.once('error', done).listen(port, '127.0.0.1', () => done(undefined)),
    );
    if (!problem) return server;
    await new Promise((pass) => setTimeout(pass, 500));
  }
}
