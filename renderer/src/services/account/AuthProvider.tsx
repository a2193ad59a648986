/*
 * Holds one sign-in object for the React tree and shares its state through two contexts: one with
 * the session and the ways in and out, one with the user alone. The provider starts the object in
 * an effect and re-renders when its state changes. While a session exists on a device with another
 * owner's data, a dialog lies over the screens, and its answer either takes the device over or
 * leaves it.
 */
import { createContext, useContext, useEffect, useMemo, useState, useSyncExternalStore, type ReactNode } from 'react';
import { SignedInUserContext } from '#data/rights/usePermissions';
import { isDesktopBuild } from '#device/build';
import { ConfirmDialog } from '#kit';
import type { SessionUser } from '../cloud/answers';
import { namesApart } from '../cloud/dataOwner';
import { createAuth, type Auth, type AuthState, type UpdateReports } from './auth';

/** Who is signed in, and the ways in and out. `refreshSession` is for a sign-in by any other way than `login`. */
type AuthContextValue = Pick<AuthState, 'session' | 'isAuthenticated'> &
  Pick<Auth, 'login' | 'logout' | 'refreshSession'> & { user: SessionUser | null };

const AuthContext = createContext<AuthContextValue | null>(null);

export function useAuth(): AuthContextValue {
  const auth = useContext(AuthContext);
  if (!auth) throw new Error('useAuth must be used within AuthProvider');
  return auth;
}

/** Tells every screen beneath it who is signed in. `updates` is read once. */
export function AuthProvider({ updates, children }: { updates: UpdateReports; children: ReactNode }) {
  const [auth] = useState(() => createAuth(updates));
  const state = useSyncExternalStore(auth.subscribe, auth.getState);
  // What `start` returns is the effect's clean-up, so the sign-in's work ends with the provider.
  useEffect(() => auth.start(), [auth]);

  const { session, isAuthenticated } = state;
  const user = session?.user ?? null;
  const { login, logout, refreshSession } = auth;
  // A change of `previousOwner` alone leaves this object as it is, so the users of the context
  // don't render again for it.
  const value = useMemo(
    () => ({ session, user, isAuthenticated, login, logout, refreshSession }),
    [session, user, isAuthenticated, login, logout, refreshSession],
  );
  return (
    <AuthContext value={value}>
      <SignedInUserContext value={user}>
        {children}
        {session && state.previousOwner && (
          <ChangeOfOwner auth={auth} owner={state.previousOwner} newcomer={namesApart(session).newcomer} />
        )}
      </SignedInUserContext>
    </AuthContext>
  );
}

function ChangeOfOwner({ auth, owner, newcomer }: { auth: Auth; owner: string; newcomer: string }) {
  const what = isDesktopBuild()
    ? `${owner}'s sales, items, backups and settings are put away. They come back when ${owner} signs in here again.`
    : `${owner}'s sales, items and settings are removed from it. This is done only if all of the data is in the cloud. The settings come back when ${owner} signs in here again.`;
  // Closing counts as a "no" only while `previousOwner` is set. A dialog that closes after the
  // question is settled therefore doesn't call `leaveDevice`.
  return (
    <ConfirmDialog
      open
      onOpenChange={(open) => !open && auth.getState().previousOwner && auth.leaveDevice()}
      title={`This device holds ${owner}'s data`}
      message={`To sign in as ${newcomer}, ${what}`}
      confirmLabel={isDesktopBuild() ? 'Put it away and sign in' : 'Remove and sign in'}
      cancelLabel="Don't sign in"
      onConfirm={() => auth.takeOverDevice()}
    />
  );
}
