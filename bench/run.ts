// Runs every benchmark and prints a line for each: name, ratio, limit. Ends with an error when a ratio is over its
// limit. `npm run bench -- word` runs only those whose name holds the word.
import { readdirSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Benchmark } from './benchmark';

const folder = fileURLToPath(new URL('.', import.meta.url));
const word = process.argv[2] ?? '';
let failed = false;

for (const file of readdirSync(folder)
  .filter((name) => name.endsWith('.bench.ts'))
  .sort()) {
  const { benchmarks } = (await import(pathToFileURL(folder + file).href)) as { benchmarks: Benchmark[] };
  for (const { name, limit, measure } of benchmarks.filter((benchmark) => benchmark.name.includes(word))) {
    const ratio = await measure();
    const over = !(ratio <= limit);
    failed ||= over;
    console.log(`${name} ${ratio.toFixed(2)} ${limit}${over ? '  over its limit' : ''}`);
  }
}
process.exit(failed ? 1 : 0);
