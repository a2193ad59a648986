// Runs the program from its sources: the screens reload as you edit, and the host starts again when its own code
// changes. Options go to the host's Node, as in `npm run dev -- --inspect`.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(
  ['node_modules/tsx/dist/cli.mjs', 'watch', '--clear-screen=false', ...process.argv.slice(2), 'src/main/index.ts'],
  {
    env: { ...process.env, TAVO_DEV: '1' },
  },
);
