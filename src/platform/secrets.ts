import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto';
import { readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { AsyncEntry } from '@napi-rs/keyring';
import { z } from 'zod';
import { SerialQueue } from '#basics/serialQueue';
import { JsonFile, ifThere, writeFileWhole } from './files';

/** Passwords and other secrets that people type, kept encrypted. */
export interface Secrets {
  get(name: string): Promise<string | undefined>;
  set(name: string, value: string): Promise<void>;
  delete(name: string): Promise<void>;
  /** Changes several in one writing: all or none. */
  edit(change: (values: Map<string, string>) => void): Promise<void>;
  /** All of them by name, in one reading. */
  all(): Promise<ReadonlyMap<string, string>>;
}

/** The system's keyring, which opens with the user's login. */
export interface Keyring {
  read(account: string): Promise<string | undefined>;
  write(account: string, secret: string): Promise<void>;
}

/** Long enough for a person to unlock the keyring. */
const KEYRING_LIMIT_MS = 60_000;

/** `id` names the key in the keyring; without one the key lies in a file beside this one. */
const VAULT = z.object({ id: z.string().optional().catch(undefined), sealed: z.string() });
type Vault = z.infer<typeof VAULT>;

type Values = Map<string, string>;
/** Answers whether it has changed anything. */
type Edit = (values: Values) => boolean;

/**
 * One encrypted file in `folder`, with its key in the system's keyring, or without one in a file beside it. What can't
 * be decrypted fails with a sentence, and is put aside when the next secret is stored.
 */
export function openSecrets({
  folder,
  service,
  keyring: unlimited = systemKeyring(service),
}: {
  folder: string;
  service: string;
  keyring?: Keyring;
}): Secrets {
  const keyring = withLimit(unlimited);
  const path = join(folder, 'secrets.json');
  const keyPath = join(folder, 'secrets.key');
  const file = new JsonFile<Vault | undefined>(path, (stored) => {
    const vault = VAULT.optional().safeParse(stored);
    if (!vault.success) throw damaged(path);
    return vault.data;
  });
  // A cache of the keys, because a keyring may ask the user each time.
  const keys = new Map<string | undefined, Buffer>();

  const keyOf = async ({ id }: Vault): Promise<Buffer> => {
    const known = keys.get(id);
    if (known) return known;
    const text = await (id === undefined ? ifThere(readFile(keyPath, 'utf8')) : readFromKeyring(keyring, id));
    const key = Buffer.from(text ?? '', 'base64');
    if (key.length !== 32) throw damaged(path);
    keys.set(id, key);
    return key;
  };
  const makeKey = async (): Promise<{ id?: string; key: Buffer }> => {
    const key = randomBytes(32);
    const text = key.toString('base64');
    const id = randomUUID();
    try {
      await keyring.write(id, text);
      // Some keyrings accept a key and lose it, so it is read back.
      if ((await keyring.read(id)) === text) return { id, key };
    } catch {
      // There is no keyring, or nobody unlocked it.
    }
    await writeFileWhole(keyPath, text);
    return { key };
  };

  const open = async (vault: Vault | undefined): Promise<Values> =>
    vault ? unseal(vault.sealed, await keyOf(vault), path) : new Map();
  const readings = new SerialQueue();
  let latest: Vault | undefined;
  /** All who ask during a reading share the next, as the threads for files are few, and a sign-in needs them, too. */
  const read = async (): Promise<Values> => {
    await readings.runLatest(async () => void (latest = await file.read().catch(sayDamaged)));
    return open(latest);
  };
  const write = async (edits: readonly Edit[]): Promise<void> => {
    const written = file.change(async (vault) => {
      const values = await open(vault);
      if (!edits.map((edit) => edit(values)).some(Boolean)) return undefined;
      const { id, key } = vault ? { id: vault.id, key: await keyOf(vault) } : await makeKey();
      keys.set(id, key);
      return { id, sealed: seal(values, key) };
    });
    await written.catch(sayDamaged);
  };
  const writings = new SerialQueue();
  let waiting: Edit[] = [];
  const writeWaiting = async (): Promise<void> => {
    const edits = waiting;
    waiting = [];
    await write(edits).catch(async (error: unknown) => {
      if (!(error instanceof DamagedSecrets)) throw error;
      // The key first: without it the file still counts as damaged, should this end halfway.
      await putAside(keyPath);
      await putAside(path);
      keys.clear();
      await write(edits);
    });
  };
  /** What is changed during a writing is written at once after it: whoever changes thousands keeps nobody waiting. */
  const change = (edit: Edit): Promise<void> => {
    waiting.push(edit);
    return writings.runLatest(writeWaiting);
  };
  const sayDamaged = (error: unknown): never => {
    throw error instanceof SyntaxError ? damaged(path) : error;
  };

  return {
    get: async (name) => (await read()).get(name),
    set: (name, value) => change((values) => values.set(name, value).size > 0),
    delete: (name) => change((values) => values.delete(name)),
    edit: (edit) =>
      change((values) => {
        edit(values);
        return true;
      }),
    all: read,
  };
}

function systemKeyring(service: string): Keyring {
  // The other store that Linux has forgets everything when the computer restarts.
  const entry = (account: string): AsyncEntry =>
    new AsyncEntry(service, account, { linux: { store: 'secret-service' } });
  return {
    read: async (account) => (await entry(account).getPassword()) ?? undefined,
    write: (account, secret) => entry(account).setPassword(secret),
  };
}

/** A keyring that hangs fails. It is asked one thing at a time, as each open question holds a thread. */
function withLimit(keyring: Keyring): Keyring {
  const queue = new SerialQueue();
  const ask = <T>(question: () => Promise<T>): Promise<T> =>
    new Promise((done, fail) => {
      let isLate = false;
      const timer = setTimeout(() => {
        isLate = true;
        fail(new Error("The system's keyring doesn't answer."));
      }, KEYRING_LIMIT_MS);
      void queue.run(async () => {
        try {
          if (!isLate) done(await question());
        } catch (error) {
          fail(error);
        }
        clearTimeout(timer);
      });
    });
  return {
    read: (account) => ask(() => keyring.read(account)),
    write: (account, secret) => ask(() => keyring.write(account, secret)),
  };
}

/** AES-GCM: 12 bytes to start from, 16 that prove the content, then the content. */
function seal(values: Values, key: Buffer): string {
  const start = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', key, start);
  const content = Buffer.concat([cipher.update(JSON.stringify(Object.fromEntries(values)), 'utf8'), cipher.final()]);
  return Buffer.concat([start, cipher.getAuthTag(), content]).toString('base64');
}

function unseal(sealed: string, key: Buffer, path: string): Values {
  const bytes = Buffer.from(sealed, 'base64');
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12), { authTagLength: 16 }).setAuthTag(
      bytes.subarray(12, 28),
    );
    const content = Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
    return new Map(Object.entries(JSON.parse(content) as Record<string, string>));
  } catch {
    throw damaged(path);
  }
}

class DamagedSecrets extends Error {}

const damaged = (path: string): Error =>
  new DamagedSecrets(
    `The stored passwords can't be read: their file ${path} or its key is damaged or missing. Put both back from a copy, or enter the passwords again.`,
  );

const putAside = (path: string): Promise<void> => ifThere(rename(path, `${path}.damaged`));

async function readFromKeyring(keyring: Keyring, id: string): Promise<string | undefined> {
  try {
    return await keyring.read(id);
  } catch (cause) {
    throw new Error(
      "The system's keyring, which protects the stored passwords, doesn't open. Unlock it and try again.",
      { cause },
    );
  }
}
