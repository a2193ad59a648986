// Loaded before the built program. Its updates take this computer for a Windows one, and their installer is noted, not
// run.
import childProcess from 'node:child_process';
import { appendFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';

const { platform } = process;
// All else in the program must go on knowing the real system.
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
