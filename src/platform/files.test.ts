/*
 * Checks the file layer on real files: each test gets a temporary folder of its own, works in it
 * through the exported functions, and mostly looks at the result with Node's synchronous calls.
 * Tests that give folders to another user run only where `canStartStranger` holds. Some replace
 * `readFile` or `stat` for a while and reset them at the end, because these spies are shared by
 * the whole module.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildSync } from 'esbuild';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import {
  JsonFile,
  OWN_DISKS,
  allWritten,
  findTheirs,
  isThere,
  namesIn,
  readJsonFile,
  whileAnswering,
  whyNotOwn,
  writeFileWhole,
  writeJsonFile,
} from './files';
import { findProgram } from './programs';
import { canStartStranger } from './testStranger';

// Keeps the real functions but wraps them, so that single tests can swap `readFile` and `stat` for
// the code in `files.ts` too.
vi.mock('node:fs/promises', { spy: true });

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test('writes to one path land in the order of the calls and leave nothing beside it', async () => {
  const path = join(folder, 'new', 'a.json');
  // Later texts are shorter: 170,000 characters for 1, but 50,000 for 5. An earlier write that
  // landed last would show at once.
  await Promise.all([1, 2, 3, 4, 5].map((n) => writeFileWhole(path, String(n).repeat(200_000 - n * 30_000))));
  expect(readFileSync(path, 'utf8')).toBe('5'.repeat(50_000));
  expect(readdirSync(join(folder, 'new'))).toEqual(['a.json']);
});

test('of thousands of changes to one file few are written, and the last one stays', async () => {
  const path = join(folder, 'a.json');
  const began = performance.now();
  // While one write runs, each further call replaces the content that waits, and the calls whose
  // content was replaced still have to resolve.
  await Promise.all(Array.from({ length: 50_000 }, (_, n) => writeFileWhole(path, String(n))));
  expect(performance.now() - began).toBeLessThan(2000);
  expect(readFileSync(path, 'utf8')).toBe('49999');
});

test('a failed write keeps the old file', async () => {
  const path = join(folder, 'taken');
  // A file can't be renamed over a folder that holds something, so the write fails at its last
  // step. By then `.partial` exists, and the listing shows that it is removed again.
  mkdirSync(join(path, 'inside'), { recursive: true });
  await expect(writeFileWhole(path, 'x')).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(['taken']);
});

test.skipIf(process.platform === 'win32')('rights are those asked for, also over an old file', async () => {
  const path = join(folder, 'private');
  writeFileSync(path, '');
  chmodSync(path, 0o644);
  await writeFileWhole(path, 'x');
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

const STRANGER = 65_534;

const isOpenToOthers = async (...asked: Parameters<typeof whyNotOwn>) => (await whyNotOwn(...asked)) !== undefined;

test.skipIf(!canStartStranger)(
  'a folder is open to others if they can change it, or put another in its place',
  async () => {
    const place = (...names: string[]) => join(folder, ...names);
    const make = (name: string, mode: number, owner = 0) => {
      mkdirSync(place(name), { recursive: true });
      chmodSync(place(name), mode);
      chownSync(place(name), owner, owner);
    };
    // `mkdtempSync` makes the folder 0o700. Left so, it would count as closed to others, and the
    // rights of what lies below would no longer matter.
    make('.', 0o755);
    make('own', 0o755);
    make('own/group', 0o775);
    make('own/all', 0o777);
    make('own/all/below', 0o700);
    make('own/sticky', 0o1777);
    make('own/sticky/below', 0o755);
    make('own/theirs', 0o755, STRANGER);
    make('home', 0o700);
    make('home/all', 0o777);
    // From when others were still let in.
    make('home/theirs', 0o755, STRANGER);
    make('home/theirs/below', 0o755);
    symlinkSync(place('own'), place('own/all/link'));
    symlinkSync(place('own/all'), place('own/link'));
    chownSync(place('own/group'), 0, STRANGER);
    const open = ['own/group', 'own/all', 'own/all/below', 'own/sticky', 'own/theirs', 'own/all/link', 'own/link'];
    open.push('home/theirs', 'home/theirs/below', 'home/up', 'own/sticky/to come');
    // Leads to where the first link has led, and up from there.
    symlinkSync(place('own/all/below'), place('home/deep'));
    // Taken as mere text this would be `home/to come`, which is closed. By way of the link it is
    // `own/all/to come`, which others can make.
    symlinkSync('deep/../to come', place('home/up'));
    const closed = ['own', 'own/sticky/below', 'home', 'home/all', 'home/to come', 'own/to/come'];
    for (const name of [...open, ...closed])
      expect([name, await isOpenToOthers(place(name))]).toEqual([name, open.includes(name)]);
    const files = { 'own/closed': 0o600, 'own/read': 0o644, 'own/link/replaced': 0o600, 'home/read': 0o755 };
    for (const [name, mode] of Object.entries(files)) writeFileSync(place(name), '', { mode });
    expect(await whyNotOwn(place('own/link/below'))).toContain(`can change what is in ${place('own/all')}`);
    const read = await Promise.all(Object.keys(files).map((name) => isOpenToOthers(place(name), 'read')));
    // The third file is 0o600 itself but lies in `own/all`, where others can replace it. The
    // fourth is 0o755 but sits behind `home`, which is 0o700.
    expect(read).toEqual([false, true, true, false]);
    // The search stops at `home`, since 0o700 keeps others out, and so doesn't report the
    // stranger's `home/theirs`.
    expect(await findTheirs([place('home')])).toBeUndefined();
    expect(await findTheirs([place('home/deep')])).toContain(place('own/all'));
    symlinkSync(place('own/sticky/below'), place('home/linked'));
    expect(await findTheirs([place('home/linked')])).toBeUndefined();
    // What lies behind a link is judged by its rights and not just by its owner: this file belongs
    // to the test's own user, but at 0o666 others can change it.
    writeFileSync(place('own/sticky/below/cloud.db'), '');
    chmodSync(place('own/sticky/below/cloud.db'), 0o666);
    expect(await findTheirs([place('home/linked')])).toContain('cloud.db');
    chmodSync(place('home'), 0o755);
    expect(await findTheirs([place('home')])).toContain(place('home/theirs'));
    make('\u001B[2J', 0o755, STRANGER);
    expect(await whyNotOwn(place('\u001B[2J'))).toContain(place('?[2J belongs'));
  },
);

test.skipIf(!canStartStranger)('a folder is open to whoever has its group as the first or another one', async () => {
  // Group 7001 has no members and 7002 has one. Account 5 has group 0 as its first, which
  // `hasNoMembers` lets pass.
  const accounts: Record<string, string> = {
    '/etc/group': 'amna:x:7001:\nzara:x:7002:ali',
    '/etc/passwd': 'amna:x:7001:7001:\nsync:x:5:0:',
  };
  const { readFile: read } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises');
  vi.mocked(readFile).mockImplementation(async (path, options) => accounts[String(path)] ?? read(path, options));
  const isOpen = (owner: number) => {
    // Without this, a folder of 7001 or 7002 would belong to another user than the running one,
    // and count as open before its group is looked at.
    vi.spyOn(process, 'getuid').mockReturnValue(owner);
    chownSync(folder, owner, owner);
    chmodSync(folder, 0o775);
    return isOpenToOthers(folder);
  };
  expect([await isOpen(7001), await isOpen(7002), await isOpen(0)]).toEqual([false, true, false]);
  accounts['/etc/passwd'] += '\nali:x:7003:7001:';
  expect(await isOpen(7001)).toBe(true);
  vi.mocked(readFile).mockReset();
  vi.restoreAllMocks();
});

test.skipIf(!canStartStranger || !findProgram('setfacl'))(
  'a folder is open to whom an access list lets in',
  async () => {
    chmodSync(folder, 0o755);
    const list = ['-m', `g:${STRANGER}:rwx`];
    for (const mode of [0o1770, 0o1777]) {
      const share = join(folder, `${mode}`);
      mkdirSync(share);
      chmodSync(share, mode);
      // The first folder is made before the share has an access list, the second after. Only the
      // second inherits the default entry, so its 0o770 lets the stranger's group write. The
      // share's sticky bit keeps others from replacing either.
      for (const name of ['own', 'handed down']) {
        mkdirSync(join(share, name));
        chmodSync(join(share, name), 0o770);
        expect([name, await isOpenToOthers(join(share, name))]).toEqual([name, name !== 'own']);
        execFileSync('setfacl', [...list, '-d', ...list, share]);
      }
    }
    const [disks = ''] = OWN_DISKS;
    // A folder that was there before may hold real disks, and the clean-up below would delete it
    // with all its content.
    if (existsSync(disks)) return;
    onTestFinished(() => rmSync(disks, { recursive: true }));
    mkdirSync(join(disks, 'STICK'), { recursive: true });
    chmodSync(disks, 0o750);
    execFileSync('setfacl', ['-m', `u:${STRANGER}:r-x`, disks]);
    // The list lets the stranger into `disks`, but the last digit of its 0o750 gives others
    // nothing. So `whyOpen` takes it for the user's own, and no longer weighs the rights below it.
    expect(await isOpenToOthers(join(disks, 'STICK'), 'read')).toBe(false);
    // Whoever had the stick may have left a link on it.
    symlinkSync('/tmp', join(disks, 'STICK', 'Backups'));
    expect(await isOpenToOthers(join(disks, 'STICK', 'Backups'))).toBe(true);
  },
);

test('a missing JSON file reads as undefined, a broken one fails', async () => {
  expect(await readJsonFile(join(folder, 'none.json'))).toBeUndefined();
  writeFileSync(join(folder, 'broken.json'), '{"a":');
  await expect(readJsonFile(join(folder, 'broken.json'))).rejects.toThrow(SyntaxError);
  await writeJsonFile(join(folder, 'a.json'), { a: [1] });
  expect(readFileSync(join(folder, 'a.json'), 'utf8')).toBe('{\n  "a": [\n    1\n  ]\n}');
});

test('a long file is no longer than what it says', async () => {
  // These 1,000,003 characters are over the limit of 100,000, so they are stored without blanks.
  // Indented they would take 2,500,007.
  const text = `[${'1,'.repeat(500_000)}1]`;
  await writeJsonFile(join(folder, 'a.json'), JSON.parse(text));
  expect(readFileSync(join(folder, 'a.json'))).toHaveLength(text.length);
});

test('changes made at the same time all count, and a failed one changes nothing', async () => {
  const list = new JsonFile(join(folder, 'list.json'), (stored) => (Array.isArray(stored) ? stored.map(Number) : []));
  const numbers = Array.from({ length: 20 }, (_, n) => n);
  const failed = list.change(() => Promise.reject(new Error('no')));
  // Each change reads the file only when its turn comes. If they all read at once, each would
  // start from an empty list and only one number would stay.
  await Promise.all([expect(failed).rejects.toThrow('no'), ...numbers.map((n) => list.change((old) => [...old, n]))]);
  expect(await list.read()).toEqual(numbers);
});

test('whoever ends the program can wait for the writes that nobody waited for', async () => {
  const list = new JsonFile(join(folder, 'list.json'), (stored) => (Array.isArray(stored) ? stored.map(Number) : []));
  for (const n of [1, 2, 3]) void list.change((old) => [...old, n]);
  void writeJsonFile(join(folder, 'settings.json'), {});
  // A change begins its write only after it has read, so this must also cover writes that start
  // later. `read` doesn't queue, and would show a shorter list if the wait ended too early.
  await allWritten();
  expect([await list.read(), readdirSync(folder).sort()]).toEqual([
    [1, 2, 3],
    ['list.json', 'settings.json'],
  ]);
});

test('a process killed in the middle of writes never leaves half a file', async () => {
  const path = join(folder, 'settings.json');
  // As plain JavaScript it starts several times faster.
  const { outputFiles } = buildSync({
    entryPoints: [join(import.meta.dirname, 'files.ts')],
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
  });
  // `n` comes before the long text and `end` after it, so a file cut short wouldn't parse. The
  // message follows the first whole write: from then on there must be a readable file.
  const script = `${outputFiles[0]?.text}
    for (let n = 0; ; n++) {
      await writeJsonFile(process.argv[1], { n, text: 'x'.repeat(300_000), end: n });
      if (n === 0) console.log('writes');
    }
  `;
  for (let round = 0; round < 20; round++) {
    const writer = spawn(process.execPath, ['--input-type=module', '-e', script, path], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(writer.stdout, 'data');
    await new Promise((done) => setTimeout(done, round));
    // After 0 to 19 ms this hits different moments of a write. No process can catch this signal,
    // so `.partial` may stay behind until the next write clears it.
    writer.kill('SIGKILL');
    await once(writer, 'exit');
    expect(await readJsonFile(path)).toMatchObject({ n: expect.any(Number), end: expect.any(Number) });
  }
  await writeJsonFile(path, {});
  expect(readdirSync(folder)).toEqual(['settings.json']);
}, 120_000);

describe('a drive that never answers', () => {
  const drive = () => join(folder, 'nas');
  let questions: string[];
  beforeEach(async () => {
    mkdirSync(join(drive(), 'Backups'), { recursive: true });
    const real = (await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')).stat;
    questions = [];
    vi.mocked(stat).mockImplementation((path) => {
      if (!String(path).startsWith(drive())) return real(path);
      questions.push(String(path));
      return new Promise((done) => (answer = () => done(real(path))));
    });
    // Only these two are faked, as `outcome` needs the real `setInterval` to push the clock on.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  });
  let answer: () => void;
  afterEach(() => {
    vi.useRealTimers();
    vi.mocked(stat).mockReset();
  });
  /** Lets time go on until the question has been given up. */
  const outcome = async <T>(work: Promise<T>): Promise<T> => {
    const ended = work.finally(() => clearInterval(passing));
    // Goes in steps, since one limit may begin only when another is over. The 5000 ms of one
    // question pass in five steps, about 25 ms of real time.
    const passing = setInterval(() => vi.advanceTimersByTime(1000), 5);
    return ended;
  };

  test('counts as not connected, gets one question whoever asks, and is back with its answer', async () => {
    // The drive itself has to be asked about first. From then on the others go down from the top
    // and stop at it, so `Backups` and `Lists` get no question of their own.
    const asked = [drive(), join(drive(), 'Backups'), join(drive(), 'Lists'), drive()];
    expect(await outcome(Promise.all(asked.map(isThere)))).toEqual([false, false, false, false]);
    await expect(namesIn(join(drive(), 'Lists'))).rejects.toThrow(`${drive()} doesn't answer`);
    expect(questions).toEqual([drive()]);
    answer();
    vi.mocked(stat).mockReset();
    await vi.waitFor(async () => expect(await isThere(join(drive(), 'Backups'))).toBe(true));
  });

  test('ends the wait for what was begun there', async () => {
    const endless = new Promise<void>(() => undefined);
    await expect(outcome(whileAnswering(drive(), endless))).rejects.toThrow("doesn't answer");
  });
});
