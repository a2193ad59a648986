import { createServer, type Server, type ServerResponse } from 'node:http';

/** An authority's program. Another test may still have its port for a while. */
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
