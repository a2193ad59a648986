/*
 * Connects or disconnects the Gmail account that email reminders are delivered from. The parent
 * owns the connected address as `sender`, and its presence alone decides whether the dialog shows
 * the account with a Disconnect button or the form with address and app password. `connect` and
 * `disconnect` each call the host, then report the new address through `onSenderChange`, which
 * switches the view. Both share `busy`, which holds back the action buttons while a request runs.
 */
import { useEffect, useRef, useState } from 'react';
import { Button, Field, Input, Link, Spinner, Text } from '@fluentui/react-components';
import {
  PlainDialog,
  ReasonButton,
  notify,
  reasonOf,
  showFaults,
  useDangerStyle,
  useEnterToAdvance,
  useFormClosing,
  useFreshForm,
  type DialogState,
  notifyFailure,
} from '#kit';
import { Caption } from '#kit/page/cards';
import { clearGmailAccount, openExternal, saveGmailAccount } from '#services/files';
import { SecretInput } from '../parts/SecretInput';

/**
 * Has no scheme because the field's hint shows it as text; `openAppPasswords` puts the scheme in
 * front before it opens the page.
 */
const APP_PASSWORDS = 'myaccount.google.com/apppasswords';

interface GmailAccountDialogProps extends DialogState {
  /** The connected address, if any. */
  sender: string | undefined;
  /**
   * Receives the address that the host returns after connecting, and undefined after
   * disconnecting.
   */
  onSenderChange: (sender: string | undefined) => void;
}

/** The dialog may be closed while the host checks the account. The result is then shown as a toast. */
export function GmailAccountDialog({ sender, onSenderChange, ...frame }: GmailAccountDialogProps) {
  const danger = useDangerStyle();
  const [busy, setBusy] = useState(false);
  const [{ email, appPassword, error }, change] = useFreshForm(frame.open, () => ({
    email: '',
    appPassword: '',
    error: '',
  }));
  // The second argument is the input that closing would lose. It is empty while a request runs or
  // an account is connected, so closing then counts as losing nothing; otherwise the two fields
  // are joined, and text in either makes it non-empty.
  const { cancel, question } = useFormClosing(frame, busy || sender ? '' : email + appPassword);
  // A ref and not `frame.open`, because a running `connect` keeps the props of the render it
  // started in and would still see the dialog as open after it was closed.
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = frame.open;
    return () => void (isShown.current = false);
  }, [frame.open]);
  // Spaces alone do not count as filled in, but the trimming is only for this test: `connect`
  // passes the values on as typed.
  const canConnect = !busy && email.trim() !== '' && appPassword.trim() !== '';

  const connect = async (): Promise<void> => {
    // The Enter key reaches this function through `advance` without passing the button, so the
    // condition is tested here too. It also stops a second request while one is running.
    if (!canConnect) return;
    setBusy(true);
    change({ error: '' });
    try {
      const account = await saveGmailAccount({ email, appPassword });
      // The password leaves the form state as soon as the host has accepted it, before the dialog
      // closes.
      change({ appPassword: '' });
      onSenderChange(account.email);
      notify({ title: 'Gmail connected', body: account.email });
      frame.onOpenChange(false);
    } catch (failure) {
      const reason = reasonOf(failure, 'Could not connect to Gmail.');
      // A failure appears at the password field if the dialog is open. If it was closed meanwhile,
      // nobody would see that message, so a toast carries it.
      if (isShown.current) showFaults(() => change({ error: reason }));
      else notify({ title: 'Could not connect Gmail', body: reason, intent: 'error' });
    }
    setBusy(false);
  };
  const disconnect = async (): Promise<void> => {
    setBusy(true);
    try {
      await clearGmailAccount();
      // The dialog stays open after disconnecting and turns into the form, which should start with
      // no address in it.
      change({ email: '' });
      onSenderChange(undefined);
      notify({ title: 'Gmail disconnected', intent: 'info' });
    } catch (failure) {
      notifyFailure(failure, { title: 'Could not disconnect Gmail' });
    }
    setBusy(false);
  };
  const advance = useEnterToAdvance(() => void connect());

  const spinner = busy ? <Spinner size="extra-tiny" aria-label="Working" /> : undefined;
  // The buttons follow `sender`. While busy they use `disabledFocusable`, so the pressed button
  // keeps the keyboard focus, and `whyNot` is false, so the reason about missing input shows only
  // when a field is blank.
  const actions = (
    <>
      <Button onClick={cancel}>Close</Button>
      {sender ? (
        <Button
          appearance="primary"
          className={danger}
          icon={spinner}
          disabledFocusable={busy}
          onClick={() => void disconnect()}
        >
          Disconnect
        </Button>
      ) : (
        <ReasonButton
          appearance="primary"
          icon={spinner}
          disabledFocusable={busy}
          whyNot={!busy && !canConnect && 'Fill in the address and the app password first.'}
          onClick={() => void connect()}
        >
          {busy ? 'Verifying…' : 'Connect'}
        </ReasonButton>
      )}
    </>
  );
  return (
    <PlainDialog open={frame.open} onOpenChange={cancel} title="Gmail Sender" actions={actions} onKeyDown={advance}>
      {sender ? (
        <div>
          <Text weight="semibold">Connected as {sender}</Text>
          <Caption>Payment reminders sent via Email are delivered from this account.</Caption>
        </div>
      ) : (
        <>
          <Field label="Gmail address" required>
            <Input
              type="email"
              placeholder="yourshop@gmail.com"
              value={email}
              onChange={(_, { value }) => change({ email: value, error: '' })}
            />
          </Field>
          <Field
            label="Google App Password"
            required
            hint={`Not your normal Gmail password — generate one at ${APP_PASSWORDS} (requires 2-Step Verification).`}
            validationMessage={error || undefined}
          >
            <SecretInput
              placeholder="16-character app password"
              value={appPassword}
              onChange={(value) => change({ appPassword: value, error: '' })}
            />
          </Field>
          <div>
            <Link onClick={openAppPasswords}>Generate an App Password</Link>
          </div>
        </>
      )}
      {question}
    </PlainDialog>
  );
}

function openAppPasswords(): void {
  openExternal(`https://${APP_PASSWORDS}`).catch((failure: unknown) =>
    notifyFailure(failure, { title: 'Could not open the page' }),
  );
}
