// Runs the program from its sources: the screens reload as you edit, and the host starts again when its own code changes.
import { ensureInstalled, runTool } from './install.mjs';

ensureInstalled();
runTool('tsx/dist/cli.mjs', ['watch', '--clear-screen=false', 'src/main/index.ts', ...process.argv.slice(2)], {
  env: { ...process.env, TAVO_DEV: '1' },
});
