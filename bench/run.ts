// Runs the benchmarks and prints a line for each: name, ratio, limit, and the figures behind the ratio. Ends with an
// error when one is over its limit or fails. `npm run bench -- word` runs only those whose name holds the word.
import { readdirSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import unpackBrowser from '../tests/packagedBrowser';
import type { Benchmark, Comparison } from './benchmark';

const folder = fileURLToPath(new URL('.', import.meta.url));
const word = process.argv[2];

await unpackBrowser();
const all: Benchmark[] = [];
for (const file of readdirSync(folder).sort()) {
  if (!file.endsWith('.bench.ts')) continue;
  const { benchmarks } = (await import(pathToFileURL(folder + file).href)) as { benchmarks: Benchmark[] };
  all.push(...benchmarks);
}

// A benchmark that runs only on request needs its whole first word, so that "start" doesn't select it too.
const chosen = all.filter(({ name, onRequest }) =>
  onRequest ? name.startsWith(`${word}:`) : name.includes(word ?? ''),
);
if (chosen.length === 0)
  console.error(`No benchmark has "${word}" in its name:\n${all.map(({ name }) => name).join('\n')}`);

const told = new Set<unknown>();
let failed = chosen.length === 0;
for (const benchmark of chosen) if (!(await holds(benchmark))) failed = true;
process.exit(failed ? 1 : 0);

async function holds({ name, limit, measure }: Benchmark): Promise<boolean> {
  try {
    const result = await measure();
    const ratio = typeof result === 'number' ? result : result.figure / result.against;
    const figures = typeof result === 'number' ? '' : `  (${figuresOf(result)})`;
    console.log(`${name} ${ratio.toFixed(2)} ${limit}${figures}${ratio <= limit ? '' : '  over its limit'}`);
    return ratio <= limit;
  } catch (error) {
    // When a shared run fails, its error is printed only once.
    console.error(`${name} failed`, told.has(error) ? 'with it' : error);
    told.add(error);
    return false;
  }
}

function figuresOf({ figure, against, unit }: Comparison): string {
  return [figure, against].map((value) => `${Math.round(value).toLocaleString('en')} ${unit}`).join(' against ');
}
