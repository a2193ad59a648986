import { ensureInstalled, runTool } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
runTool('vitest/vitest.mjs', ['run', ...process.argv.slice(2)]);
