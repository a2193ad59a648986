import { createContext, useContext, useMemo } from 'react';
import { useSettings } from '../settings/settingsStore';
import { rightsOf, type Rights, type SignedInUser } from './rights';

/** The signed-in user. The sign-in provides it to all components inside it. */
export const SignedInUserContext = createContext<SignedInUser | null>(null);

/** The rights of the signed-in user. Follows changes of the session and the settings. */
export function usePermissions(): Rights {
  const user = useContext(SignedInUserContext);
  const { users } = useSettings().sync;
  return useMemo(() => rightsOf(user, users), [user, users]);
}
