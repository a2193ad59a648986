import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)]);
