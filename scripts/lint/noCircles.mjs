import { readFileSync } from 'node:fs';
import { importsIn, inProject, placeOf, readProject } from './imports.mjs';

/** Tests and what they are set up with. They may import from anywhere, and are no part of a circle. */
const TEST_FILE = /\.test\.tsx?$|\/test[A-Z]\w*\.ts$/;

/**
 * An editor keeps this module loaded while files change, so what was read of them expires. It lasts this many times as
 * long as the reading took, or a busy machine would do little else.
 */
const LASTS_TIMES = 10;

/**
 * What stands side by side in a folder, files and folders alike, imports one way only. That rules out circles of
 * modules, and also two folders that need each other through different files.
 */
export const noCircles = {
  meta: { messages: { circle: 'This import closes a circle: {{wayBack}}. Move what both sides need below them.' } },
  create: ({ filename, sourceCode, report }) => ({
    Program() {
      const file = inProject(filename);
      if (TEST_FILE.test(file)) return;
      const graph = currentGraph();
      for (const { range, target } of importsIn(sourceCode.text, filename)) {
        const [from, to] = neighboursOf(file, target);
        const steps = findWay(graph, to, from);
        // One wrong import can put a hundred right ones in a circle. The step with the fewest is the one to mend.
        const weight = graph.get(from)?.get(to)?.length ?? 0;
        if (!steps?.every((imports) => imports.length >= weight)) continue;
        const wayBack = steps.map(([first]) => first).join(', ');
        report({ loc: placeOf(sourceCode, range), messageId: 'circle', data: { wayBack } });
      }
    },
  }),
};

/** The two entries of one folder that two files are, or lie in. */
function neighboursOf(file, target) {
  const [one, other] = [file.split('/'), target.split('/')];
  const depth = one.findIndex((name, place) => name !== other[place]) + 1;
  return [one.slice(0, depth).join('/'), other.slice(0, depth).join('/')];
}

/** The shortest way from one neighbour to another, as the imports that make each step. Undefined without a way. */
function findWay(graph, start, end) {
  const ways = new Map([[start, []]]);
  for (const [here, way] of ways) {
    if (here === end) return way;
    for (const [next, imports] of graph.get(here) ?? []) {
      if (!ways.has(next)) ways.set(next, [...way, imports]);
    }
  }
  return undefined;
}

let cached;

function currentGraph() {
  const start = Date.now();
  if (!cached || start > cached.until) {
    const graph = readGraph();
    const end = Date.now();
    cached = { graph, until: end + LASTS_TIMES * (end - start) };
  }
  return cached.graph;
}

/** For each file and folder, the neighbours that it imports, and by which imports. */
function readGraph() {
  const graph = new Map();
  for (const filename of readProject().fileNames) {
    const file = inProject(filename);
    if (TEST_FILE.test(file)) continue;
    for (const { target } of importsIn(readFileSync(filename, 'utf8'), filename)) {
      const [from, to] = neighboursOf(file, target);
      const steps = graph.get(from) ?? new Map();
      graph.set(from, steps.set(to, [...(steps.get(to) ?? []), `${file} imports ${target}`]));
    }
  }
  return graph;
}
