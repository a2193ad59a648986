import { spawn } from 'node:child_process';
import { ROOT, ensureInstalled } from './install.mjs';

ensureInstalled();
const { ensureBuilt } = await import('./build.mjs');
await ensureBuilt();
const host = spawn(process.execPath, ['--enable-source-maps', `${ROOT}dist/host/main.js`, ...process.argv.slice(2)], { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => host.kill(signal));
host.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 0)));
