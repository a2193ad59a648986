import { execFile } from 'node:child_process';
import { constants, lstatSync, statSync, type Dirent, type Stats } from 'node:fs';
import { chmod, lstat, mkdir, open, opendir, readFile, readlink, rename, rm, stat } from 'node:fs/promises';
import { userInfo } from 'node:os';
import { dirname, isAbsolute, join, resolve, sep } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { codeOf } from '#basics/errors';
import { isDoneWithin } from '#basics/isDoneWithin';
import { SerialQueue } from '#basics/serialQueue';

/**
 * Writes a file whole or not at all, and makes missing folders. While it is being written, only the latest content waits: a file that
 * changes by the thousand is written a few times.
 */
export function writeFileWhole(path: string, data: string | Uint8Array): Promise<void> {
  const target = resolve(path);
  return queue.runLatest(() => replaceFile(target, data), target);
}

export function writeJsonFile(path: string, value: unknown): Promise<void> {
  const text = JSON.stringify(value);
  // The blanks are for people. In long lists they would take many times the room.
  return writeFileWhole(path, text.length < 100_000 ? JSON.stringify(value, null, 2) : text);
}

/** The file exists, but its content can't be read. */
export class DamagedFile extends SyntaxError {
  override readonly name = 'DamagedFile';

  constructor(path: string, cause: unknown) {
    super(`The file ${path} is damaged. Put it back from a copy, or remove it to start with a new one.`, { cause });
  }
}

/** For reading in any folder: another user may have put a pipe into a shared one, and reading that would never end. */
export const WITHOUT_WAITING = { flag: constants.O_RDONLY | constants.O_NONBLOCK };

/** Answers undefined when there is no such file, and fails when there is one that can't be read or parsed. */
export async function readJsonFile(path: string): Promise<unknown> {
  const text = await ifThere(readFile(path, { encoding: 'utf8', ...WITHOUT_WAITING }));
  if (text === undefined) return undefined;
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch (error) {
    throw new DamagedFile(path, error);
  }
}

/** A file that is read afresh for every operation. Its changes are applied one after another. */
export class JsonFile<T> {
  private readonly key: string;

  /** `parse` turns what the file holds, or undefined for a missing file, into a value. */
  constructor(
    readonly path: string,
    private readonly parse: (stored: unknown) => T,
  ) {
    this.key = `change ${resolve(path)}`;
  }

  async read(): Promise<T> {
    return this.parse(await readJsonFile(this.path));
  }

  /** Writes what `edit` answers, and answers it. When `edit` fails or answers undefined, the file stays as it is. */
  change(edit: (current: T) => T | Promise<T>): Promise<T> {
    return queue.run(async () => {
      const next = await edit(await this.read());
      if (next !== undefined) await writeJsonFile(this.path, next);
      return next;
    }, this.key);
  }
}

/** The rights that new files lacked before `makeNewFilesPrivate`. */
let usualMask: number | undefined;

/** From now on, what this process and those that it starts create is for this user alone. */
export function makeNewFilesPrivate(): void {
  const before = process.umask(0o077);
  usualMask ??= before;
  // Without a graphics card's help a browser draws into memory that every user of the computer can read and change.
  process.env.QT_X11_NO_MITSHM = '1';
}

/** Takes other users' rights from a file or a folder. */
export const makePrivate = (path: string): Promise<void> =>
  stat(path)
    .then(({ mode }) => chmod(path, mode & 0o700))
    .catch(leaveRights);

/** For a program that creates files of the person's own, such as a browser: these get the rights that they always get. */
export const withUsualRights = (command: string, args: readonly string[]): [command: string, args: string[]] =>
  usualMask === undefined || process.platform === 'win32'
    ? [command, [...args]]
    : ['/bin/sh', ['-c', `umask ${usualMask.toString(8)} && exec "$0" "$@"`, command, ...args]];

/** Where Linux puts the sticks and disks that somebody plugs in. An access list lets that user in there, and nobody else. */
export const OWN_DISKS = ['/media', '/run/media'].map((folder) => join(folder, userInfo().username));

const RIGHTS = { read: 0o004, write: 0o002 };

/** The system may make anything, as it can read and change everything. */
export const isAnothers = ({ uid }: Pick<Stats, 'uid'>): boolean => uid !== 0 && uid !== process.getuid?.();

/** Whether a folder is this user's, and nobody else can put another file in the place of one there. */
export function isOwnFolder(path: string): boolean {
  const found = statSync(path, { throwIfNoEntry: false });
  return found !== undefined && !isAnothers(found) && (found.mode & 0o1002) !== 0o002;
}

/** Whether this user listens there, and nobody else can in their place. */
export function isOwnSocket(path: string): boolean {
  const socket = lstatSync(path, { throwIfNoEntry: false });
  return socket !== undefined && !isAnothers(socket) && isOwnFolder(dirname(path));
}

/** Another user may have given it a name that writes over the terminal. */
const readable = (path: string): string => path.replace(/\p{Cc}/gu, '?');

const saysWhose = (path: string): string => `${readable(path)} belongs to another user of this computer`;

/**
 * Why a file or a folder isn't this user's alone, as the beginning of a sentence: another user of this computer has made it, can
 * change what is in it, or can put another one in its place. With `read`, also that they can read it. Undefined when it is. Only
 * Linux tells it of every disk.
 */
export const whyNotOwn = async (path: string, right: keyof typeof RIGHTS = 'write'): Promise<string | undefined> =>
  process.platform === 'linux' ? whyOpen(resolve(path).split(sep), right) : undefined;

/** Goes the way that the system goes: by each link, and up only from where that has led. */
async function whyOpen(steps: readonly string[], right: keyof typeof RIGHTS): Promise<string | undefined> {
  const names = steps.filter((name) => name && name !== '.');
  let [isClosed, isOnOwnDisk] = [false, false];
  let whyAbove: string | undefined;
  for (let place: string = sep; ; place = join(place, names.shift() ?? '')) {
    const found = await ifThere(lstat(place));
    // Whoever makes it first has it.
    if (!found) return whyAbove;
    if (!isOnOwnDisk && isAnothers(found)) return saysWhose(place);
    const above = dirname(place).split(sep);
    if (found.isSymbolicLink()) {
      // Fails where links lead round in a circle.
      await ifThere(stat(place));
      const target = await readlink(place);
      return whyOpen([...(isAbsolute(target) ? [] : above), ...target.split(sep), ...names], right);
    }
    if (names[0] === '..') return whyOpen([...above, ...names.slice(1)], right);
    // Nobody else has ever got in there, and the owners that a disk names may be another computer's.
    isOnOwnDisk ||= OWN_DISKS.includes(place) && (found.mode & 0o007) === 0;
    if (isOnOwnDisk && names.length === 0) return undefined;
    if (isOnOwnDisk) continue;
    // Others may have been in a folder before it was closed to them, so it still counts who has made what lies below.
    const rights: number = isClosed ? 0 : await rightsOfOthers(place, found);
    const open = `Other people who use this computer can change what is in ${readable(place)}`;
    if (names.length === 0) return (rights & RIGHTS[right]) === 0 ? undefined : open;
    // Where each user may only remove what is theirs, nobody can replace the next folder.
    const isSticky = (found.mode & 0o1000) !== 0;
    if ((rights & 0o002) !== 0 && !isSticky) return open;
    isClosed ||= (rights & 0o001) === 0;
    whyAbove = (rights & 0o002) === 0 ? undefined : open;
  }
}

/**
 * The same for what lies in a folder that is this user's alone by now: another user may have made it before, and still have it open.
 * So may what lies in a folder below that others can still get into. `judge` may ask for more.
 */
export async function findTheirs(
  paths: readonly string[],
  judge = async (path: string, found: Stats) => (isAnothers(found) ? saysWhose(path) : undefined),
): Promise<string | undefined> {
  if (process.platform !== 'linux') return undefined;
  for (const path of paths) {
    const entry = await lstat(path).catch(() => undefined);
    // It may lead to a folder that others can change, or what is in it.
    const [found, judgeIt] = entry?.isSymbolicLink()
      ? [await stat(path).catch(() => undefined), (below: string) => whyNotOwn(below)]
      : [entry, judge];
    if (!found) continue;
    const why = await judgeIt(path, found);
    if (why) return why;
    if (!found.isDirectory() || (found.mode & 0o077) === 0) continue;
    for await (const { name } of await opendir(path)) {
      const whyBelow = await findTheirs([join(path, name)], judgeIt);
      if (whyBelow) return whyBelow;
    }
  }
  return undefined;
}

async function rightsOfOthers(path: string, { uid, gid, mode }: Stats): Promise<number> {
  const isAlone = gid === uid && (await hasNoMembers(gid));
  const isGroups = ((mode >> 3) & ~mode & 0o007) !== 0 && (!isAlone || (await hasAccessList(path)));
  return isGroups ? mode | ((mode & 0o070) >> 3) : mode;
}

/** Where an access list lets others in, the group's right says how far, and this shows that there is one. */
const hasAccessList = (path: string): Promise<boolean> =>
  promisify(execFile)('ls', ['-ld', path]).then(
    ({ stdout }) => stdout[10] === '+',
    // Another user may have left no room for one more program.
    () => true,
  );

/** Most systems give each user a group of their own, with the same number. Others can be added to it, or have it as their first. */
async function hasNoMembers(group: number): Promise<boolean> {
  const hasLine = async (path: string, end: string) =>
    new RegExp(`^[^:\\n]*:[^:\\n]*:${end}`, 'm').test(await readFile(path, 'utf8').catch(() => ''));
  if (await hasLine('/etc/group', `${group}:.`)) return false;
  // The system's own accounts can have that of its first user, and nobody signs in with them.
  return group === 0 || !(await hasLine('/etc/passwd', `(?!${group}:)\\d+:${group}:`));
}

/** Some disks have no rights, and nobody can change those of another user's file. Such a file stays as it is. */
const leaveRights = (): void => undefined;

/** Some disks have to wake up first. */
const ANSWERS_WITHIN_MS = 5000;

/** The paths that haven't answered yet. */
const asked = new Map<string, Promise<Stats>>();

/**
 * Looks at a path that may lead to another computer, and fails when that doesn't answer. Until it does, each question holds one of the
 * few threads that Node has for files. So all who ask share one, and meanwhile others go from the top, to where it is silent.
 */
export async function look(path: string): Promise<Stats> {
  const above = dirname(path);
  if (asked.size > 0 && above !== path) await look(above);
  const open = asked.get(path);
  if (open) return open;
  const answer = stat(path).finally(() => asked.delete(path));
  const ended = answer.then(
    () => undefined,
    () => undefined,
  );
  const inTime = isDoneWithin(ANSWERS_WITHIN_MS, ended).then((isDone) => {
    if (isDone) return answer;
    throw new Error(`${path} doesn't answer. Check that its disk or computer is connected, or choose another place.`);
  });
  asked.set(path, inTime);
  return inTime;
}

/** What doesn't answer counts as not connected. */
export const isThere = (path: string): Promise<boolean> =>
  look(path).then(
    () => true,
    () => false,
  );

/** Answers what long work in a folder does, and fails as soon as the folder doesn't answer any more: then the work may never end. */
export async function whileAnswering<T>(folder: string, work: Promise<T>): Promise<T> {
  const watch = new AbortController();
  const silence = async (): Promise<never> => {
    for (;;) {
      await sleep(ANSWERS_WITHIN_MS, undefined, { signal: watch.signal });
      await ifThere(look(folder));
    }
  };
  return Promise.race([work, silence()]).finally(() => watch.abort());
}

/** Node wouldn't end before it has its answer. */
export const isAnswerOpen = (): boolean => asked.size > 0;

/** Where others may write, a folder may hold millions of files. Those that are looked for are among the first, or not there. */
const MOST_READ = 10_000;

/** What is wanted in a folder, among the first so many. */
export async function entriesIn(folder: string, isWanted: (entry: Dirent) => boolean = () => true): Promise<Dirent[]> {
  const entries: Dirent[] = [];
  let left = MOST_READ;
  await look(folder);
  for await (const entry of await opendir(folder)) {
    if (isWanted(entry)) entries.push(entry);
    if (--left === 0) break;
  }
  return entries;
}

export const namesIn = async (...wanted: Parameters<typeof entriesIn>): Promise<string[]> =>
  (await entriesIn(...wanted)).map(({ name }) => name);

export function isMissing(error: unknown): boolean {
  return codeOf(error) === 'ENOENT';
}

/** What some work on a file answers, or undefined when there is none. */
export const ifThere = <T>(work: Promise<T>): Promise<T | undefined> =>
  work.catch((error: unknown) => {
    if (!isMissing(error)) throw error;
    return undefined;
  });

/** Files that can't be written for now, each with the sentence that says why. */
const held = new Map<string, string>();

/** Makes writes to these files fail with `reason`. Resolves when those under way have ended, with what lifts that. */
export async function holdFiles(paths: string[], reason: string): Promise<() => void> {
  const targets = paths.map((path) => resolve(path));
  for (const target of targets) held.set(target, reason);
  await allWritten();
  return () => targets.forEach((target) => held.delete(target));
}

async function replaceFile(target: string, data: string | Uint8Array): Promise<void> {
  const reason = held.get(target);
  if (reason) throw new Error(reason);
  await mkdir(dirname(target), { recursive: true });
  // The name is always the same, so that the next write replaces what a killed one has left behind.
  const partial = `${target}.partial`;
  await rm(partial, { force: true });
  try {
    const file = await open(partial, 'wx', 0o600);
    try {
      // The folder may give others rights to all that is new in it. Not by its name, as that may be another user's link by now.
      await file.chmod(0o600).catch(leaveRights);
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await moveIntoPlace(partial, target);
  } catch (error) {
    await rm(partial, { force: true });
    throw error;
  }
}

/** Renames a flushed file to its final name, also over an existing one. After this a power cut can't undo it. */
export async function moveIntoPlace(from: string, to: string): Promise<void> {
  await renameOver(from, to);
  await syncFolder(dirname(to));
}

/** On Windows a virus scanner or an indexer may hold the old file for a moment. */
async function renameOver(from: string, to: string): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (process.platform !== 'win32' || attempt === 10) throw error;
      await sleep(attempt * 20);
    }
  }
}

/** Makes the new name itself survive a power cut. Windows has no such call for folders. */
export async function syncFolder(path: string): Promise<void> {
  if (process.platform !== 'win32') await flush(path, constants.O_DIRECTORY | constants.O_NONBLOCK);
}

/** Resolves when what others wrote to a file is on the disk. */
export async function flush(path: string, flags: string | number = 'r+'): Promise<void> {
  const file = await open(path, flags);
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

const queue = new SerialQueue();

/** Resolves when every write that has begun has ended, well or not. */
export const allWritten = (): Promise<void> => queue.allEnded();
