/*
 * Fits an archive from another computer to a shop with other tills and checks the resulting
 * document letters, once with the settings here kept and once with those of the backup taken over.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { HOST_DEFAULTS } from '#shared/settings/defaults';
import { fitToComputer, readArchivedSettings } from './fitToComputer';
import { preparationFolder } from './replaceShop';

test("documents get letters of their own beside another computer's, whichever settings hold", async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'tavo-fit-'));
  mkdirSync(preparationFolder(dataFolder));
  for (const staysAsSet of [true, false]) {
    // Written anew in each round, since fitting overwrites this file. With B in the backup, both
    // rounds must end in capital letters other than B.
    writeFileSync(join(preparationFolder(dataFolder), 'settings.json'), '{"sync": {"series": "B"}}');
    const others = { isForeign: true, hasOtherTills: true, isOwner: true, hasStaff: true };
    await fitToComputer({ ...others, dataFolder, present: HOST_DEFAULTS, staysAsSet });
    const { series } = (await readArchivedSettings(dataFolder))?.sync as { series?: string };
    expect(series).toMatch(/^[A-Z]+$/);
    expect(series).not.toBe('B');
  }
  rmSync(dataFolder, { recursive: true });
});
