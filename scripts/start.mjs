/*
 * Builds the program, opens its door and passes that on to the host, or prints why it can't and
 * exits with 1.
 */
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
/**
 * Imported only here, because the file lies in `dist`, which the build has to fill first.
 */
const { openDoor } = await import(new URL('../dist/host/starterDoor.js', import.meta.url));
const door = await openDoor().catch(({ message }) => {
  console.error(`TAVO can't start. ${message}`);
  process.exit(1);
});
becomeNode(['--enable-source-maps', 'dist/host/main.js', ...process.argv.slice(2)], { door });
