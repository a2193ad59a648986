import { useContext, useMemo } from 'react';
import { authorOf, type DraftAuthor } from '#shared/drafts/drafts';
import { SignedInUserContext } from '../rights/usePermissions';

/** The signed-in user, as the author of what they enter. */
export function useDraftAuthor(): DraftAuthor {
  const user = useContext(SignedInUserContext);
  return useMemo(() => authorOf(user), [user]);
}
