/*
 * Runs the tests once, without watching, and passes on arguments such as a file's name.
 */
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)]);
