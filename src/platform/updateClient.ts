import { spawn } from 'node:child_process';
import { createHash, createPublicKey, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import semver from 'semver';

/** The newest release, as a feed's `latest.json` describes it. */
export interface Release {
  version: string;
  /** The package's address, from the feed's own. */
  file: string;
  size: number;
  sha256: string;
  /** Ed25519 over "version sha256", in base64, so that no old package passes for a new one. */
  signature: string;
  forceUpdate?: boolean | string;
}

export type UpdateClient = ReturnType<typeof createUpdateClient>;

interface Options {
  currentVersion: string;
  /** Base64 of the SPKI form. Without one nothing is ever installed. */
  publicKey: string;
  folder: string;
  runInstaller?: (path: string) => void;
}

const UNSIGNED = "The update isn't signed by the maker of this program, so it was not installed.";
const BROKE_OFF = 'The download broke off. Check the internet connection and try again.';

export function createUpdateClient({ currentVersion, publicKey, folder, runInstaller = startInstaller }: Options) {
  const prove = async (path: string, { version, sha256, signature }: Release): Promise<void> => {
    const isGenuine = isSignedBy(publicKey, `${version} ${sha256}`, signature) && (await hashOf(path)) === sha256;
    if (isGenuine) return;
    await rm(path, { force: true });
    throw new Error(UNSIGNED);
  };

  return {
    /** The newest release of a feed, or undefined when this program is as new. */
    async check(feed: string): Promise<Release | undefined> {
      const response = await ask(feed, 'latest.json', AbortSignal.timeout(30_000));
      if (!response.ok) throw new Error(`The update service answered with ${response.status}. Try again later.`);
      const release = parseRelease(await response.json().catch(() => undefined));
      return semver.gt(release.version, currentVersion) ? release : undefined;
    },

    /** Fetches the package of a release and answers its path, once it has been proved whole and signed. */
    async download(feed: string, release: Release, onProgress: (percent: number) => void): Promise<string> {
      // A release that nobody signed isn't worth a download.
      if (!isSignedBy(publicKey, `${release.version} ${release.sha256}`, release.signature)) throw new Error(UNSIGNED);
      // Files of earlier updates have been installed by now.
      await rm(folder, { recursive: true, force: true });
      await mkdir(folder, { recursive: true });
      const path = join(folder, basename(new URL(release.file, 'file:///').pathname));
      const partial = `${path}.partial`;
      const response = await ask(feed, release.file);
      if (!response.ok || !response.body)
        throw new Error(`The update could not be downloaded (${response.status}). Try again later.`);
      // Opened before anything can fail, as it would else appear after it was removed.
      const file = await open(partial, 'w');
      try {
        await pipeline(
          Readable.from(chunksOf(response.body)),
          countedTo(release.size, onProgress),
          file.createWriteStream(),
        );
        await prove(partial, release);
        await rename(partial, path);
      } catch (error) {
        await rm(partial, { force: true });
        throw error;
      }
      return path;
    },

    /** Proves the package again, and hands it to the system's installer at the end. Answers how to call that off. */
    async installAtExit(path: string, release: Release): Promise<() => void> {
      await prove(path, release);
      const install = (): void => runInstaller(path);
      process.once('exit', install);
      return () => process.off('exit', install);
    },
  };
}

function parseRelease(value: unknown): Release {
  const release = value as Partial<Release> | undefined;
  if (
    !release ||
    !semver.valid(release.version) ||
    !release.file ||
    !release.sha256 ||
    typeof release.size !== 'number'
  ) {
    throw new Error('The update service sent an answer that makes no sense. Try again later.');
  }
  // An unsigned release is passed on with an empty signature, so that the refusal names the real reason.
  return { signature: '', ...release } as Release;
}

function isSignedBy(publicKey: string, text: string, signature: string): boolean {
  if (publicKey === '') return false;
  try {
    const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
    return verify(null, Buffer.from(text), key, Buffer.from(signature, 'base64'));
  } catch {
    return false;
  }
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const part of createReadStream(path) as AsyncIterable<Buffer>) hash.update(part);
  return hash.digest('hex');
}

/** Passes bytes through, tells how far they are, and fails when there are more or fewer than announced. */
function countedTo(size: number, onProgress: (percent: number) => void): Transform {
  let seen = 0;
  return new Transform({
    transform(part: Buffer, _encoding, next) {
      seen += part.length;
      if (seen > size) return next(new Error('The update is larger than announced, so it was not installed.'));
      onProgress((seen / size) * 100);
      next(null, part);
    },
    flush(next) {
      next(seen === size ? null : new Error(BROKE_OFF));
    },
  });
}

async function* chunksOf(body: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = body.getReader();
  const read = () => reader.read().catch((cause: unknown) => Promise.reject(new Error(BROKE_OFF, { cause })));
  for (let part = await read(); !part.done; part = await read()) yield part.value;
}

async function ask(feed: string, name: string, signal?: AbortSignal): Promise<Response> {
  if (feed === '') throw new Error('No update service is set up for this program. Ask whoever installed it.');
  try {
    return await fetch(new URL(name, feed.endsWith('/') ? feed : `${feed}/`), { signal });
  } catch (cause) {
    throw new Error("The update service can't be reached. Check the internet connection and try again.", { cause });
  }
}

/** Installs without questions, and starts the program again afterwards. */
function startInstaller(path: string): void {
  spawn(path, ['/S', '--force-run'], { detached: true, stdio: 'ignore' }).unref();
}
