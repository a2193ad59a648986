import { closedTo } from '#shared/erp/readNeeds';
import type { ErpService } from '../erp/erpService';
import type { SignedIn } from './signedIn';

/** Gives the pages only what the role may read. With another role signed in, they load the books anew. */
export async function followRole(
  erp: Pick<ErpService, 'limitTo'>,
  signedIn: Pick<SignedIn, 'rights' | 'onChange'>,
): Promise<void> {
  let closed: ReadonlySet<string> = new Set();
  const follow = async (): Promise<void> => {
    const rights = await signedIn.rights();
    // While nobody is in, pages still hear that something changed, and must not be told what.
    const next = closedTo(rights.kind === 'owner' ? 'owner' : rights.kind === 'limited' ? rights.grid : {});
    if ([...next].join() === [...closed].join()) return;
    closed = next;
    await erp.limitTo((table) => !next.has(table));
  };
  signedIn.onChange(() => void follow());
  await follow();
}
