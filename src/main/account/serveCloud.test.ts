/*
 * Starts the shared service as a process of its own and reads its output for the address, the
 * sign-up code and the reason when it fails. The first test takes one account through sign-up, a
 * refused second start, a stop and a restart, while another server holds the TCP port. The second
 * test expects no start at all. The child and the test process share a temporary home, because
 * both look there for the socket file that stands in for the port.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { CallsHere, fetchBy } from '#platform/callHere';

function serve(folder: string, port: number) {
  const env = { ...process.env, HOME: folder, TAVO_CLOUD_DIR: join(folder, 'cloud'), TAVO_CLOUD_PORT: String(port) };
  const child = spawn(process.execPath, ['--import', 'tsx', 'src/main/account/serveCloud.ts'], { env });
  // Listens from the start, so an end that comes before anybody awaits it isn't missed.
  const ended = once(child, 'close').then(() => child.exitCode);
  onTestFinished(() => void child.kill());
  let shown = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text: Buffer) => (shown += String(text)));
  // Searches all output so far, so it also finds what was printed before the call. It answers with
  // the first group of the pattern, or fails after 30 seconds.
  const shows = (pattern: RegExp) => vi.waitUntil(() => pattern.exec(shown)?.[1], { timeout: 30_000 });
  return { child, ended, shows };
}

function makeHome(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-cloud-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The calls of this process look for the socket file under `HOME`, so it must be the same as
  // that of the child.
  vi.stubEnv('HOME', folder);
  onTestFinished(() => void vi.unstubAllEnvs());
  return folder;
}

test.skipIf(process.platform === 'win32')(
  'the service runs alone, once in the place of its port, whoever has that, and has its accounts again after a restart',
  async () => {
    const folder = makeHome();
    // Any user of the computer can take the port first.
    const taker = createServer((call) => call.destroy());
    // Port 0 lets the system pick a free one. `taker` drops every connection, so an answer to the
    // calls below can't have come over this port.
    await once(taker.listen(0, '127.0.0.1'), 'listening');
    onTestFinished(() => void taker.close());
    const { port } = taker.address() as AddressInfo;

    const first = serve(folder, port);
    const address = await first.shows(/API_BASE_URL=(\S+) /);
    const post = (path: string, body: object) =>
      fetchBy(new CallsHere())(`${address}/api/${path}`, { method: 'POST', body: JSON.stringify(body) });
    const owner = { username: 'amna', password: 'long enough' };
    const data = { ...owner, name: 'Amna', company: 'Shop', phone: '+92300', email: 'amna@shop.pk' };
    const { registration_key } = (await (await post('signup', { data })).json()) as Record<string, unknown>;
    // The service tells its codes on the console, so this one is read from there.
    const otp_code = await first.shows(/(\d{6}) is your code/);
    await post('validate-otp', { data: { otp_code, registration_key } });

    const second = serve(folder, port);
    // The TCP port was taken for the first service as well and didn't stop it. What stops the
    // second is the socket file that the first one holds.
    expect(await second.ended).toBe(1);
    expect(await second.shows(/Port (\d+) is in use/)).toBe(String(port));

    first.child.kill('SIGINT');
    expect(await first.ended).toBe(0);
    // Meanwhile nothing goes to who has the port.
    await expect(post('login', owner)).rejects.toMatchObject({ cause: { code: 'ECONNREFUSED' } });
    // The same folder and port again, so the login below works only if the account was kept on
    // disk.
    await serve(folder, port).shows(/(API_BASE_URL)/);
    expect((await post('login', owner)).status).toBe(200);

    // The socket file in the home, and the link to it in the folder of the service.
    for (const file of [`.tavo-${port}.sock`, join('cloud', `service-${port}.sock`)]) {
      const path = join(folder, file);
      // The mask keeps the rights of the group and of others: 0o600 gives 0, but 0o660 would give
      // 0o060. `statSync` follows the link.
      expect(statSync(path).mode & 0o077).toBe(0);
      // As `ssh` brings it to other computers, also by the line that earlier versions showed.
      const relay = createServer((call) => void call.pipe(connect(path)).pipe(call));
      await once(relay.listen(0, '127.0.0.1'), 'listening');
      onTestFinished(() => void relay.close());
      const way = `http://127.0.0.1:${(relay.address() as AddressInfo).port}`;
      // Asks only whether the call is let in through the relay, so any status but 403 will do.
      expect((await fetchBy(new CallsHere())(`${way}/api/deploy-status/1`)).status).not.toBe(403);
    }
  },
  90_000,
);

test.skipIf(process.platform !== 'linux')('nothing starts in a folder that others can write in', async () => {
  const folder = makeHome();
  chmodSync(folder, 0o777);
  const { ended, shows } = serve(folder, 8640);
  // The pattern also matches a successful start, so the test then fails at once instead of waiting
  // for a message that never comes.
  expect(await shows(/(can't have changed|API_BASE_URL)/)).toBe("can't have changed");
  expect(await ended).toBe(1);
});
