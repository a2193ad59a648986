// Opens the database of the folder it is given, and says when it begins and when it is done. The test kills it on the
// way.
import { writeSync } from 'node:fs';
import { initDatabase } from './database';

const log = { info() {}, warn() {} };
writeSync(1, 'begins');
initDatabase(process.argv[2] ?? '', log);
writeSync(1, 'done');
