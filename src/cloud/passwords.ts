import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { SerialQueue } from '#basics/serialQueue';
import { Refusal } from './endpoint';

export const SHORTEST_PASSWORD = 8;

/** One at a time: anybody on this computer can ask for one, and a till may be selling in the same process. */
const queue = new SerialQueue();
const scryptAsync = promisify<string, Buffer, number, Buffer>(scrypt);
const derive = (password: string, salt: Buffer, length: number): Promise<Buffer> =>
  queue.run(() => scryptAsync(password, salt, length));

/** Salted and slow to guess. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password, salt, 32)).toString('base64')}`;
}

const MOST_STRANGERS = 3;
let strangers = 0;

/** The same for somebody who has no account. Only a few may wait, so that people who sign in needn't wait for them. */
export async function hashStrangersPassword(password: string): Promise<string> {
  if (strangers >= MOST_STRANGERS) throw new Refusal(429, 'Others are registering just now. Try again in a moment.');
  strangers++;
  return hashPassword(password).finally(() => strangers--);
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [salt = '', expected = ''] = hash.split(':').map((part) => Buffer.from(part, 'base64'));
  return (
    expected.length === 32 && timingSafeEqual(await derive(password, Buffer.from(salt), 32), Buffer.from(expected))
  );
}

export const randomToken = (): string => randomBytes(32).toString('base64url');

/** Codes and tokens are stored only as digests, so a copy of the store lets nobody in. */
export const digest = (secret: string): string => createHash('sha256').update(secret).digest('base64');
