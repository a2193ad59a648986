import { createRemoteJWKSet, jwtVerify, errors } from 'jose';
import { Refusal } from './endpoint';

const CERTIFICATES = 'https://www.googleapis.com/oauth2/v3/certs';
const ISSUERS = ['https://accounts.google.com', 'accounts.google.com'];

/** Whom a Google identity token names, once its signature has been checked. The environment can name another issuer. */
export async function readGoogleIdentity(token: string): Promise<{ id: string; email: string }> {
  const keys = createRemoteJWKSet(new URL(process.env.GOOGLE_CERTS_URL || CERTIFICATES));
  const audience = [process.env.GOOGLE_CLIENT_ID ?? '', process.env.GOOGLE_WEB_CLIENT_ID ?? ''].filter(
    (id) => id !== '',
  );
  // Without a fixed audience, any program that people sign in to with Google could use their tokens here.
  if (audience.length === 0)
    throw new Refusal(422, "Google sign-in isn't set up on this computer. Sign in with your password instead.");
  try {
    const { payload } = await jwtVerify(token, keys, {
      issuer: process.env.GOOGLE_ISSUER || ISSUERS,
      audience,
    });
    if (!payload.sub || typeof payload.email !== 'string' || payload.email_verified === false) {
      throw new Refusal(422, 'Google did not name a confirmed email address.');
    }
    return { id: payload.sub, email: payload.email };
  } catch (error) {
    if (error instanceof errors.JOSEError)
      throw new Refusal(422, "Google's answer could not be checked. Please try again.");
    throw error;
  }
}
