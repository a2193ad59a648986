import { setTimeout as sleep } from 'node:timers/promises';

const PATIENCE_MS = 180_000;

/** Looks again and again until there is an answer. From outside the page, whose timers rest while it is covered. */
export async function until<Answer>(what: string, look: () => Promise<Answer | undefined | false>): Promise<Answer> {
  for (const deadline = Date.now() + PATIENCE_MS; Date.now() < deadline; await sleep(10)) {
    const answer = await look();
    if (answer !== undefined && answer !== false) return answer;
  }
  throw new Error(`Waited in vain until ${what}.`);
}
