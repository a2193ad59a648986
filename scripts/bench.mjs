import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(['node_modules/tsx/dist/cli.mjs', 'bench/run.ts', ...process.argv.slice(2)]);
