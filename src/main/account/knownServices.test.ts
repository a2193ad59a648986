import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud, type Cloud } from '#cloud/server';
import { StrangeService, openKnownServices } from './knownServices';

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
  const endless: RequestListener = (_request, response) => {
    const goOn = (): boolean => response.write(' '.repeat(1_000_000), goOn);
    goOn();
  };
  for (const answer of [welcome, endless]) {
    const stranger = createServer(answer);
    await once(stranger.listen(port, '127.0.0.1'), 'listening');
    for (const till of tills) await expect(till(own.origin)).rejects.toThrow(StrangeService);
    stranger.closeAllConnections();
    await once(stranger.close(), 'close');
  }

  const again = await start(join(folder, 'cloud.db'), port);
  onTestFinished(again.close);
  for (const till of tills) await till(own.origin);
}, 9_000);
