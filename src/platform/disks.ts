import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join, parse, resolve } from 'node:path';
import { existsSync } from 'node:fs';
import { runPowerShell, runProgram } from './programs';

/** Whether two folders lie on different disks, so that one outlives the other. Two partitions of one disk don't. */
export async function areOnDifferentDisks(one: string, other: string): Promise<boolean> {
  const diskOf = process.platform === 'win32' ? diskOnWindows : diskByItsDevice;
  const [first, second] = await Promise.all([one, other].map(diskOf));
  return first !== second;
}

async function diskOnWindows(folder: string): Promise<string> {
  const { root } = parse(resolve(folder));
  const { code, output } = await runPowerShell('(Get-Partition -DriveLetter $env:DRIVE).DiskNumber', {
    DRIVE: root.slice(0, 1),
  });
  // Network drives have no partition here.
  return code === 0 ? output.trim() : root;
}

async function diskByItsDevice(folder: string): Promise<string> {
  const { output } = await runProgram('df', ['-P', folder]);
  const source = output.trim().split('\n').at(-1)?.split(' ')[0] ?? '';
  // A Mac's "disk3s5" is a part of "disk3".
  if (process.platform === 'darwin') return source.replace(/(disk\d+)s.*/, '$1');
  if (!source.startsWith('/dev/')) return source;
  let device = await realpath(join('/sys/class/block', basename(await realpath(source)))).catch(() => source);
  // An encrypted or joined volume lies on another one.
  for (let below = await partsOf(device); below !== undefined; below = await partsOf(device))
    device = await realpath(join(device, 'slaves', below));
  return existsSync(join(device, 'partition')) ? dirname(device) : device;
}

const partsOf = async (device: string): Promise<string | undefined> =>
  (await readdir(join(device, 'slaves')).catch(() => []))[0];
