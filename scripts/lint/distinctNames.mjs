import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from '../install.mjs';
import { inProject } from './imports.mjs';

/**
 * Windows and macOS don't tell letter cases apart, and an import leaves the ending out: there `./search` may find
 * `Search.tsx` or `Search/index.ts`. So no two modules or folders side by side differ only in case.
 */
export const distinctNames = {
  meta: { messages: { twin: '"{{name}}" and "{{twin}}" are one import on Windows and macOS. Rename one.' } },
  create: ({ filename, report }) => ({
    Program() {
      const names = inProject(filename).split('/');
      names.forEach((name, depth) => {
        const folder = join(ROOT, ...names.slice(0, depth));
        const twin = existsSync(folder) && readdirSync(folder).find((other) => differOnlyInCase(name, other));
        if (twin) report({ loc: { line: 1, column: 0 }, messageId: 'twin', data: { name, twin } });
      });
    },
  }),
};

function differOnlyInCase(...entries) {
  const [one, other] = entries.map((entry) => entry.replace(/\.(m?[jt]sx?|json)$/, ''));
  return one !== other && one.toLowerCase() === other.toLowerCase();
}
