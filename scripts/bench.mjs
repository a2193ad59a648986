/*
 * Runs the benchmarks on an up-to-date build, and hands its options on.
 */
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['node_modules/tsx/dist/cli.mjs', 'bench/run.ts', ...process.argv.slice(2)]);
