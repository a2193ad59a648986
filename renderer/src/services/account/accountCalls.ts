import { setSettings } from '#data/settings/settingsStore';
import { ApiError } from '#shared/apiError';
import { cloudBooksIn } from '#shared/sync/cloudBooks';
import {
  genericResponseSchema,
  loginResponseSchema,
  sanitizeUser,
  type GenericResponse,
  type LoginResponse,
  type ProvisioningEnvelope,
  type UserRecord,
} from '../cloud/answers';
import { request, type ApiEndpoint } from '../cloud/client';
import { isOthersDevice } from '../cloud/dataOwner';
import { getSession, writeSession, type Session } from '../cloud/session';
import { triggerSyncIfEligible } from '../sync';
import { applyBusinessDetails, type Registrant } from './businessDetails';

const accountCall = (name: string, path: string): ApiEndpoint => ({
  name: `auth.${name}`,
  path: `/api/${path}`,
  requiresApiKey: false,
});

export const AUTH_ENDPOINTS = {
  login: accountCall('login', 'login'),
  signup: accountCall('signup', 'signup'),
  validateOtp: accountCall('validateOtp', 'validate-otp'),
  forgotPassword: accountCall('forgotPassword', 'forgot-password'),
  googleLogin: accountCall('googleLogin', 'google-login'),
} satisfies Record<string, ApiEndpoint>;

const OTP_TIMEOUT_MS = 60_000;
const NOT_THIS_ACCOUNT = 'This code belongs to another account. Enter the newest code that we sent you.';

export interface Credentials {
  /** User name or e-mail. */
  name: string;
  password: string;
  /** Unless this is false, they stay signed in when the program ends. */
  isRemembered?: boolean;
}

/** Signs in with a password. */
export async function login({ name, password, isRemembered }: Credentials): Promise<Session> {
  const json = { username: name, password, ...(await desktopIdentity()) };
  const answer = await request(AUTH_ENDPOINTS.login, { json, schema: loginResponseSchema });
  if (!isAccepted(answer) || !answer.user)
    throw refusal(answer, 'Login failed. Please check your username and password.', 200);
  return signIn(answer, answer.user, isRemembered);
}

/** Signs in with Google's identity token. Fails with status 404 when that person has no account yet. */
export async function googleLogin({
  idToken,
  isRemembered,
}: Pick<Credentials, 'isRemembered'> & { idToken: string }): Promise<Session> {
  const json = { id_token: idToken, ...(await desktopIdentity()) };
  const answer = await request(AUTH_ENDPOINTS.googleLogin, { json, schema: genericResponseSchema });
  if (!isAccepted(answer) || !answer.user || !answer.token)
    throw refusal(answer, 'No account found for this Google identity.', 404);
  return signIn(answer, answer.user, isRemembered);
}

export interface Registration extends Registrant {
  name: string;
  password: string;
  googleIdToken?: string;
}
/** Names a new account that waits for its one-time code. */
export interface PendingAccount {
  id?: string | number | null | undefined;
  /** What the service wants to see with the code, so that nobody else can use it. */
  registrationKey?: string | null | undefined;
}
export interface SignupResult extends PendingAccount {
  /** Without one, the account waits for its code. */
  session?: Session;
  message?: string | null | undefined;
}

/** Registers a new shop. */
export async function signup({ googleIdToken, ...registrant }: Registration): Promise<SignupResult> {
  const identity = await desktopIdentity('signup: could not read system_id/mac_address, registering without them');
  const data = { ...registrant, ...identity, ...(googleIdToken && { google_hash: googleIdToken }) };
  const answer = await request(AUTH_ENDPOINTS.signup, { json: { data }, schema: genericResponseSchema });
  const { id, message, success, token, user_data: user, registration_key: registrationKey } = answer;
  if (token && user) return { session: buildAndWriteSessionFromProvisioning(answer), message };
  // Without this check the user would wait for a code that was never sent.
  if (success === false || (!id && !isAccepted(answer)))
    throw refusal(answer, 'Registration failed. Please try again.', 200);
  return { id, message, ...(registrationKey && { registrationKey }) };
}

/** Signs a new account in with its one-time code. It fails for the code of another one than `account`. */
export async function validateOtp({
  otpCode,
  account: { id: userId, registrationKey } = {},
}: {
  otpCode: string;
  account?: PendingAccount | undefined;
}): Promise<Session> {
  const data = { otp_code: otpCode, ...(registrationKey && { registration_key: registrationKey }) };
  const options = { json: { data }, schema: genericResponseSchema, timeoutMs: OTP_TIMEOUT_MS };
  const answer = await request(AUTH_ENDPOINTS.validateOtp, options);
  if (answer.success !== true || !answer.user_data) throw refusal(answer, 'Invalid or expired code.', 200);
  const isOther = userId !== undefined && userId !== null && String(answer.user_data.id) !== String(userId);
  if (isOther) throw new ApiError(NOT_THIS_ACCOUNT, 200);
  return buildAndWriteSessionFromProvisioning(answer);
}

/** How far a new shop's set-up is. */
export async function checkDeployStatus(saleId: string | number): Promise<{ step: number; completed: boolean }> {
  const endpoint: ApiEndpoint = {
    name: 'auth.deployStatus',
    method: 'GET',
    path: `/api/deploy-status/${encodeURIComponent(saleId)}`,
    requiresApiKey: true,
  };
  const { step, completed } = await request(endpoint, { schema: genericResponseSchema });
  return { step: Number(step) || 0, completed: completed === true };
}

/** Has a link sent that sets a new password. */
export async function forgotPassword({ email }: { email: string }): Promise<GenericResponse> {
  return request(AUTH_ENDPOINTS.forgotPassword, { json: { email }, schema: genericResponseSchema });
}

/** The new shop is set up. The sign-in context sees it at its next `refreshSession`. */
export function markDeployCompleted(): void {
  const session = getSession();
  if (session) writeSession({ ...session, deployCompleted: true });
}

/** Signs in the user of an account that was just made. The main screens then open on the business profile. */
export function buildAndWriteSessionFromProvisioning(answer: ProvisioningEnvelope): Session {
  const session = complete({
    user: sanitizeUser(answer.user_data ?? {}),
    token: answer.token ?? null,
    clientId: answer.client_id ?? null,
    customerId: answer.customer_id ?? null,
    saleId: answer.sale_id ?? null,
    deployCompleted: answer.deploy_completed !== false,
    menuSyncPending: answer.menu_sync_pending === true,
    cloudBooks: cloudBooksIn(answer),
  });
  setSettings({ onboarding: { landingKey: 'profile-manager' } });
  return session;
}

export interface DesktopIdentity {
  system_id: string;
  mac_address: string;
}

/** Describes this computer to the service. A sign-in doesn't fail if it can't be described. */
export async function desktopIdentity(
  warning = 'login: could not read system_id/mac_address',
): Promise<DesktopIdentity | Record<string, never>> {
  try {
    const device = await globalThis.api?.device.describe();
    return device?.systemId ? { system_id: device.systemId, mac_address: device.macAddress } : {};
  } catch {
    console.warn(warning);
    return {};
  }
}

const signIn = (answer: LoginResponse, user: UserRecord, isRemembered = true): Session =>
  complete({
    user: sanitizeUser(user),
    token: answer.token ?? null,
    clientId: answer.client_id ?? null,
    biller: answer.biller ?? null,
    cloudBooks: cloudBooksIn(answer),
    ...(!isRemembered && { isForOneRun: true }),
  });

function complete(session: Session): Session {
  writeSession(session);
  // On a device with another shop's data, the settings stay as they are and nothing is synced to this account.
  if (isOthersDevice(session)) return session;
  applyBusinessDetails(session);
  triggerSyncIfEligible(session);
  return session;
}

const isAccepted = ({ success, status }: LoginResponse): boolean => success === true || status === true;
const refusal = (answer: LoginResponse, otherwise: string, status: number): ApiError =>
  new ApiError(answer.message || otherwise, status, answer);
