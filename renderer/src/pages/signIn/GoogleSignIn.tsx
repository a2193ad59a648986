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
import { GoogleGlyph } from '#kit/controls/GoogleGlyph';
import { useAuth } from '#services/account';
import { cancelSignInWithGoogle, signInWithGoogle } from '#services/googleSignIn/googleSignIn';
import type { OnNavigate } from './screens';
import { handleGooglePayload } from './googleIdentity';

/** If Google sign-in is refused at once, the answer comes within this time and no browser has opened. */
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
  isRemembered: boolean;
  onNavigate: OnNavigate;
  /** Gets the sentence to show, or an empty text when a new try begins. */
  onError: (message: string) => void;
}

/** The button that signs in with Google, and what shows while the user is at it in their browser. */
export function GoogleSignIn({ isRemembered, onNavigate, onError }: GoogleSignInProps) {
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
      const newcomer = await handleGooglePayload(idToken, isRemembered);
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
        icon={isChecking ? <Spinner size="extra-tiny" /> : <GoogleGlyph />}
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
