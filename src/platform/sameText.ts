import { timingSafeEqual } from 'node:crypto';

/** Compares a secret with what somebody sent. How long it takes tells nothing about where the two begin to differ. */
export function isSameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
