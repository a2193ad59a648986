/*
 * Takes the code sent to a new user, has it checked, and then follows the set-up of their shop
 * until it is ready. One submission spans all of it, from checking the code through the progress
 * panel to the short welcome, and ends with refreshSession. If the set-up outlasts one wait, the
 * session is kept and the form gives way to a notice, from which the wait can be taken up again or
 * the user sent to sign in.
 */
import { useState } from 'react';
import { Button, Field, Input, Link, makeStyles, tokens } from '@fluentui/react-components';
import { inLatinDigits } from '#basics/inLatinDigits';
import { sleep } from '#basics/sleep';
import { useAuth, validateOtp, type Session } from '#services/account';
import { TAKES_SCANS } from '#services/scanning';
import { AuthForm, Message, SubmitButton, useSubmission } from './AuthForm';
import type { HandOver, OnNavigate } from './screens';
import { AuthFooter, AuthHeader, AuthLayout } from './AuthLayout';
import { DeploySetupPanel } from './DeploySetupPanel';
import { finishSetUp } from './setUp';

const CODE_LENGTH = 6;
/** How long the message that the shop is ready stays. */
const WELCOME_MS = 900;

/**
 * Letter spacing also adds a gap after the last digit. The equal indent in front balances it, so
 * the code stays centred.
 */
const useStyles = makeStyles({
  code: {
    height: '56px',
    '& input': {
      textAlign: 'center',
      fontSize: tokens.fontSizeHero700,
      fontWeight: tokens.fontWeightSemibold,
      letterSpacing: '0.4em',
      textIndent: '0.4em',
      fontVariantNumeric: 'tabular-nums',
    },
  },
});

/**
 * The screen before hands over the account, which goes to the service along with the code, and
 * perhaps a message, which becomes part of the hint.
 */
export function OtpVerifyPage({ params, onNavigate }: { params: HandOver; onNavigate: OnNavigate }) {
  const styles = useStyles();
  const { refreshSession } = useAuth();
  const [code, setCode] = useState('');
  const [step, setStep] = useState(0);
  // Never set back to false: it replaces the progress panel with the welcome and keeps the button
  // busy even after the submission has ended.
  const [isReady, setReady] = useState(false);
  /** Set when the shop's set-up takes longer than one wait. */
  const [stalled, setStalled] = useState<Session>();
  const { busy, error, submit } = useSubmission();

  // Runs inside submit in both uses, so an error from the set-up ends as a message over the form.
  // The session comes from the checked code or from an earlier wait that ran out.
  const enter = async (session: Session): Promise<void> => {
    // A false answer means not finished yet, and is no error: the submission ends normally and the
    // notice takes the form's place.
    if (!(await finishSetUp(session, setStep))) return setStalled(session);
    setReady(true);
    await sleep(WELCOME_MS);
    // Comes last, so that the welcome can be read before the session is taken up.
    refreshSession();
  };
  const verify = () =>
    submit(async () => {
      // The box has already dropped all but digits and cut the rest to six: "12-34 567" becomes
      // "123456". So only a code that is too short fails here, before any request.
      if (code.length !== CODE_LENGTH) throw new Error('Enter the 6-digit code sent to your phone number.');
      setStep(0);
      await enter(await validateOtp({ otpCode: code, account: params.account }));
    }, 'Invalid or expired code.');
  const checkAgain = (session: Session) => {
    // Without a stalled session the form returns, and the progress panel shows above it while the
    // check runs.
    setStalled(undefined);
    setStep(0);
    // Goes on with the kept session, so the code is not sent a second time.
    return submit(() => enter(session), 'Invalid or expired code.');
  };

  return (
    <AuthLayout>
      <AuthHeader title="Verify your account" subtitle="Enter the 6-digit code we sent you on your phone number." />
      {error && <Message intent="error">{error}</Message>}
      {busy && !isReady && <DeploySetupPanel step={step} />}
      {isReady && <Message intent="success">Your shop is ready! Taking you to your business profile…</Message>}
      {stalled ? (
        <StalledSetUp
          canCheck={Boolean(stalled.saleId)}
          onCheck={() => void checkAgain(stalled)}
          onSignIn={() => onNavigate('login')}
        />
      ) : (
        <AuthForm onSubmit={verify} onLeft={() => setCode('')}>
          <Field
            label="Verification code"
            required
            hint={
              busy || isReady
                ? undefined
                : `${params.message ?? ''} No code, or is it too old? Go back and register again to get a new one.`.trim()
            }
          >
            <Input
              className={styles.code}
              value={code}
              onChange={(_, { value }) => setCode(inLatinDigits(value).replace(/\D/g, '').slice(0, CODE_LENGTH))}
              placeholder="••••••"
              inputMode="numeric"
              autoComplete="one-time-code"
              dir="ltr"
              // What pastes a code by typing it is as fast as a scanner.
              {...TAKES_SCANS}
            />
          </Field>
          <SubmitButton label="Verify" busyLabel="Verifying…" busy={busy || isReady} />
        </AuthForm>
      )}
      <AuthFooter>
        Wrong account?{' '}
        <Link as="button" type="button" onClick={() => onNavigate('register')}>
          Go back
        </Link>
      </AuthFooter>
    </AuthLayout>
  );
}

/** The session must know the order of the shop's set-up to ask how far it is. Otherwise a new sign-in tells. */
function StalledSetUp({
  canCheck,
  onCheck,
  onSignIn,
}: {
  /**
   * True when the stalled session has a saleId. It chooses the sentence, the button's label and
   * its action together.
   */
  canCheck: boolean;
  onCheck: () => void;
  onSignIn: () => void;
}) {
  // The form that had the keyboard focus is gone by now, so the button takes it, and Enter works
  // at once.
  return (
    <>
      <Message intent="warning">
        {canCheck
          ? "Your account is verified, but your shop is still being set up — this is taking longer than usual. We'll log you in as soon as every step is complete."
          : 'Your account was created, but shop setup is still in progress. Please log in again in a minute.'}
      </Message>
      <Button appearance="primary" size="large" autoFocus onClick={canCheck ? onCheck : onSignIn}>
        {canCheck ? 'Check again' : 'Sign in'}
      </Button>
    </>
  );
}
