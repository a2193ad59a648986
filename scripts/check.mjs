import { ensureInstalled, runTool } from './install.mjs';

ensureInstalled();
runTool('typescript/bin/tsc');
runTool('eslint/bin/eslint.js', ['.', '--max-warnings', '0']);
runTool('prettier/bin/prettier.cjs', ['--check', '.']);
runTool('knip/bin/knip.js');
