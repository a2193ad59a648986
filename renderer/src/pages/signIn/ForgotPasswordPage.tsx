/*
 * Offers one of two ways to a new password, chosen by HAS_OWN_ACCOUNTS: instructions for a command
 * in the terminal, or a form that asks the service to send a link. The form runs its request
 * through useSubmission, which holds the busy flag and the error, and keeps only the address and
 * the service's answer itself. The link back to signing in stands under both.
 */
import { useState } from 'react';
import { Field, Input, Link } from '@fluentui/react-components';
import { Mail20Regular } from '@fluentui/react-icons';
import { HAS_OWN_ACCOUNTS, forgotPassword } from '#services/account';
import { AuthForm, Message, SubmitButton, useSubmission } from './AuthForm';
import type { OnNavigate } from './screens';
import { AuthFooter, AuthHeader, AuthLayout } from './AuthLayout';
import { isEmail } from '#shared/rules/emailAddress';

const TITLE = 'Reset your password';

export function ForgotPasswordPage({ onNavigate }: { onNavigate: OnNavigate }) {
  return (
    <AuthLayout>
      {HAS_OWN_ACCOUNTS ? <ResetByCommand /> : <ResetByEmail />}
      <AuthFooter>
        <Link as="button" type="button" onClick={() => onNavigate('login')}>
          Back to sign in
        </Link>
      </AuthFooter>
    </AuthLayout>
  );
}

function ResetByCommand() {
  return (
    <>
      <AuthHeader title={TITLE} subtitle="The accounts of this shop are on this computer, so no email can be sent." />
      <Message intent="info">
        Open a terminal in TAVO's folder and run <code style={{ whiteSpace: 'nowrap' }}>npm run reset-password</code>.
        It asks for your account and a new password.
      </Message>
    </>
  );
}

function ResetByEmail() {
  const [email, setEmail] = useState('');
  /** The service's sentence on where it sent the link. */
  const [sent, setSent] = useState<string>();
  const { busy, error, submit } = useSubmission();

  // Both refusals below are thrown inside the work, so that submit shows them in the same place as
  // a failed request and ends the busy state.
  const send = () =>
    submit(async () => {
      if (!isEmail(email)) throw new Error('Enter a valid email address.');
      // Spaces around the address are cut off for the request only; the box keeps what was typed.
      const { success, message } = await forgotPassword({ email: email.trim() });
      // Only an explicit false is a refusal. An answer without this field counts as sent.
      if (success === false) throw new Error(message ?? '');
      // An empty text still counts as sent, because the page compares with undefined; the success
      // message then shows without a hint under the box.
      setSent(message ?? '');
    }, 'We could not find that email address.');

  return (
    <>
      <AuthHeader title={TITLE} subtitle="We'll email you a link to reset your password." />
      {error && <Message intent="error">{error}</Message>}
      {sent !== undefined && <Message intent="success">Reset email sent — check your inbox.</Message>}
      <AuthForm onSubmit={send} onLeft={() => setEmail('')}>
        <Field label="Email" required size="large" hint={sent}>
          <Input
            type="email"
            value={email}
            onChange={(_, { value }) => setEmail(value)}
            contentBefore={<Mail20Regular />}
            placeholder="you@example.com"
            autoComplete="email"
          />
        </Field>
        <SubmitButton label="Send reset link" busy={busy} />
      </AuthForm>
    </>
  );
}
