import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findBrowser } from '#platform/browser';

/** `CHROME_PATH`, else an installed one. A path that names no program fails, instead of testing with another browser. */
export const installedBrowser = (): string | undefined =>
  process.env.CHROME_PATH || findBrowser('pages').executablePath;

/** If this variable is set, the package also unpacks the libraries and fonts that a bare system lacks. */
const BRINGS_LIBRARIES = 'AWS_LAMBDA_JS_RUNTIME';

/**
 * Unpacks the headless browser that comes as a package, for a computer that has none. This happens before all tests,
 * because they run at the same time and might start a browser that is only half unpacked.
 */
export default async function unpackBrowser(): Promise<void> {
  if (installedBrowser()) return;
  // Each test project calls this function, but only the first call has to unpack.
  if (process.env[BRINGS_LIBRARIES]) return;
  // An earlier run may have left a half-unpacked browser.
  for (const name of ['chromium', 'al2023', 'fonts']) rmSync(join(tmpdir(), name), { recursive: true, force: true });
  process.env[BRINGS_LIBRARIES] = 'nodejs20.x';
  const { default: packaged } = await import('@sparticuz/chromium');
  await packaged.executablePath();
}
