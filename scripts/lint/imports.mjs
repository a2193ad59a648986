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
  const source = ts.createSourceFile(filename, text, ts.ScriptTarget.Latest);
  const imports = [];
  const visit = (node) => {
    const module = moduleNamedBy(node);
    if (module && ts.isStringLiteralLike(module) && /^[.#]/.test(module.text)) {
      const found = ts.resolveModuleName(module.text, filename, options, ts.sys).resolvedModule;
      const range = [module.getStart(source) + 1, module.end - 1];
      if (found) imports.push({ written: module.text, range, target: inProject(found.resolvedFileName) });
    }
    ts.forEachChild(node, visit);
  };
  visit(source);
  return imports;
}

function moduleNamedBy(node) {
  if (ts.isImportDeclaration(node) || ts.isExportDeclaration(node)) return node.moduleSpecifier;
  if (ts.isImportTypeNode(node)) return node.argument.literal;
  const isLateLoad = ts.isCallExpression(node) && node.expression.kind === ts.SyntaxKind.ImportKeyword;
  return isLateLoad ? node.arguments[0] : undefined;
}

/** A range of the text as ESLint takes it in a report. */
export const placeOf = (sourceCode, [start, end]) => ({
  start: sourceCode.getLocFromIndex(start),
  end: sourceCode.getLocFromIndex(end),
});
