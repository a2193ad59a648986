import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

export const SHORTEST_PASSWORD = 8;

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

/** Salted and slow to guess. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}:${(await derive(password, salt, 32)).toString('base64')}`;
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
