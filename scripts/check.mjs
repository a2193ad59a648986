// Runs all that judges the code side by side, and prints what each has to say when it is done.
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync } from 'node:fs';
import { ROOT, ensureInstalled } from './install.mjs';

ensureInstalled();
const CACHES = '.cache/check';
const project = hashOfProject();
const cache = `${CACHES}/${project}`;
if (!existsSync(ROOT + cache)) rmSync(ROOT + CACHES, { recursive: true, force: true });
mkdirSync(ROOT + cache, { recursive: true });

const byContent = ['--cache', '--cache-strategy', 'content', '--cache-location'];
const KNIP = ['knip/bin/knip.js', '--no-progress', '--cache', '--cache-location', `${cache}/knip`];
const TOOLS = {
  types: ['typescript/bin/tsc'],
  lint: ['eslint/bin/eslint.js', '.', '--max-warnings', '0', ...byContent, `${cache}/lint`],
  format: ['prettier/bin/prettier.cjs', '--check', '.', '--log-level', 'warn', ...byContent, '.cache/format'],
  'unused code': KNIP,
  'code that only tests use': [...KNIP, '--production'],
};

const running = Object.entries(TOOLS).map(([name, [tool, ...args]]) =>
  start(name, `${ROOT}node_modules/${tool}`, args),
);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    for (const { child } of running) child.kill();
    process.exit(1);
  });
}
const passed = await Promise.all(running.map(({ done }) => done));
// Somebody edited meanwhile, so the verdicts belong to neither state.
if (hashOfProject() !== project) rmSync(ROOT + cache, { recursive: true, force: true });
process.exitCode = passed.every(Boolean) ? 0 : 1;

function start(name, file, args) {
  const env = process.stdout.isTTY ? { ...process.env, FORCE_COLOR: '1' } : process.env;
  const child = spawn(process.execPath, [file, ...args], { cwd: ROOT, env, stdio: ['ignore', 'pipe', 'pipe'] });
  const said = [];
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (chunk) => said.push(chunk));
  const done = new Promise((resolve) => {
    child.on('close', (code, signal) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${name}${signal ? `: ended by ${signal}` : ''}`);
      process.stdout.write(Buffer.concat(said));
      resolve(code === 0);
    });
  });
  return { child, done };
}

/**
 * The tools keep their verdict on a file until it changes. But lint also judges whom it imports and what stands beside
 * it, and both ask where an import leads. So what they keep counts only while every name, every import and the rules
 * themselves are the same.
 */
function hashOfProject() {
  const hash = createHash('sha256');
  const read = (folder) => {
    for (const entry of readdirSync(ROOT + folder, { withFileTypes: true })) {
      const path = folder + entry.name;
      if (/^(\.git|\.cache|node_modules|dist)$/.test(path)) continue;
      hash.update(`\n${path}\n`);
      if (entry.isDirectory()) read(`${path}/`);
      else if (/\.(m?js|tsx?|json)$/.test(path)) hash.update(whatOthersSee(path));
    }
  };
  read('');
  return hash.digest('hex').slice(0, 16);
}

function whatOthersSee(path) {
  const text = readFileSync(ROOT + path, 'utf8');
  const isRule = path.startsWith('scripts/lint/') || !path.includes('/');
  // Every import of an own module is a text that begins so. Some others do too, which does no harm.
  return isRule ? text : (text.match(/['"`][.#][^'"`\n]*/g) ?? []).join();
}
