import { isPlainObject } from '#shared/settings/merge';
import { setDeployment } from './client';

/** Beside the page. Whoever puts a build without a host on a server writes the service's address there. */
const FILE = '/deployment.json';

/** Reads where the cloud service is. Without the file, it answers at the page's own address. */
export async function readDeployment(): Promise<void> {
  try {
    const stored: unknown = await (await fetch(FILE, { cache: 'no-cache' })).json();
    if (isPlainObject(stored)) setDeployment(stored);
  } catch {
    // A server may answer a missing file with the page itself.
  }
}
