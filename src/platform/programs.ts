import { spawn } from 'node:child_process';
import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, isAbsolute, join, resolve } from 'node:path';
import { isOwnFolder, isOwnSocket, withUsualRights } from './files';

export interface Outcome {
  code: number | null;
  output: string;
  errors: string;
}

interface Options {
  input?: string | Uint8Array;
  env?: Record<string, string>;
  /** "as long as open" is for one that waits for a person, such as a dialog: it closes when this process ends. */
  limit?: number | 'as long as open';
}

const USUAL_LIMIT_MS = 20_000;

/** Runs a program without a shell, and resolves however it ended. Fails when it can't start or takes too long. */
export function runProgram(
  command: string,
  args: readonly string[],
  { input, env, limit = USUAL_LIMIT_MS }: Options = {},
): Promise<Outcome> {
  forgetOldDesktop();
  return new Promise((done, fail) => {
    const child = spawn(command, args, { windowsHide: true, env: { ...process.env, ...env } });
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    child.stdout.on('data', (data: Buffer) => output.push(data));
    child.stderr.on('data', (data: Buffer) => errors.push(data));
    child.once('error', fail);
    if (limit === 'as long as open') {
      const end = (): void => void child.kill();
      process.once('exit', end);
      child.once('close', () => process.off('exit', end));
    } else {
      const giveUp = setTimeout(() => {
        fail(new Error(`${command} has not ended within ${limit / 1000} seconds`));
        child.kill('SIGKILL');
        // Programs that it started may hold these open.
        for (const pipe of [child.stdin, child.stdout, child.stderr]) pipe.destroy();
      }, limit);
      child.once('error', () => clearTimeout(giveUp));
      child.once('close', () => clearTimeout(giveUp));
    }
    child.once('close', (code) =>
      done({ code, output: Buffer.concat(output).toString('utf8'), errors: Buffer.concat(errors).toString('utf8') }),
    );
    // A program may end without reading what it is given; its exit code tells.
    child.stdin.on('error', () => undefined);
    child.stdin.end(input);
  });
}

/** Starts a program that may stay open, such as a browser. Fails when it can't start or ends with an error at once. */
export function startProgram(command: string, args: readonly string[]): Promise<void> {
  forgetOldDesktop();
  return new Promise((done, fail) => {
    const child = spawn(...withUsualRights(command, args), { detached: true, stdio: 'ignore' });
    child.unref();
    const stays = setTimeout(done, 2000);
    child.once('error', fail);
    child.once('exit', (code) => {
      clearTimeout(stays);
      if (code === 0) done();
      else fail(new Error(`${command} ended with ${code}`));
    });
  });
}

/**
 * The desktop can end before this process, or keep its sockets where another user can put theirs. They would hear what programs tell
 * the desktop: with a screen reader's part, all that a window shows.
 */
export function forgetOldDesktop(env: typeof process.env = process.env): void {
  const { XDG_RUNTIME_DIR: folder = '', WAYLAND_DISPLAY: display = '' } = env;
  if (display && !isOwnSocket(resolve(folder, display))) delete env.WAYLAND_DISPLAY;
  for (const name of ['DBUS_SESSION_BUS_ADDRESS', 'AT_SPI_BUS_ADDRESS']) {
    // Whoever comes first has a name without a file.
    const [, path = ''] = /^unix:path=([^,;]+)/.exec(env[name] ?? '') ?? [];
    if (env[name] && !isOwnSocket(path)) env[name] = 'disabled:';
  }
  // Programs look there for what they aren't told.
  if (folder && !isOwnFolder(folder)) delete env.XDG_RUNTIME_DIR;
}

/** Where a command lies, or undefined when this computer hasn't got it. */
export function findProgram(name: string, path = process.env.PATH ?? ''): string | undefined {
  return path
    .split(delimiter)
    .filter(isAbsolute)
    .map((folder) => join(folder, name))
    .find(isProgram);
}

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/** Runs a script of Windows' own PowerShell. Values reach it as environment variables, never as part of its text. */
export function runPowerShell(
  script: string,
  values: Record<string, string> = {},
  options: Omit<Options, 'env'> = {},
): Promise<Outcome> {
  // An error that the script doesn't catch comes out as XML.
  const whole = `
    $ErrorActionPreference = 'Stop'
    $ProgressPreference = 'SilentlyContinue'
    [Console]::OutputEncoding = [Text.Encoding]::UTF8
    try {
      ${script}
    } catch {
      [Console]::Error.Write($_.Exception.GetBaseException().Message)
      exit 1
    }`;
  const encoded = Buffer.from(whole, 'utf16le').toString('base64');
  return runProgram(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-STA', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded],
    { ...options, env: values },
  );
}

/** Runs a JavaScript function of (application, values) on a Mac. Null when cancelled, undefined when it fails. */
export async function runScript(
  script: string,
  values: unknown,
  options: Omit<Options, 'input'> = {},
): Promise<unknown> {
  const program = `function run() {
    const app = Application.currentApplication();
    app.includeStandardAdditions = true;
    return JSON.stringify((${script})(app, ${asciiJson(values)}) ?? true);
  }`;
  // Other users of the computer can read a command line, so the program reads the script from its input.
  const { code, output } = await runProgram('osascript', ['-l', 'JavaScript', '-'], { ...options, input: program });
  return code === 0 ? (JSON.parse(output) as unknown) : undefined;
}

/** JSON without any letter that a program could read in another encoding than it was written in. */
export const asciiJson = (value: unknown): string =>
  JSON.stringify(value).replace(/[^ -~]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`);
