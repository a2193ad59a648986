/*
 * Puts `serveOnly` in front of real servers on free local ports and checks who still gets through:
 * a new caller after many connections have been left open, and one who is turned away.
 */
import { Agent, createServer, request } from 'node:http';
import { connect, type AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { serveOnly } from './patientCallers';

test('connections that are left open without a call, or in the middle of one, keep out nobody', async () => {
  const server = createServer((asked, response) => void asked.resume().on('end', () => response.end()));
  serveOnly(server, async () => true);
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const { port } = server.address() as AddressInfo;
  const agents: Agent[] = [];
  onTestFinished(() => {
    for (const agent of agents) agent.destroy();
    server.close();
  });
  const ask = (): Promise<number | undefined> =>
    new Promise((done, fail) => {
      // An agent of its own keeps each connection open and idle after the answer, so the next call
      // can't reuse it.
      const agent = new Agent({ keepAlive: true });
      agents.push(agent);
      const call = request({ host: '127.0.0.1', port, agent }, (answer) =>
        answer.resume().on('end', () => done(answer.statusCode)),
      );
      call.on('error', fail).end();
    });
  for (let caller = 0; caller < 700; caller++) expect(await ask()).toBe(200);
  // With one byte of nine sent, these aren't idle. From the 600th open connection on, only cutting
  // off the oldest makes room.
  for (let caller = 0; caller < 700; caller++) {
    const half = connect({ port, host: '127.0.0.1' }).on('error', () => undefined);
    onTestFinished(() => void half.destroy());
    await new Promise<void>((sent) =>
      half.write('POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 9\r\n\r\n1', () => sent()),
    );
  }
  expect(await ask()).toBe(200);
});

test("whoever isn't welcome keeps no place by not hanging up", async () => {
  const server = createServer();
  serveOnly(server, async () => false);
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => void server.close());
  // `allowHalfOpen` keeps this side open after an ordinary end, which would give "hung up". Only a
  // reset gives ECONNRESET.
  const stranger = connect({ port: (server.address() as AddressInfo).port, host: '127.0.0.1', allowHalfOpen: true });
  const ended = new Promise((done) => stranger.once('error', done).once('end', () => done('hung up')));
  expect(await ended).toMatchObject({ code: 'ECONNRESET' });
});
