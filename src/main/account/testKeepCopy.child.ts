// Keeps a copy in a process of its own, whose disk the test makes small.
import { openConnection } from '../db/connection';
import { databasePath } from '../db/database';
import { keepShop } from './keepCopy';

const [folder = ''] = process.argv.slice(2);
const db = openConnection(databasePath(folder));
try {
  console.log('kept', await keepShop(db, folder, 'amna'));
} catch (error) {
  console.log('failed', error);
}
db.close();
