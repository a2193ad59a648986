// Serves the browser build together with TAVO's own service.
import { becomeNode, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
becomeNode(['--import', 'tsx', 'src/main/browserBuild/serveBrowserBuild.ts']);
