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
    /** Where they lead, to a web page by way of a file. */
    opened(): string[] {
      for (const link of this.given())
        if (!followed.has(link)) {
          const [, page] = link.startsWith('/') ? (/href="(.*?)"/.exec(readFileSync(link, 'utf8')) ?? []) : [];
          followed.set(link, decodeURIComponent(page?.replaceAll('&amp;', '&') ?? link));
        }
      return [...followed.values()];
    },
  };
}
