// From the sources, since a build would take the screens' files away from under a till that is running.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
becomeNode(['--import', 'tsx', 'src/main/account/serveCloud.ts']);
