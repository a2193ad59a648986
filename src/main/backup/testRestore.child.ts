// Restores an archive into a data folder, and prints when it begins and how it ended. The test kills it on the way, or
// limits the size of its files.
import { writeSync } from 'node:fs';
import { messageOf } from '#basics/errors';
import { startComputer } from './testComputer';

const [folder = '', filePath = ''] = process.argv.slice(2);
const { restore } = await startComputer(folder);
writeSync(1, 'begins');
await restore({ filePath }).then(
  () => writeSync(1, ' done'),
  (error: unknown) => writeSync(1, ` failed: ${messageOf(error)}`),
);
process.exit();
