// From the sources, since a build would take the screens' files away from under a program that is running.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(['--import', 'tsx', 'src/main/account/resetPassword.ts', ...process.argv.slice(2)]);
