import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findBrowser } from '#platform/browser';

/** `CHROME_PATH`, else an installed one. A path that names no program fails, instead of testing with another browser. */
export const installedBrowser = (): string | undefined =>
  process.env.CHROME_PATH || findBrowser('pages').executablePath;

/** Where this is set, the package brings along the libraries and fonts that a bare system lacks. */
const BRINGS_LIBRARIES = 'AWS_LAMBDA_JS_RUNTIME';

/**
 * Unpacks the headless browser that comes as a package, for a computer that has none. It is done before all tests: they
 * run at the same time, and would start a half of it.
 */
export default async function unpackBrowser(): Promise<void> {
  if (installedBrowser()) return;
  // Each project of the tests asks for it.
  if (process.env[BRINGS_LIBRARIES]) return;
  // What an earlier run left may be a half too.
  for (const name of ['chromium', 'al2023', 'fonts']) rmSync(join(tmpdir(), name), { recursive: true, force: true });
  process.env[BRINGS_LIBRARIES] = 'nodejs20.x';
  const { default: packaged } = await import('@sparticuz/chromium');
  await packaged.executablePath();
}
