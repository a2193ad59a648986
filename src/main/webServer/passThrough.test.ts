import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { expect, onTestFinished, test } from 'vitest';
import { SERVICES } from '#bridge/services';
import { passThrough } from './passThrough';

async function serve(address: string, answer: RequestListener): Promise<number> {
  const server = createServer(answer).listen(0, address);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

const ownAddresses = Object.values(networkInterfaces()).flatMap((one) => one?.map(({ address }) => address) ?? []);

test.each(['127.0.0.1', '::1'].filter((address) => ownAddresses.includes(address)))(
  'finds a program of this computer that listens on %s, and calls it by the name that people know',
  async (address) => {
    const service = await serve(address, ({ headers }, response) => response.end(headers.host));
    const addresses = { cloud: '', fiscal: `http://localhost:${service}`, salesTax: '' };
    const host = await serve('127.0.0.1', (request, response) => void passThrough(addresses, request, response));
    const answer = await fetch(`http://127.0.0.1:${host}${SERVICES.fiscal}/api`);
    expect(await answer.text()).toBe(`localhost:${service}`);
  },
);

test('shows the host who signed in before the page gets the answer', async () => {
  const answer = '{"success":true,"user":{"first_name":"آمنہ"}}';
  const cloud = await serve('127.0.0.1', (_request, response) => response.end(answer));
  const seen: string[] = [];
  const onSignIn = async (text: string): Promise<void> => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    seen.push(text);
  };
  const addresses = { cloud: `http://127.0.0.1:${cloud}`, fiscal: '', salesTax: '' };
  const host = await serve(
    '127.0.0.1',
    (request, response) => void passThrough(addresses, request, response, onSignIn),
  );
  const post = async (path: string) =>
    (await fetch(`http://127.0.0.1:${host}${SERVICES.cloud}${path}`, { method: 'POST' })).text();
  expect([await post('/api/tickets'), seen]).toEqual([answer, []]);
  expect([await post('/api/login'), seen]).toEqual([answer, [answer]]);
});
