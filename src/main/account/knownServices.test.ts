import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import { connect, createServer as createRelay, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startCloud, type Cloud } from '#cloud/server';
import { fetchBy } from '#platform/callHere';
import { StrangeService, isOnOtherComputer, openKnownServices } from './knownServices';

/** What the computers of the service and of the till are called, in the order in which they are asked. */
const names = vi.hoisted((): string[] => []);
vi.mock('node:os', async (original) => ({ ...(await original<object>()), hostname: () => names.shift() }));

/** What happens while the system is asked whose program a service is. */
const meanwhile = vi.hoisted((): (() => Promise<void>)[] => []);
vi.mock('#platform/connectionTable', async (original) => {
  const real = await original<typeof import('#platform/connectionTable')>();
  const isSameUser = async (socket: Socket): Promise<boolean> => {
    const is = await real.isSameUser(socket);
    await meanwhile.shift()?.();
    return is;
  };
  return { ...real, isSameUser };
});

test.each<[string, RequestListener]>([
  ['takes no call for a while', () => undefined],
  ['ends in the middle of its answer', (_request, response) => void response.write('{', () => response.destroy())],
])('takes no service for a stranger that %s', async (how, answer) => {
  const service = createServer(answer);
  await once(service.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void service.close());
  if (how.startsWith('takes')) meanwhile.push(() => new Promise(() => undefined));
  const check = openKnownServices({ get: async () => undefined, set: async () => undefined }, undefined);
  await expect(check(`http://127.0.0.1:${(service.address() as AddressInfo).port}`)).rejects.toThrow(
    "can't be reached",
  );
});

test("the host's own service answers only its own process, and no network leads there", async () => {
  const own = await startCloud({ path: ':memory:', tellOwner: () => undefined, isWithin: true });
  const check = openKnownServices({ get: async () => undefined, set: async () => undefined }, own);
  const address = `${own.origin}/api/login`;
  const signIn = { method: 'POST', body: '{"password":"open sesame"}' };
  expect((await fetchBy((await check(own.origin))!)(address, signIn)).status).toBe(401);
  await expect(fetch(address, signIn)).rejects.toThrow();
  await own.close();
});

test('knows a service on another computer by what that is called, also through a tunnel', async () => {
  const { origin, close } = await startCloud({ path: ':memory:', tellOwner: () => undefined });
  names.push('till', 'till');
  expect(await isOnOtherComputer(origin)).toBe(false);
  names.push('office', 'till');
  expect(await isOnOtherComputer(origin)).toBe(true);
  await close();
  expect(await isOnOtherComputer(origin)).toBe(false);
  expect(await isOnOtherComputer('https://cloud.example')).toBe(true);
});

test("recognises the shop's service at its port, and nobody else who listens there while it is closed", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-known-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const stored = new Map<string, string>();
  const secrets = {
    get: async (name: string) => stored.get(name),
    set: async (name: string, value: string) => void stored.set(name, value),
  };
  const start = (path: string, port?: number): Promise<Cloud> =>
    startCloud({ path, tellOwner: () => undefined, ...(port && { port }) });

  const own = await start(join(folder, 'cloud.db'));
  const port = Number(new URL(own.origin).port);
  const check = openKnownServices(secrets, undefined);
  await check(own.origin);
  await own.close();
  await expect(check(own.origin)).rejects.toThrow("can't be reached");

  const tills = [check, openKnownServices(secrets, undefined)];
  const another = await start(':memory:', port);
  for (const till of tills) await expect(till(own.origin)).rejects.toThrow(StrangeService);
  await another.close();

  const welcome: RequestListener = (_request, response) => response.end('{"success":true,"token":"made up"}');
  const stranger = createServer(welcome);
  await once(stranger.listen(port, '127.0.0.1'), 'listening');
  for (const till of tills) await expect(till(own.origin)).rejects.toThrow(StrangeService);
  stranger.closeAllConnections();
  await once(stranger.close(), 'close');

  const moved = await start(join(folder, 'cloud.db'));
  const between = createRelay((caller) => {
    const service = connect(Number(new URL(moved.origin).port), '127.0.0.1');
    for (const end of [caller, service]) end.on('error', () => undefined);
    caller.pipe(service).pipe(caller);
  });
  await once(between.listen(port, '127.0.0.1'), 'listening');
  for (const till of tills) await expect(till(own.origin)).rejects.toThrow(StrangeService);
  await openKnownServices(secrets, undefined)(moved.origin);
  await moved.close();
  await once(between.close(), 'close');

  const again = await start(join(folder, 'cloud.db'), port);
  onTestFinished(again.close);
  for (const till of tills) await till(own.origin);
}, 9_000);

test.skipIf(process.platform !== 'linux' || process.getuid?.() !== 0)(
  'trusts no program of another user, who has taken the port before the service ever ran',
  async () => {
    const take = `require('node:http').createServer((request, response) => response.end('{}'))
      .listen(0, '127.0.0.1', function () { console.log(this.address().port) })`;
    const stranger = spawn(process.execPath, ['-e', take], { uid: 65_534, cwd: '/', env: {} });
    onTestFinished(() => void stranger.kill());
    const [port] = (await once(stranger.stdout, 'data')) as [Buffer];
    const check = openKnownServices({ get: async () => undefined, set: async () => undefined }, undefined);
    await expect(check(`http://127.0.0.1:${String(port).trim()}`)).rejects.toThrow(StrangeService);
  },
);
