import { setTimeout as sleep } from 'node:timers/promises';

export const PATIENCE_MS = 180_000;

/**
 * Calls `look` repeatedly until it has an answer. It runs outside the page, whose timers are slowed down while its
 * window is covered.
 */
export async function until<Answer>(what: string, look: () => Promise<Answer | undefined | false>): Promise<Answer> {
  for (const deadline = Date.now() + PATIENCE_MS; Date.now() < deadline; await sleep(10)) {
    const answer = await look();
    if (answer !== undefined && answer !== false) return answer;
  }
  throw new Error(`Waited in vain until ${what}.`);
}
