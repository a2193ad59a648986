/*
 * Copies the project into a temporary folder whose parent is full of unreadable configuration and
 * modules, then runs the real build there. It passes only if the build never trips over what lies
 * above the project.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const ROOT = join(import.meta.dirname, '..');

test('builds below a folder in which others have left broken files', () => {
  const above = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(above, { recursive: true }));
  const project = join(above, 'tavo');
  for (const name of [
    'src',
    'renderer',
    'scripts',
    'package.json',
    'package-lock.json',
    'tsconfig.json',
    'vite.config.ts',
  ])
    cpSync(join(ROOT, name), join(project, name), { recursive: true });
  symlinkSync(join(ROOT, 'node_modules'), join(project, 'node_modules'), 'junction');
  // This path mirrors the project's own src/main, so an import looked up as a package could land
  // here.
  mkdirSync(join(above, 'node_modules', 'src', 'main'), { recursive: true });
  for (const name of [
    'package.json',
    'tsconfig.json',
    '.pnp.cjs',
    'node_modules/zod.js',
    'node_modules/src/main/index.ts',
  ])
    writeFileSync(join(above, name), '{');
  // Throws when the build exits with an error, which fails the test before the files are looked
  // for.
  execFileSync(process.execPath, ['scripts/build.mjs'], { cwd: project, stdio: 'inherit' });
  expect(['host/main.js', 'renderer/index.html'].map((name) => existsSync(join(project, 'dist', name)))).toEqual([
    true,
    true,
  ]);
}, 120_000);
