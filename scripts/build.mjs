// Makes what `npm start` serves: the host with what runs in its thread, and the screens as a static page.
// Beside it, in `dist/web`, the screens for a browser without a host.
import { cpSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ROOT, ensureInstalled, runTool } from './install.mjs';

const STAMP = join(ROOT, 'dist', '.built');
const SOURCES = ['src', 'renderer', 'package.json', 'tsconfig.json', 'vite.config.ts', 'scripts/build.mjs'];

const modified = (path) => {
  const stat = statSync(path, { throwIfNoEntry: false });
  if (!stat) return 0;
  if (!stat.isDirectory()) return stat.mtimeMs;
  return Math.max(stat.mtimeMs, ...readdirSync(path).map((name) => modified(join(path, name))));
};

export function build() {
  // A test runner sets another mode, in which the pages would keep what serves development only.
  const env = { ...process.env, NODE_ENV: 'production' };
  for (const part of [['--ssr'], []]) runTool('vite/bin/vite.js', ['build', '--logLevel', 'warn', ...part], { env });
  splitPages();
  writeFileSync(STAMP, '');
}

/** Both builds have the same files but for the page that they begin with. */
function splitPages() {
  const [desktop, web] = ['renderer', 'web'].map((name) => join(ROOT, 'dist', name));
  rmSync(web, { recursive: true, force: true });
  cpSync(desktop, web, { recursive: true });
  rmSync(join(desktop, 'web.html'));
  renameSync(join(web, 'web.html'), join(web, 'index.html'));
  writeFileSync(join(web, 'deployment.json'), '{ "apiBaseUrl": "" }\n');
}

export async function ensureBuilt() {
  const built = modified(STAMP);
  if (built === 0 || SOURCES.some((source) => modified(join(ROOT, source)) > built)) {
    console.log('Building the program.');
    build();
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  ensureInstalled();
  build();
}
