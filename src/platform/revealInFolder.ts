import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { look } from './files';
import { runProgram, startProgram } from './programs';

/** Opens the system's file manager with the file selected. Fails when the file or a file manager is missing. */
export async function revealInFolder(file: string): Promise<void> {
  const path = resolve(file);
  await look(path);
  try {
    if (process.platform === 'win32') await selectInExplorer(path);
    else if (process.platform === 'darwin') await startProgram('open', ['-R', path]);
    else if (!(await selectInFileManager(path))) await startProgram('xdg-open', [dirname(path)]);
  } catch (cause) {
    throw new Error('No file manager on this computer opened the folder.', { cause });
  }
}

/** Its exit code says nothing, and it wants the quotes around the path alone. */
async function selectInExplorer(path: string): Promise<void> {
  const explorer = spawn('explorer.exe', [`/select,"${path}"`], {
    windowsVerbatimArguments: true,
    detached: true,
    stdio: 'ignore',
  });
  explorer.unref();
  await once(explorer, 'spawn');
}

async function selectInFileManager(path: string): Promise<boolean> {
  // A comma would part two files here.
  const url = pathToFileURL(path).href.replaceAll(',', '%2C');
  const target = [
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
  ];
  const { code } = await runProgram('dbus-send', [
    '--session',
    '--print-reply',
    '--reply-timeout=5000',
    ...target,
    `array:string:${url}`,
    'string:',
  ]).catch(() => ({ code: -1 }));
  return code === 0;
}
