import { decodeJwt } from 'jose';
import { googleLogin } from '#services/account';
import { ApiError } from '#shared/apiError';

/** The details with which a registration starts after a Google sign-in. */
export interface GoogleData {
  name: string;
  email: string;
  idToken: string;
}

/** Signs in with Google's token. Answers what it says about its owner when they have no account yet. */
export async function handleGooglePayload(idToken: string, isRemembered: boolean): Promise<GoogleData | undefined> {
  try {
    await googleLogin({ idToken, isRemembered });
    return undefined;
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return { ...readClaims(idToken), idToken };
    throw error;
  }
}

/** The token is not checked here, since it only fills in the boxes of a form. The service checks it. */
function readClaims(idToken: string): { name: string; email: string } {
  try {
    const { name, email } = decodeJwt(idToken);
    return { name: typeof name === 'string' ? name : '', email: typeof email === 'string' ? email : '' };
  } catch {
    return { name: '', email: '' };
  }
}
