/*
 * Checks the installation, then runs the password reset with the arguments given.
 */
import { becomeSource, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeSource('src/main/account/resetPassword.ts', ...process.argv.slice(2));
