import { useEffect, useRef, useState } from 'react';
import {
  Button,
  DialogActions,
  DialogBody,
  DialogContent,
  DialogTitle,
  Spinner,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { isDesktopBuild, isNativeMobile } from '#device/build';
import { reasonOf } from '#kit';
import { ActionFrame } from '#kit/dialogs/ActionFrame';
import { useAuth } from '#services/account';
import { cancelSignInWithGoogle, signInWithGoogle } from '#services/googleSignIn';
import type { OnNavigate } from './screens';
import { handleGooglePayload } from './googleIdentity';

/** A refusal comes sooner than this, and no browser has opened then. */
const BROWSER_OPENS_MS = 250;

const useStyles = makeStyles({
  button: { width: '100%' },
  waiting: {
    display: 'flex',
    alignItems: 'center',
    gap: tokens.spacingHorizontalL,
    paddingBlock: tokens.spacingVerticalS,
  },
});

interface GoogleSignInProps {
  onNavigate: OnNavigate;
  /** Gets the sentence to show, or an empty text when a new try begins. */
  onError: (message: string) => void;
}

/** The button that signs in with Google, and what shows while the user is at it in their browser. */
export function GoogleSignIn({ onNavigate, onError }: GoogleSignInProps) {
  const styles = useStyles();
  const { refreshSession } = useAuth();
  const [isChecking, setChecking] = useState(false);
  const { isAway, askGoogle, cancel } = useGoogle();

  const signIn = async (): Promise<void> => {
    onError('');
    try {
      const idToken = await askGoogle();
      if (!idToken) return;
      setChecking(true);
      const newcomer = await handleGooglePayload(idToken);
      if (newcomer) onNavigate('register', { googleData: newcomer });
      else refreshSession();
    } catch (error) {
      onError(reasonOf(error, 'Google sign-in failed. Please try again.'));
    }
    setChecking(false);
  };

  return (
    <>
      <Button
        className={styles.button}
        size="large"
        disabledFocusable={isChecking}
        icon={isChecking ? <Spinner size="extra-tiny" /> : <GoogleMark />}
        onClick={() => void signIn()}
      >
        {isChecking ? 'Signing in…' : 'Continue with Google'}
      </Button>
      <ActionFrame open={isAway} onOpenChange={cancel} maxWidth={440}>
        {() => (
          <DialogBody>
            <DialogTitle>Continue in your browser</DialogTitle>
            <DialogContent className={styles.waiting}>
              <Spinner size="small" />
              <span>
                We've opened Google sign-in in your default browser. Pick your account there — this window will pick
                back up automatically.
              </span>
            </DialogContent>
            <DialogActions>
              <Button onClick={cancel}>Cancel</Button>
            </DialogActions>
          </DialogBody>
        )}
      </ActionFrame>
    </>
  );
}

/** Asks Google who the user is. `isAway` tells that they are in their browser for it. */
function useGoogle() {
  const [isAway, setAway] = useState(false);
  const giveUp = useRef<() => void>(undefined);

  const cancel = (): void => {
    giveUp.current?.();
    void cancelSignInWithGoogle().catch(() => undefined);
  };
  // Another window may sign in meanwhile.
  useEffect(() => () => void (giveUp.current && cancel()), []);

  /** Answers Google's token, or nothing when the user gave up. What comes after that is dropped. */
  const askGoogle = async (): Promise<string | undefined> => {
    const leavesPage = isDesktopBuild() || isNativeMobile();
    // The second half of a double click comes before the dialog covers the button.
    if (leavesPage && giveUp.current) return undefined;
    const opening = leavesPage ? setTimeout(() => setAway(true), BROWSER_OPENS_MS) : undefined;
    const givenUp = new Promise<undefined>((resolve) => (giveUp.current = () => resolve(undefined)));
    try {
      return (await Promise.race([signInWithGoogle(), givenUp]))?.idToken;
    } finally {
      giveUp.current = undefined;
      clearTimeout(opening);
      setAway(false);
    }
  };
  return { isAway, askGoogle, cancel };
}

const GoogleMark = () => (
  <svg viewBox="0 0 48 48" width="20" height="20" aria-hidden>
    <path
      fill="#EA4335"
      d="M24 9.5c3.54 0 6.71 1.22 9.21 3.6l6.85-6.85C35.9 2.38 30.47 0 24 0 14.62 0 6.51 5.38 2.56 13.22l7.98 6.19C12.43 13.72 17.74 9.5 24 9.5z"
    />
    <path
      fill="#4285F4"
      d="M46.98 24.55c0-1.57-.15-3.09-.38-4.55H24v9.02h12.94c-.58 2.96-2.26 5.48-4.78 7.18l7.73 6c4.51-4.18 7.09-10.36 7.09-17.65z"
    />
    <path
      fill="#FBBC05"
      d="M10.53 28.59c-.48-1.45-.76-2.99-.76-4.59s.27-3.14.76-4.59l-7.98-6.19C.92 16.46 0 20.12 0 24c0 3.88.92 7.54 2.56 10.78l7.97-6.19z"
    />
    <path
      fill="#34A853"
      d="M24 48c6.48 0 11.93-2.13 15.89-5.81l-7.73-6c-2.15 1.45-4.92 2.3-8.16 2.3-6.26 0-11.57-4.22-13.47-9.91l-7.98 6.19C6.51 42.62 14.62 48 24 48z"
    />
  </svg>
);
