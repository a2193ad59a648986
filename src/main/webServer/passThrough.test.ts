import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { expect, onTestFinished, test } from 'vitest';
import { SERVICES } from '#bridge/services';
import { SESSION_SECRET } from '#shared/permissions/signedIn';
import { openTokens } from '../staff/tokens';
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

test("keeps the cloud's tokens from the pages, and puts them in where pages show their stand-ins", async () => {
  const secrets = new Map<string, string>();
  const answer = '{"success":true,"token":"real","user":{"first_name":"آمنہ"}}';
  const heard: (string | undefined)[] = [];
  const service = await serve('127.0.0.1', ({ headers }, response) => {
    heard.push(headers.authorization);
    response.end(answer);
  });
  const address = `http://127.0.0.1:${service}`;
  const seen: string[] = [];
  const startHost = (): Promise<number> => {
    const { hide, tokenOf } = openTokens({ get: async (name) => secrets.get(name) });
    const takeAnswer = async (text: string): Promise<string> => {
      await new Promise((resolve) => setTimeout(resolve, 50));
      seen.push(text);
      return hide(text);
    };
    const addresses = { cloud: address, fiscal: address, salesTax: '' };
    return serve(
      '127.0.0.1',
      (request, response) =>
        void passThrough(addresses, request, response, { check: async () => undefined, takeAnswer, tokenOf }),
    );
  };
  const post = async (host: number, path: string, authorization = ''): Promise<string> => {
    const answered = await fetch(`http://127.0.0.1:${host}${path}`, { method: 'POST', headers: { authorization } });
    return answered.text();
  };

  const host = await startHost();
  const { token, ...others } = JSON.parse(await post(host, `${SERVICES.cloud}/api/login`)) as Record<string, unknown>;
  expect([others, seen]).toEqual([{ success: true, user: { first_name: 'آمنہ' } }, [answer]]);
  expect(token).not.toBe('real');

  secrets.set(SESSION_SECRET, '{"user":{},"token":"real"}');
  for (const running of [host, await startHost()]) {
    heard.length = 0;
    await post(running, `${SERVICES.cloud}/api/tickets`, `Bearer ${String(token)}`);
    await post(running, `${SERVICES.fiscal}/api`, `Bearer ${String(token)}`);
    expect(heard).toEqual(['Bearer real', `Bearer ${String(token)}`]);
  }
});
