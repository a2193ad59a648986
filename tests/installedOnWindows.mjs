// Loaded before the built program. Makes its updater believe that it runs on Windows, and notes the installer's start
// instead of running it.
import childProcess from 'node:child_process';
import { appendFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';

const { platform } = process;
// Only the updater gets the false answer.
Object.defineProperty(process, 'platform', {
  get: () => (/\bopenUpdates\b/.test(new Error().stack) ? 'win32' : platform),
});

const { spawn } = childProcess;
childProcess.spawn = (command, ...rest) => {
  if (!command.endsWith('tavo-setup.exe')) return spawn(command, ...rest);
  appendFileSync(join(process.env.TAVO_DATA_DIR, 'installers.txt'), `${command}\n`);
  return { unref() {} };
};
syncBuiltinESMExports();
