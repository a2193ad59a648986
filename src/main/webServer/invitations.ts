import { randomBytes } from 'node:crypto';
import { forgetOldest } from '#basics/forgetOldest';
import type { Clock } from '../clock/clock';

/** The address stays readable in the terminal, so it must not work for long. */
export const INVITATION_LIFE_MS = 15 * 60_000;

/** Tickets that let one browser in: once, and only for a while. */
export function createInvitations(clock: Clock) {
  const paths = new Map<string, string>();
  return {
    /** Answers a ticket that leads to `path`. */
    issue(path: string): string {
      const ticket = randomBytes(24).toString('base64url');
      paths.set(ticket, path);
      forgetOldest(paths);
      clock.after(INVITATION_LIFE_MS, () => paths.delete(ticket));
      return ticket;
    },
    /** Answers where the ticket leads; undefined for one that is made up, used or too old. */
    redeem(ticket: string): string | undefined {
      const path = paths.get(ticket);
      paths.delete(ticket);
      return path;
    },
  };
}
