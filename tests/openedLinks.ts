import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Stands in, in a folder of the program's PATH, for the system's program that opens links. */
export function noteLinksIn(folder: string) {
  const [links, refusal] = [join(folder, 'links'), join(folder, 'refuses')];
  writeFileSync(links, '');
  const script = `#!/bin/sh\n[ -e '${refusal}' ] && exit 3\necho "$1" >> '${links}'\n`;
  writeFileSync(join(folder, 'xdg-open'), script, { mode: 0o755 });
  const followed = new Map<string, string>();
  return {
    /** As if no program on the computer opened them, until it is called again. */
    toggle: (): void => (existsSync(refusal) ? rmSync(refusal) : writeFileSync(refusal, '')),
    /** What the program was started with. */
    given: (): string[] => readFileSync(links, 'utf8').split('\n').filter(Boolean),
    /** Where the links have led. */
    async opened(): Promise<string[]> {
      for (const link of this.given())
        if (!followed.has(link)) {
          const answer = link.startsWith('http') ? await fetch(link, { redirect: 'manual' }) : undefined;
          followed.set(link, decodeURIComponent(answer?.headers.get('location') ?? link));
        }
      return [...followed.values()];
    },
  };
}
