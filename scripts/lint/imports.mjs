// What a file imports, as the compiler finds it: imports of types and those that load on first use count too.
import { relative, sep } from 'node:path';
import ts from 'typescript';
import { ROOT } from '../install.mjs';

const { config } = ts.readConfigFile(`${ROOT}tsconfig.json`, ts.sys.readFile);

/** The compiler's options and the files that it checks, as they are now. */
export const readProject = () => ts.parseJsonConfigFileContent(config, ts.sys, ROOT);

const { options } = readProject();

/** The names that layers are imported by, each with its folder: "#shared" and "src/shared". */
export const LAYER_NAMES = Object.entries(options.paths)
  .filter(([name]) => name.endsWith('/*'))
  .map(([name, [folder]]) => ({ name: name.slice(0, -2), folder: inProject(ROOT + folder.slice(0, -2)) }));

/** A path from the project's folder, with the same slashes on every system. */
export function inProject(path) {
  return relative(ROOT, path).replaceAll(sep, '/');
}

/** The project's own modules that a text imports: how each is written, where in the text, and which file it is. */
export function importsIn(text, filename) {
  return ts.preProcessFile(text).importedFiles.flatMap(({ fileName: written, pos }) => {
    if (!/^[.#]/.test(written)) return [];
    const found = ts.resolveModuleName(written, filename, options, ts.sys).resolvedModule;
    const range = [pos + 1, pos + 1 + written.length];
    return found ? [{ written, range, target: inProject(found.resolvedFileName) }] : [];
  });
}

/** A range of the text as ESLint takes it in a report. */
export const placeOf = (sourceCode, [start, end]) => ({
  start: sourceCode.getLocFromIndex(start),
  end: sourceCode.getLocFromIndex(end),
});
