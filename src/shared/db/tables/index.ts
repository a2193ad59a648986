import { cloud } from './cloud';
import { documents } from './documents';
import { items } from './items';
import { money } from './money';
import { parties } from './parties';
import { program } from './program';

/** Every table that the system works with, as it stands after all migrations. */
export const TABLES = { ...documents, ...money, ...items, ...parties, ...cloud, ...program };
