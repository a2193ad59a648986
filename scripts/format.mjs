/*
 * Rewrites the whole project in Prettier's style, after installing missing packages.
 */
import { ensureInstalled, runTool } from './install.mjs';

ensureInstalled();
runTool('prettier/bin/prettier.cjs', ['--write', '--log-level', 'warn', '.']);
