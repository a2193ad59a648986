/*
 * Collects the details of a new account, checks them, sends them to the service and leads on to
 * the next step. The boxes live in `fields` and the number in `phone`, while one `errors` object
 * holds the sentences for both, whether they come from `validate` or from the service's refusal.
 * `send` checks first and then lets `submit` run `register`, which either moves to the screen for
 * the one-time code or waits for the shop and then refreshes the session. A failed attempt and
 * leaving the form both empty the passwords.
 */
import { useState } from 'react';
import { Field, Input, Link, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import { RevealButton, showFaults, windowUpTo } from '#kit';
import { applyRegistration, signup, useAuth } from '#services/account';
import {
  DEFAULT_PHONE_COUNTRY_ISO,
  DEFAULT_PHONE_DIAL_CODE,
  formatStoredPhone,
  validatePhoneLocal,
} from '#shared/phoneNumbers/phoneNumbers';
import { AuthForm, Message, SubmitButton, useSubmission } from './AuthForm';
import type { OnNavigate } from './screens';
import { AuthFooter, AuthHeader, AuthLayout } from './AuthLayout';
import type { GoogleData } from './googleIdentity';
import { fieldErrorsOf, usernameFor, validate, type FieldErrors, type RegistrationFields } from './registration';
import { deployStageMessage, finishSetUp } from './setUp';

const PHONE_HINT = 'Select country flag and enter phone number';
/** Addresses of the maker's pages, set when the program is built. */
const TERMS_URL = import.meta.env.VITE_TERMS_URL;
const PRIVACY_URL = import.meta.env.VITE_PRIVACY_URL;

const useStyles = makeStyles({
  pair: {
    display: 'grid',
    gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
    gap: tokens.spacingHorizontalL,
    [windowUpTo(639)]: { gridTemplateColumns: 'minmax(0, 1fr)' },
  },
  // The flag as high as the box beside it.
  phone: { '& button': { height: '40px' } },
  terms: {
    margin: 0,
    textWrap: 'balance',
    textAlign: 'center',
    color: tokens.colorNeutralForeground3,
    ...typographyStyles.caption1,
  },
});

interface RegisterPageProps {
  /**
   * Called with 'verify-otp', the pending account and the service's sentence when sign-up brings
   * no session, and with 'login' from the footer.
   */
  onNavigate: OnNavigate;
  /** The name and e-mail address from a Google sign-in by somebody who has no account yet. */
  googleData: GoogleData | undefined;
}

export function RegisterPage({ onNavigate, googleData }: RegisterPageProps) {
  const styles = useStyles();
  const { refreshSession } = useAuth();
  // The Google details are read at the first render only, so a later change of `googleData` would
  // not reach the boxes. The user may edit both, and the token is still sent along.
  const [fields, setFields] = useState<RegistrationFields>({
    name: googleData?.name ?? '',
    company: '',
    email: googleData?.email ?? '',
    password: '',
    confirmPassword: '',
  });
  // Kept as three parts because they are used apart: the check takes digits and country, the
  // stored form takes dial code and digits.
  const [phone, setPhone] = useState({
    countryIso: DEFAULT_PHONE_COUNTRY_ISO,
    dialCode: DEFAULT_PHONE_DIAL_CODE,
    digits: '',
  });
  const [errors, setErrors] = useState<FieldErrors>({});
  // One switch for both password boxes, though only the first carries the button.
  const [isShown, setShown] = useState(false);
  const { busy, error, submit } = useSubmission();

  // Lets every failure through as a rejection, since the handler in `send` decides whether it
  // belongs to a box or to the whole form.
  const register = async (): Promise<void> => {
    const { name, company, email, password } = fields;
    const registration = {
      name,
      company,
      email,
      password,
      username: usernameFor(email),
      phone: formatStoredPhone(phone.dialCode, phone.digits),
    };
    // The Google token is added to the request alone, so `registration` goes on to
    // `applyRegistration` without it. Whatever the answer holds beside session and message becomes
    // `account`.
    const { session, message, ...account } = await signup({
      ...registration,
      ...(googleData && { googleIdToken: googleData.idToken }),
    });
    // Stands before the branch, so it also runs for an account that still has to confirm its code.
    applyRegistration(registration);
    if (!session) return onNavigate('verify-otp', { account, message });
    // True at once unless the session says that the set-up is unfinished. Otherwise this polls,
    // and it is false after 120 checks or without a `saleId`. The plain Error has no field errors,
    // so `send` passes it on to `submit`.
    if (!(await finishSetUp(session)))
      throw new Error(
        'Your account was created, but shop setup is still in progress. Please log in again in a minute.',
      );
    refreshSession();
  };
  /** Who goes to look something up leaves the screen to others. */
  const forgetPassword = (): void => {
    // Only the passwords go. Name, company and e-mail address stay for the next attempt.
    setFields((all) => ({ ...all, password: '', confirmPassword: '' }));
    setShown(false);
  };
  const send = (): void => {
    // Keeps a second press from registering again while the first request is still running.
    if (busy) return;
    const found = validate(fields, phone.digits, phone.countryIso);
    // Runs without faults too: the empty object then clears the sentences left from the last
    // attempt.
    showFaults(() => setErrors(found));
    if (Object.keys(found).length > 0) return;
    const tryIt = () =>
      register().catch((refusal: unknown) => {
        // Comes before the sorting of the refusal, so the passwords are emptied whether it lands
        // at a box or is thrown on.
        forgetPassword();
        const refused = fieldErrorsOf(refusal);
        if (!refused) throw refusal;
        showFaults(() => setErrors(refused));
      });
    void submit(tryIt, 'Registration failed. Please try again.');
  };

  // Ties an input to its entry in `fields`. Typing doesn't touch `errors`, so a sentence at one of
  // these boxes stands until the next attempt.
  const box = (key: keyof RegistrationFields) => ({
    value: fields[key],
    onChange: (_: unknown, { value }: { value: string }) => setFields((all) => ({ ...all, [key]: value })),
  });
  const checkPhone = (): void =>
    setErrors((all) => ({ ...all, phone: validatePhoneLocal(phone.digits, phone.countryIso) }));
  // Decides only whether the warning after a Google sign-in shows, and doesn't hold `send` back.
  // The password boxes count as well, so such a registration starts out incomplete.
  const isIncomplete =
    !phone.digits || !usernameFor(fields.email) || Object.values(fields).some((text) => !text.trim());
  // The passwords are masked while a request runs, even if they were being shown.
  const passwordType = isShown && !busy ? 'text' : 'password';

  return (
    <AuthLayout>
      <AuthHeader
        title="Create your business account"
        subtitle="Set up TAVO for your business in a couple of minutes."
      />
      {error && <Message intent="error">{error}</Message>}
      {googleData && isIncomplete && !error && (
        <Message intent="warning">Please fill all the required fields in order to create an account.</Message>
      )}
      {busy && <Message intent="info">{deployStageMessage(0)}</Message>}
      <AuthForm onSubmit={send} onLeft={forgetPassword}>
        <div className={styles.pair}>
          <Field label="Owner name" required size="large" validationMessage={errors.name}>
            <Input {...box('name')} placeholder="Full name" autoComplete="name" />
          </Field>
          <Field label="Company" required size="large" validationMessage={errors.company}>
            <Input {...box('company')} placeholder="Business name" autoComplete="organization" />
          </Field>
        </div>
        <Field
          label="Phone number"
          required
          size="large"
          className={styles.phone}
          validationMessage={errors.phone}
          hint={errors.phone ? undefined : PHONE_HINT}
        >
          <InternationalPhoneInput
            {...phone}
            placeholder="300 1234567"
            onCountryChange={(countryIso, dialCode) => setPhone((last) => ({ ...last, countryIso, dialCode }))}
            onDigitsChange={(digits) => {
              setPhone((last) => ({ ...last, digits }));
              // An empty sentence counts as none, so the hint comes back while the number is being
              // mended. `checkPhone` looks again on blur.
              setErrors((all) => ({ ...all, phone: '' }));
            }}
            onBlur={checkPhone}
          />
        </Field>
        <Field label="Email" required size="large" validationMessage={errors.email}>
          <Input {...box('email')} type="email" placeholder="you@example.com" autoComplete="email" />
        </Field>
        <div className={styles.pair}>
          <Field label="Password" required size="large" validationMessage={errors.password}>
            <Input
              {...box('password')}
              type={passwordType}
              placeholder="Min. 8 characters"
              autoComplete="new-password"
              contentAfter={<RevealButton label="Toggle password visibility" isShown={isShown} onToggle={setShown} />}
            />
          </Field>
          <Field label="Confirm password" required size="large" validationMessage={errors.confirmPassword}>
            <Input
              {...box('confirmPassword')}
              type={passwordType}
              placeholder="Re-enter password"
              autoComplete="new-password"
            />
          </Field>
        </div>
        <SubmitButton label="Create account" busy={busy} />
      </AuthForm>
      <p className={styles.terms}>
        By creating an account, you agree to our <MakersPage url={TERMS_URL}>Terms & Conditions</MakersPage> and{' '}
        <MakersPage url={PRIVACY_URL}>Privacy Policy</MakersPage>.
      </p>
      <AuthFooter>
        Already have an account?{' '}
        <Link as="button" type="button" onClick={() => onNavigate('login')}>
          Sign in
        </Link>
      </AuthFooter>
    </AuthLayout>
  );
}

/** Opens in the user's own browser. */
function MakersPage({ url, children }: { url: string | undefined; children: string }) {
  // Without an address the words stay in the sentence as plain text.
  if (!url) return children;
  return (
    <Link inline href={url} target="_blank" rel="noreferrer">
      {children}
    </Link>
  );
}
