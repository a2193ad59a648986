import { startCloud, type Cloud } from '#cloud/server';
import type { Program } from './program';

const PATIENCE_MS = 60_000;

/** The service that tills share, as `npm run cloud` runs it, with what it shows in its terminal. */
export interface Service extends Pick<Program, 'output' | 'said'> {
  cloud: Cloud;
}

export async function startService(): Promise<Service> {
  let output = '';
  const cloud = await startCloud({ path: ':memory:', tellOwner: (title, text) => (output += `${title}: ${text}\n`) });
  return {
    cloud,
    output: () => output,
    async said(pattern, from = 0) {
      for (const deadline = Date.now() + PATIENCE_MS; Date.now() < deadline;) {
        const match = pattern.exec(output.slice(from));
        if (match) return match;
        await new Promise((done) => setTimeout(done, 30));
      }
      throw new Error(`The service never said ${pattern}. It said:\n${output}`);
    },
  };
}
