import { openDoor } from './door.mjs';
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['--enable-source-maps', 'dist/host/main.js', ...process.argv.slice(2)], { door: await openDoor() });
