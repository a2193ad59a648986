import { ensureInstalled, runTool } from './install.mjs';

ensureInstalled();
runTool('tsx/dist/cli.mjs', ['bench/run.ts', ...process.argv.slice(2)]);
