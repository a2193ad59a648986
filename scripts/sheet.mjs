// Makes a sheet with all pages side by side, in light and dark, for whoever changes how the program looks. Without
// another size, such as `npm run sheet -- 1024 768`, it is that of a usual till.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['node_modules/tsx/dist/cli.mjs', 'tests/takeSheet.ts', ...process.argv.slice(2)]);
