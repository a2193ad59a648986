/*
 * Runs serveCloud.ts straight from the sources, once the packages are installed.
 */
import { becomeSource, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeSource('src/main/account/serveCloud.ts');
