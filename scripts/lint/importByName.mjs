/*
 * Compares each import's spelling with the layers of both files and reports a mismatch.
 * `importsIn` resolves the import to a file, `layerOf` finds the layer on either side, and the fix
 * writes the expected spelling over the same range.
 */
import { posix } from 'node:path';
import { LAYER_NAMES, importsIn, inProject, placeOf } from './imports.mjs';

/** Another layer is imported by its name and the own one by path, so that an import shows what it crosses. */
export const importByName = {
  meta: {
    fixable: 'code',
    messages: {
      byName: 'Another layer is imported by its name: "{{proper}}".',
      byPath: 'The own layer is imported by path: "{{proper}}".',
    },
  },
  create: ({ filename, sourceCode, report }) => ({
    Program() {
      const file = inProject(filename);
      for (const { written, range, target } of importsIn(sourceCode.text, filename)) {
        const layer = layerOf(target);
        const crosses = layer !== undefined && layer !== layerOf(file);
        // The spelling is right when crossing and a leading "#" go together. A target in no layer
        // doesn't count as crossing, so it is wanted by path.
        if (crosses === written.startsWith('#')) continue;
        const module = target.replace(/(\/index)?\.tsx?$/, '');
        const proper = crosses ? module.replace(layer.folder, layer.name) : pathFrom(file, module);
        report({
          loc: placeOf(sourceCode, range),
          messageId: crosses ? 'byName' : 'byPath',
          data: { proper },
          fix: (fixer) => fixer.replaceTextRange(range, proper),
        });
      }
    },
  }),
};

const layerOf = (file) => LAYER_NAMES.find(({ folder }) => file.startsWith(`${folder}/`));

function pathFrom(file, module) {
  const path = posix.relative(posix.dirname(file), module);
  // `posix.relative` gives "storedSales" for a file alongside, which would be read as a package.
  return path.startsWith('.') ? path : `./${path}`;
}
