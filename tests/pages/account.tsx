// The phone field and the change of a device's owner, on a page without a host.
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { FluentProvider, webLightTheme } from '@fluentui/react-components';
import { ToastHost } from '#kit';
import { InternationalPhoneInput } from '#kit/phoneNumbers';
import { AuthProvider, startAccount, useAuth, writeSession } from '#services/account';
import { parseStoredPhone } from '#shared/phoneNumbers/phoneNumbers';
import { playHost } from './host';

const nothing = (): void => undefined;
/**
 * Answers both `reset` and `hydrate`: a first revision that changes nothing.
 */
const whole = async () => ({ revision: 1, follows: null, changes: {} });
/**
 * Kept by the module, so the first `takeOver` after a page load throws and clears it, and the next
 * one succeeds. Loading the page again starts this over.
 */
let diskIsFull = true;

// Has to come before `startAccount`, so that the host can already answer. The stored owner is
// amna, which makes signing in as bilal a change of owner.
playHost({
  secrets: { load: async () => ({ 'account.dataOwner': '{"username":"amna"}' }) },
  erp: { reset: whole, hydrate: whole },
  account: {
    takeOver: async () => {
      if (!diskIsFull) return;
      diskIsFull = false;
      throw new Error('The disk is full. Free some space and try again.');
    },
  },
});

function Gate() {
  const { isAuthenticated, user, refreshSession } = useAuth();
  // The session is written first, because `refreshSession` is given no user and has to find it
  // there.
  const signIn = (): void => {
    writeSession({ user: { id: 2, username: 'bilal' }, token: 't', clientId: 2 });
    refreshSession();
  };
  return isAuthenticated ? <h1>Shop of {user?.username}</h1> : <button onClick={signIn}>Sign in</button>;
}

/**
 * Holds the number outside the field and prints what the field reports. The button swaps in
 * another record, as a form would, so a test can see that the field drops what was typed before.
 */
function Phone() {
  const [phone, setPhone] = useState(parseStoredPhone('+923001234567'));
  return (
    <>
      <InternationalPhoneInput
        {...phone}
        id="phone"
        onCountryChange={(countryIso, dialCode) => setPhone({ ...phone, countryIso, dialCode })}
        onDigitsChange={(digits) => setPhone({ ...phone, digits })}
      />
      <output>{`${phone.countryIso} ${phone.dialCode} ${phone.digits}`}</output>
      <button onClick={() => setPhone(parseStoredPhone('+971501234567'))}>Another record</button>
    </>
  );
}

await startAccount();
createRoot(document.getElementById('root')!).render(
  <FluentProvider theme={webLightTheme}>
    <AuthProvider updates={{ syncDesktopVersion: nothing, clearDesktopUpdate: nothing }}>
      <Gate />
    </AuthProvider>
    <Phone />
    <ToastHost />
  </FluentProvider>,
);
