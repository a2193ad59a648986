import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

function serve(folder: string, port: string) {
  const env = { ...process.env, TAVO_CLOUD_DIR: folder, TAVO_CLOUD_PORT: port };
  const child = spawn(process.execPath, ['--import', 'tsx', 'src/main/account/serveCloud.ts'], { env });
  const ended = once(child, 'close').then(() => child.exitCode);
  onTestFinished(() => void child.kill());
  let shown = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text: Buffer) => (shown += String(text)));
  const shows = (pattern: RegExp) => vi.waitUntil(() => pattern.exec(shown)?.[1], { timeout: 30_000 });
  return { child, ended, shows };
}

test('the service runs alone, once on a port, and has its accounts again after a restart', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-cloud-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const first = serve(folder, '0');
  const port = await first.shows(/API_BASE_URL=http:\/\/127\.0\.0\.1:(\d+) /);
  const post = (path: string, body: object) =>
    fetch(`http://127.0.0.1:${port}/api/${path}`, { method: 'POST', body: JSON.stringify(body) });
  const owner = { username: 'amna', password: 'long enough' };
  const data = { ...owner, name: 'Amna', company: 'Shop', phone: '+92300', email: 'amna@shop.pk' };
  const { registration_key } = (await (await post('signup', { data })).json()) as Record<string, unknown>;
  const otp_code = await first.shows(/(\d{6}) is your code/);
  await post('validate-otp', { data: { otp_code, registration_key } });

  const second = serve(folder, port);
  expect(await second.ended).toBe(1);
  expect(await second.shows(/Port (\d+) is in use/)).toBe(port);

  first.child.kill('SIGINT');
  expect(await first.ended).toBe(0);
  await serve(folder, port).shows(/(API_BASE_URL)/);
  expect((await post('login', owner)).status).toBe(200);

  if (process.platform !== 'linux' || process.getuid?.() !== 0) return;
  // Another user of the computer could keep the owner from signing in at a new till.
  const address = `http://127.0.0.1:${port}/api/identity`;
  const ask = `require('http').get('${address}', () => console.log('heard')).on('error', () => 0).on('close', () => console.log('over'))`;
  expect((await fetch(address)).status).not.toBe(403);
  expect(String(spawnSync(process.execPath, ['-e', ask], { uid: 65_534, cwd: '/', env: {} }).stdout)).toBe('over\n');
}, 90_000);

test.skipIf(process.platform === 'win32')(
  'a folder in which no file for ssh can lie is named, as another user could wait at the port',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tavo-cloud-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const { child, ended, shows } = serve(join(folder, 'long'.repeat(30)), '0');
    expect(await shows(/(a shorter path|ssh -N)/)).toBe('a shorter path');
    child.kill('SIGINT');
    await ended;
  },
);

test.skipIf(process.platform !== 'linux')('nothing starts in a folder that others can write in', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-cloud-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  chmodSync(folder, 0o777);
  const { ended, shows } = serve(folder, '0');
  expect(await shows(/(keep them out|API_BASE_URL)/)).toBe('keep them out');
  expect(await ended).toBe(1);
});
