/*
 * Signs a user in by name and password, or hands over to the Google button. Both ways report into
 * the one error of useSubmission, so a new try by either clears the last message. Name and
 * password change only through takeName and takePassword, which decide together when the password
 * is emptied and when it turns back into dots. Remembering the user is one choice that serves both
 * ways.
 */
import { useEffect, useState } from 'react';
import { Checkbox, Divider, Field, Input, Link, makeStyles, tokens } from '@fluentui/react-components';
import { LockClosed20Regular, Person20Regular } from '@fluentui/react-icons';
import { RevealButton } from '#kit';
import { clearSignedOutNotice, peekSignedOutNotice, useAuth } from '#services/account';
import { AuthForm, Message, SubmitButton, useSubmission } from './AuthForm';
import type { OnNavigate } from './screens';
import { AuthFooter, AuthHeader, AuthLayout } from './AuthLayout';
import { GoogleSignIn } from './GoogleSignIn';

const useStyles = makeStyles({
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalL}`,
    marginBlock: `calc(-1 * ${tokens.spacingVerticalSNudge})`,
  },
});

export function LoginPage({ onNavigate }: { onNavigate: OnNavigate }) {
  const styles = useStyles();
  const { login } = useAuth();
  const [name, setName] = useState('');
  const [password, setPassword] = useState('');
  const [isRemembered, setRemembered] = useState(true);
  // The box is plain text only while this is set and no sign-in is running; during the request it
  // shows dots.
  const [isShown, setShown] = useState(false);
  // Reading and clearing are two steps: React may call a state initializer twice, so it must not
  // change anything. The state keeps the notice on screen after the effect has cleared the stored
  // one.
  const [notice] = useState(peekSignedOutNotice);
  useEffect(clearSignedOutNotice, []);
  const { busy, error, setError, submit } = useSubmission();

  // Only the name is trimmed. Spaces may belong to a password, so they count as typed and are sent
  // as they are.
  const isFilled = name.trim() !== '' && password !== '';
  const takePassword = (typed: string): void => {
    // Below, password is still the value before this change, for a state setter does not alter the
    // running render.
    setPassword(typed);
    // The one before may have left it on, with dots in the box, which look like a hidden password, or a blank.
    const isTypedOn =
      password.trim() !== '' && typed !== '' && (typed.startsWith(password) || password.startsWith(typed));
    // From "abc", going on to "abcd" or back to "ab" leaves the password readable. Replacing it
    // with "xyz", emptying it or starting in an empty box hides it, and so does a letter put into
    // the middle.
    if (!isTypedOn) setShown(false);
  };
  /** A password belongs to the name before it, and not to one that somebody else had typed. */
  const takeName = (typed: string): void => {
    // Even one changed letter empties the password. When nobody has typed for a while, the form
    // calls this with an empty name, which clears both boxes.
    setName(typed);
    takePassword('');
  };
  const enter = async (): Promise<void> => {
    try {
      await login({ name: name.trim(), password, isRemembered });
    } catch (error) {
      // The right one may have been refused, too, and the next person could have it shown.
      takePassword('');
      // Thrown on, so that submit learns of the failure and sets the message; swallowed here, a
      // refused sign-in would look like a successful one.
      throw error;
    }
  };
  // The browser's check of required boxes accepts a name made of spaces, and isFilled does not.
  const signIn = () => isFilled && submit(enter, 'Unable to sign in. Please try again.');

  return (
    <AuthLayout>
      <AuthHeader title="Welcome back" subtitle="Sign in to continue to your TAVO dashboard." />
      {error && <Message intent="error">{error}</Message>}
      {notice && !error && <Message intent="info">{notice}</Message>}
      <AuthForm onSubmit={signIn} onLeft={() => takeName('')}>
        <Field label="Username or Email" required size="large">
          <Input
            value={name}
            onChange={(_, { value }) => takeName(value)}
            contentBefore={<Person20Regular />}
            placeholder="Enter your username or email"
            name="username"
            autoComplete="username"
            autoCapitalize="none"
            spellCheck={false}
          />
        </Field>
        <Field label="Password" required size="large">
          <Input
            type={isShown && !busy ? 'text' : 'password'}
            value={password}
            onChange={(_, { value }) => takePassword(value)}
            contentBefore={<LockClosed20Regular />}
            contentAfter={
              <RevealButton label={isShown ? 'Hide password' : 'Show password'} isShown={isShown} onToggle={setShown} />
            }
            placeholder="Enter your password"
            name="password"
            autoComplete="current-password"
          />
        </Field>
        <div className={styles.row}>
          <Checkbox
            label="Remember me"
            checked={isRemembered}
            onChange={(_, { checked }) => setRemembered(checked === true)}
          />
          <Link as="button" type="button" onClick={() => onNavigate('forgot-password')}>
            Forgot password?
          </Link>
        </div>
        <SubmitButton label="Sign in" busyLabel="Signing in…" busy={busy} disabled={!isFilled} />
      </AuthForm>
      <Divider>or</Divider>
      <GoogleSignIn isRemembered={isRemembered} onNavigate={onNavigate} onError={setError} />
      <AuthFooter>
        Don't have an account?{' '}
        <Link as="button" type="button" onClick={() => onNavigate('register')}>
          Create one
        </Link>
      </AuthFooter>
    </AuthLayout>
  );
}
