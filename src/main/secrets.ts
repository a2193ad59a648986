import { z } from 'zod';
import type { BridgeServer } from '#bridge/server';
import type { Secrets } from '#platform/secrets';
import { isMet } from '#shared/permissions/needs';
import { DEVICE_OWNER_SECRET, SESSION_SECRET, isPersonsSecret, isStaff } from '#shared/permissions/signedIn';
import { isSettingsSecret } from '#shared/settings/secrets';
import type { SignedIn } from './staff/signedIn';
import { tokenIn, type Tokens } from './staff/tokens';

const NOT_THAT_SESSION = 'Somebody else is signed in. Sign out first, and then sign in again.';

/** In letters. A session with the rights of the largest role has some thousand. */
const LONGEST_SESSION = 100_000;
/** A password or key of the settings. There may be one for each of the staff, and every change writes all of them. */
const LONGEST = 4000;
/** The secrets that belong to the screens. Those of the host's own services never reach a page. */
const isScreenSecret = (name: string): boolean => isPersonsSecret(name) || isSettingsSecret(name);

export function registerSecretsIpc(
  bridge: BridgeServer,
  secrets: Secrets,
  signedIn: Pick<SignedIn, 'takeDevice' | 'owner' | 'rights' | 'isOwnToken' | 'person'>,
  tokens: Tokens,
): void {
  const ownerText = async (): Promise<string | undefined> => {
    const owner = await signedIn.owner();
    return owner ? JSON.stringify(owner) : undefined;
  };
  /** By the stored session the host asks the service what its person may still do. So no page takes it away from there. */
  const setSession = async (value: string | null): Promise<void> => {
    const session = value && tokens.reveal(value, await secrets.get(SESSION_SECRET));
    // Asked last, because somebody may have signed in meanwhile.
    const { kind } = await signedIn.rights();
    const isIn = kind === 'owner' || kind === 'limited';
    if (isIn && !(await signedIn.isOwnToken(tokenIn(session ?? '')))) throw new Error(NOT_THAT_SESSION);
    if (session)
      await secrets.set(SESSION_SECRET, kind === 'signedOut' ? session : named(session, await signedIn.person()));
    else await secrets.delete(SESSION_SECRET);
  };
  bridge.register('secrets', {
    load: async () => {
      const shownOf = await readableBy(signedIn);
      // The program may have ended in the middle of a sign-out, before the page forgot its session.
      const isOver = (await signedIn.rights()).kind === 'signedOut';
      const own = Object.fromEntries(
        [...(await secrets.all())].flatMap(([name, value]) => {
          const shown = isPersonsSecret(name) ? value : shownOf(name, value);
          return shown ? [[name, shown]] : [];
        }),
      );
      const { [SESSION_SECRET]: session, ...others } = own;
      const owner = await ownerText();
      return {
        ...others,
        ...(session && !isOver && { [SESSION_SECRET]: tokens.hide(session) }),
        ...(owner && { [DEVICE_OWNER_SECRET]: owner }),
      };
    },
    set: async (caller, name, value) => {
      if (!isScreenSecret(name)) throw new Error('That secret belongs to the program itself.');
      if (name.length + (value?.length ?? 0) > (isPersonsSecret(name) ? LONGEST_SESSION : LONGEST))
        throw new Error('That is too long for a secret. Shorten it, then save.');
      let stored = value;
      if (name === DEVICE_OWNER_SECRET) {
        // Whose data is here follows from who is signed in, whatever a page says.
        if (value) await signedIn.takeDevice();
        stored = (await ownerText()) ?? null;
      } else if (name === SESSION_SECRET) await setSession(stored);
      else if (!value) await secrets.delete(name);
      else await secrets.set(name, value);
      // A page that was left open hears only that the session has changed, and asks for its own.
      bridge.pushExcept(caller, 'secrets:changed', { name, value: name === SESSION_SECRET ? null : stored });
    },
  });
}

/** After a start, the screens say by it who is in, and where. So it names them as the service does, whatever a page writes there. */
function named(session: string, person: Awaited<ReturnType<SignedIn['person']>>): string {
  const { user, biller, ...others } = z.looseObject({ user: z.looseObject({}) }).parse(JSON.parse(session));
  const { cloudBooks = others.cloudBooks } = person;
  const byOwner = isStaff(person) ? {} : { user, biller };
  return JSON.stringify({ ...others, ...byOwner, cloudBooks, user: { ...byOwner.user, ...person } });
}

/** What whoever is signed in gets to see of a password or key of the settings. Null for nothing at all. */
async function readableBy({
  rights,
}: Pick<SignedIn, 'rights'>): Promise<(name: string, value: string | undefined) => string | null> {
  const now = await rights();
  if (now.kind !== 'owner' && now.kind !== 'limited') return () => null;
  const grid = now.kind === 'owner' ? 'owner' : now.grid;
  return (name, value) => {
    if (!value || !isSettingsSecret(name)) return null;
    return isMet(name.startsWith('taxIntegration.') ? ['settings.edit'] : 'owner', grid) ? value : null;
  };
}

/** Gives pages the secrets that whoever is in may read, and takes back the others and `former`, another shop's. */
export async function tellSettingsSecrets(
  bridge: Pick<BridgeServer, 'push'>,
  secrets: Secrets,
  signedIn: Pick<SignedIn, 'rights'>,
  former: readonly string[] = [],
): Promise<void> {
  const shownOf = await readableBy(signedIn);
  const all = await secrets.all();
  for (const name of new Set([...all.keys(), ...former].filter(isSettingsSecret)))
    bridge.push('secrets:changed', { name, value: shownOf(name, all.get(name)) });
}
