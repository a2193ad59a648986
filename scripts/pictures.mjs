// Takes the pictures of the README anew, in a shop that it makes for them.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['node_modules/tsx/dist/cli.mjs', 'tests/takePictures.ts']);
