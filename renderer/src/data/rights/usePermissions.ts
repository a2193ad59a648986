import { createContext, useContext, useMemo } from 'react';
import { useSettings } from '../settings/settingsStore';
import { rightsOf, type Rights, type SignedInUser } from './rights';

/** The user of the session, as the sign-in gives it to everything beneath. */
export const SignedInUserContext = createContext<SignedInUser | null>(null);

/** What the signed-in user may do, up to date with the session and the settings. */
export function usePermissions(): Rights {
  const user = useContext(SignedInUserContext);
  const { users } = useSettings().sync;
  return useMemo(() => rightsOf(user, users), [user, users]);
}
