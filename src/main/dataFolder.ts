import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** Where this shop's data lies: `TAVO_DATA_DIR`, else the system's usual place for a user's programs. */
export function dataFolderOf(
  env: Record<string, string | undefined> = process.env,
  system: NodeJS.Platform = process.platform,
): string {
  if (env.TAVO_DATA_DIR) return resolve(env.TAVO_DATA_DIR);
  if (system === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'TAVO');
  if (system === 'darwin') return join(homedir(), 'Library', 'Application Support', 'TAVO');
  return join(env.XDG_DATA_HOME ?? join(homedir(), '.local', 'share'), 'tavo');
}
