import { sleep } from '#basics/sleep';

const SCRIPT = 'https://accounts.google.com/gsi/client';
/** Google's library draws its button a moment after the call. */
const BUTTON_DELAY_MS = 100;

/** The part of Google's library that is used here. */
interface IdentityServices {
  initialize(options: { client_id: string; callback: (answer: { credential?: string }) => void }): void;
  renderButton(place: HTMLElement, options: { type: 'standard' }): void;
}

declare global {
  var google: { accounts: { id: IdentityServices } } | undefined;
}

let gisLoadPromise: Promise<void> | undefined;

/** Brings Google's library into the page, once. After a failure the next call tries again. */
function loadGoogleIdentityServices(): Promise<void> {
  if (globalThis.google) return Promise.resolve();
  return (gisLoadPromise ??= new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = SCRIPT;
    script.async = true;
    script.onload = () => resolve();
    script.onerror = () => {
      gisLoadPromise = undefined;
      script.remove();
      reject(new Error('Could not load Google Identity Services. Check your internet connection.'));
    };
    document.head.append(script);
  }));
}

let place: HTMLElement | undefined;

/**
 * Signs in on a page without a host. Google opens its window only for its own button, so that button is drawn out of
 * sight and pressed from here. If the user closes Google's window, the call stays pending until the next one replaces
 * it.
 */
export async function signInWeb(clientId: string | undefined): Promise<{ idToken: string }> {
  if (!clientId) throw new Error("Google sign-in isn't set up here. Sign in with your password instead.");
  await loadGoogleIdentityServices();
  const services = globalThis.google?.accounts.id;
  if (!services) throw new Error('Google sign-in failed. Please try again.');

  const answer = new Promise<{ idToken: string }>((resolve, reject) => {
    const callback = ({ credential }: { credential?: string }): void =>
      credential ? resolve({ idToken: credential }) : reject(new Error('Google sign-in did not return a credential.'));
    services.initialize({ client_id: clientId, callback });
  });
  if (!place) {
    place = document.createElement('div');
    place.inert = true;
    place.style.cssText = 'position: fixed; inset-block-start: -1000px; opacity: 0';
    document.body.append(place);
    services.renderButton(place, { type: 'standard' });
  }
  await sleep(BUTTON_DELAY_MS);
  const button = place.querySelector<HTMLElement>('[role=button]');
  if (!button) throw new Error('Google sign-in was blocked. Allow third-party sign-in and try again.');
  button.click();
  return answer;
}
