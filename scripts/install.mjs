// Installs the packages when they are missing or the lock file has changed, so that every command works on a fresh
// clone.
import { spawn, spawnSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

// Node would take code from the system's folder for temporary files, where any user of the computer can leave it.
process.env.NODE_DISABLE_COMPILE_CACHE = '1';
// What has begun on a disk that falls silent keeps its thread, and with the usual four sales would soon wait for them.
process.env.UV_THREADPOOL_SIZE ??= '16';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** Has Node run no packages but the project's own. */
const WITH_OWN_PACKAGES = ['--import', new URL('ownPackages.mjs', import.meta.url).href];

/** Runs a program in the project folder. When it fails, this process says so, if it was told how, and ends. */
export function run(command, args, { failure, ...options } = {}) {
  const { status, error } = spawnSync(command, args, { cwd: ROOT, stdio: 'inherit', ...options });
  if (error) throw error;
  if (status === 0) return;
  if (failure) console.error(failure);
  process.exit(status ?? 1);
}

/** Runs the command-line program of an installed package. */
export const runTool = (name, args = [], options) =>
  run(process.execPath, [...WITH_OWN_PACKAGES, `${ROOT}node_modules/${name}`, ...args], options);

/** A program that ends with this code asks to be started again. */
const START_AGAIN_CODE = 75;

/** A program that crashes sooner than this would only do it again. */
const SOONEST_CRASH_MS = 10_000;

/**
 * Hands over to another run of Node: who ends this process ends that one, and its exit code is ours. With a door for
 * browsers it is started again behind that, when it asks for it or has crashed, and must quit when it gets the message
 * "quit".
 */
export function becomeNode(args, { door, env = process.env, ...options } = {}) {
  let next;
  let isEnding = false;
  const start = () => {
    const started = performance.now();
    next = spawn(process.execPath, [...WITH_OWN_PACKAGES, ...args], {
      cwd: ROOT,
      stdio: door ? ['inherit', 'inherit', 'inherit', 'ipc'] : 'inherit',
      env: door ? { ...env, START_AGAIN_CODE } : env,
      ...options,
    });
    door?.leadTo(next);
    next.on('exit', (code, signal) => {
      // By SIGTERM it ends itself, when it can't in any other way.
      const hasCrashed =
        door && signal && signal !== 'SIGTERM' && !isEnding && performance.now() - started > SOONEST_CRASH_MS;
      if (hasCrashed) console.error('TAVO has crashed, and starts again.');
      if (hasCrashed || (door && code === START_AGAIN_CODE)) return start();
      process.exit(signal ? 1 : (code ?? 0));
    });
  };
  start();
  const end = (signal) => {
    isEnding = true;
    if (process.platform !== 'win32') next.kill(signal);
    // There `kill` would end it at once, without its last steps. Other commands hear of the key press themselves.
    else if (next.connected) next.send('quit', () => undefined);
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK']) process.on(signal, () => end(signal));
}

/** Runs a program from the sources, since a build would take the screens' files away from under a till that is running. */
export function becomeSource(file, ...args) {
  // What runs them talks through the folder for temporary files, where any user of the computer could listen.
  const TMPDIR = `${ROOT}.cache/tmp`;
  mkdirSync(TMPDIR, { recursive: true });
  becomeNode(['--import', 'tsx', file, ...args], { env: { ...process.env, TMPDIR } });
}

export function ensureInstalled() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(
      `This program needs Node 20.19 or newer; this is ${process.version}. Get a newer one from https://nodejs.org.`,
    );
    process.exit(1);
  }
  // Packages with native code fit one generation of Node only.
  const stamp = `${ROOT}node_modules/.node-abi`;
  const abi = existsSync(stamp) ? readFileSync(stamp, 'utf8') : undefined;
  if ((abi ?? process.versions.modules) !== process.versions.modules || !isComplete()) {
    console.log('Installing packages. This takes a few minutes the first time.');
    // On Windows npm is a script, which only a shell runs. Without a prefix it may obey a package in the folder above.
    const isWindows = process.platform === 'win32';
    const ownPath = `${ROOT}scripts/ownPath.sh`;
    // Not every program that unpacks an archive keeps it executable.
    if (!isWindows) chmodSync(ownPath, 0o755);
    const withOwnPath = isWindows ? [] : [`--script-shell=${ownPath}`];
    run('npm', ['ci', '--prefix=.', '--no-audit', '--no-fund', '--loglevel=error', ...withOwnPath], {
      shell: isWindows,
      env: { ...process.env, NODE_OPTIONS: [process.env.NODE_OPTIONS, WITH_OWN_PACKAGES.join('=')].join(' ') },
      failure:
        '\nThe packages could not be installed; the reason stands above. Check that this computer is on the internet and that its disk has room, then try again.',
    });
  }
  // Node looks for one that couldn't be installed in the folders above, where another user may have put one. It stops at
  // an empty folder.
  const { optionalDependencies } = JSON.parse(readFileSync(`${ROOT}package.json`, 'utf8'));
  for (const name of Object.keys(optionalDependencies)) mkdirSync(`${ROOT}node_modules/${name}`, { recursive: true });
  // Written only when it changes, or a second command that reads it at that moment would find it empty and install anew.
  if (abi !== process.versions.modules) writeFileSync(stamp, process.versions.modules);
}

/** Whether everything that the lock file names is there in its version, whoever installed it. */
function isComplete() {
  const installed = readPackages('node_modules/.package-lock.json');
  return Object.entries(readPackages('package-lock.json')).every(
    ([path, { version, optional }]) =>
      path === '' || installed[path]?.version === version || (optional && !installed[path]),
  );
}

const readPackages = (name) => (existsSync(ROOT + name) ? JSON.parse(readFileSync(ROOT + name, 'utf8')).packages : {});
