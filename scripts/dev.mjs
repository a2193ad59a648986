// Runs the program from its sources: the screens reload as you edit, and the host starts again when its own code
// changes.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(
  ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', 'src/main/index.ts', ...process.argv.slice(2)],
  {
    env: { ...process.env, TAVO_DEV: '1' },
  },
);
