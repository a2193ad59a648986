// Restores an archive into a data folder, and prints when it begins and how it ended. The test kills it on the way, or
// limits the size of its files.
import { writeSync } from 'node:fs';
import { messageOf } from '#basics/errors';
import { startComputer } from './testComputer';

const [folder = '', filePath = ''] = process.argv.slice(2);
const { restore } = await startComputer(folder);
writeSync(1, 'begins');
// The archive is another shop's, which would first be asked about.
await restore({ filePath }, 'undo').then(
  () => writeSync(1, ' done'),
  (error: unknown) => writeSync(1, ` failed: ${messageOf(error)}`),
);
process.exit();
